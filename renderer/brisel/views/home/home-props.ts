import type { ReactNode } from 'react'
import type {
  ComposerMeta,
  ComposerPrefill,
  ComposerProps,
} from '../../components/composer/Composer'
import type { ModeLine } from '../../lib/task-modes/samples'
import type { TaskMode, TaskSample } from '../../lib/task-modes/task-modes'

/** A task that runs, as the home screen lists it. */
export interface ActiveTask {
  readonly id: string
  readonly title: string
  readonly subtitle?: string
  /** The agent waits for the person. */
  readonly isAsking?: boolean
}

/** What goes with a new task besides its text. */
export interface HomeSendOptions extends Partial<ComposerMeta> {
  /** These three are for figures alone. */
  readonly taskMode?: {
    readonly task_mode: string
    readonly mode_line: ModeLine
    readonly example_placed: boolean
  }
  readonly startVia?: 'checklist' | 'gallery'
  readonly entryExampleId?: string
  /** The task takes the place of a page that the browser beside the screen shows. */
  readonly leaveBrowserPage?: boolean
}

/** An example of the gallery that somebody wants to start from. */
export interface GalleryPick {
  readonly entry: {
    readonly id: string
    readonly title: string
    readonly mode: TaskMode
    readonly sample: TaskSample
  }
  readonly send: boolean
  readonly bump: number
}

type PassedToComposer = Pick<
  ComposerProps,
  | 'project'
  | 'projects'
  | 'onProjectChange'
  | 'model'
  | 'models'
  | 'modelMeta'
  | 'onModelChange'
  | 'effort'
  | 'onEffortChange'
  | 'attachments'
  | 'onAttachFiles'
  | 'onRemoveAttachment'
  | 'connectors'
  | 'disabledConnections'
  | 'onUpdateConnectorMute'
  | 'onNavigateToConnectors'
  | 'browserSwitch'
  | 'onOpenSettings'
>

export interface HomeScreenProps extends PassedToComposer {
  /** The organisation's own words. Without them the app's. */
  readonly greeting?: string
  /** @returns whether a task was started */
  readonly onSend: (text: string, options: HomeSendOptions) => Promise<boolean> | boolean
  readonly activeTasks?: readonly ActiveTask[]
  readonly onSelectTask?: (id: string) => void
  readonly onClearActive?: () => void

  readonly serverOnline?: boolean
  /** Whether a model provider is set up. Null while nobody knows. */
  readonly configReady?: boolean | null
  /** The greeting has come in before: it stands there from the first picture. */
  readonly skipIntro?: boolean

  readonly prefill?: ComposerPrefill | null
  readonly onPrefill?: (text: string, select?: ComposerPrefill['select'], send?: boolean) => void
  readonly onPrefillConsumed?: () => void
  /** When examples were asked for; 0 for not. */
  readonly examplesRequest?: number
  readonly onExamplesRequestConsumed?: () => void
  readonly ownWorkRequest?: number
  readonly onOwnWorkRequestConsumed?: () => void
  readonly galleryPick?: GalleryPick | null
  readonly onGalleryPickConsumed?: () => void
  /** It has to wait, and then only fills the composer. */
  readonly onGalleryPickHeld?: () => void
  /** The screen is the one that shows. */
  readonly active?: boolean
  readonly onComposeTask?: () => void
  /** Buttons for the screen's corner. */
  readonly topShortcuts?: ReactNode
  readonly onOpenGallery?: (() => void) | null
}
