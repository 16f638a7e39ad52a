import type { ReactNode } from 'react'
import type {
  ComposerMeta,
  ComposerPrefill,
  ComposerProps,
} from '../../components/composer/Composer'

/** A task that runs, as the home screen lists it. */
export interface ActiveTask {
  readonly id: string
  readonly title: string
  readonly subtitle?: string
}

/** What goes with a new task besides its text. Analytics alone read all but `harness` and `output`. */
export interface HomeSendOptions extends Partial<ComposerMeta> {
  readonly taskMode?: string
  readonly modeLine?: string
  readonly examplePlaced?: boolean
  readonly startVia?: string
  readonly entryExampleId?: string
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
  /** The window has shown the start before. */
  readonly skipIntro?: boolean

  readonly prefill?: ComposerPrefill | null
  readonly onPrefill?: (text: string, select?: ComposerPrefill['select'], send?: boolean) => void
  readonly onPrefillConsumed?: () => void
  /** When examples were asked for; 0 for not. */
  readonly examplesRequest?: number
  readonly onExamplesRequestConsumed?: () => void
  readonly ownWorkRequest?: number
  readonly onOwnWorkRequestConsumed?: () => void
  readonly onComposeTask?: () => void
  /** Buttons for the screen's corner. */
  readonly topShortcuts?: ReactNode
  readonly onOpenGallery?: (() => void) | null
}
