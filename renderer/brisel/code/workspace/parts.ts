/** What the workspace for code is made of: one line here and one folder in `code/` for each. */
import type { PlainTextKey } from '../../../lib/i18n'
import { createPart, type Part } from '../../../lib/part'
import { host } from '../../../platform/host'
import type { IconName } from '../../../ui'
import type { CodingSession } from '../../api/coding/records/session'
import type { EdgeSide, PanelRange } from '../../components/common/panel-size'
import { ScreenLoading } from '../../components/shell/screen-states'
import type { CodeRoute } from '../data/navigation'
import type { PanelName } from '../places/open-panels'

interface CodeScreen {
  readonly Screen: Part<object>
  readonly label: PlainTextKey<'shell'>
  readonly icon: IconName
}

/** What stands in the place of a task, in the order of the sidebar. */
export const codeScreens: Readonly<Partial<Record<CodeRoute, CodeScreen>>> = {
  projects: {
    Screen: createPart(
      async () => (await import('../projects/CodeProjectsView')).CodeProjectsView,
      ScreenLoading,
    ),
    label: 'sidebar.nav.projects',
    icon: 'folder',
  },
  tasks: {
    Screen: createPart(async () => (await import('./TasksScreen')).TasksScreen, ScreenLoading),
    label: 'sidebar.nav.allTasks',
    icon: 'list',
  },
  ...(host.offers.connectors && {
    connectors: {
      Screen: createPart(
        async () => (await import('../connectors/CodeConnectorsView')).CodeConnectorsView,
        ScreenLoading,
      ),
      label: 'sidebar.nav.connectors',
      icon: 'link',
    },
  }),
  skills: {
    Screen: createPart(
      async () => (await import('../skills/CodeSkillsView')).CodeSkillsView,
      ScreenLoading,
    ),
    label: 'sidebar.nav.skills',
    icon: 'cube',
  },
}

interface TaskPanel {
  readonly Panel: Part<{ readonly session: CodingSession }>
  /** Beside the talk it has one at its left, below at its top. A dialog has none. */
  readonly edge?: {
    readonly side: EdgeSide
    readonly label: PlainTextKey<'code'>
    /** In pixels, until the person moves it. */
    readonly size: number
    readonly range: PanelRange
  }
}

/** What can be opened around the talk of a task. `open-panels.ts` says where each stands. */
export const taskPanels: Readonly<Record<PanelName, TaskPanel>> = {
  review: {
    Panel: createPart(async () => (await import('../review/ReviewPanel')).ReviewPanel),
    edge: {
      side: 'left',
      label: 'reviewPanel.resizeAriaLabel',
      size: 460,
      range: { min: 340, max: 640, step: 20 },
    },
  },
  files: {
    Panel: createPart(async () => (await import('../files/CodeFilesPanel')).CodeFilesPanel),
    edge: {
      side: 'left',
      label: 'filesPanel.resizeAriaLabel',
      size: 560,
      range: { min: 400, max: 760, step: 20 },
    },
  },
  preview: {
    Panel: createPart(async () => (await import('../preview/CodePreviewPanel')).CodePreviewPanel),
    edge: {
      side: 'left',
      label: 'previewPanel.resizeAriaLabel',
      size: 560,
      range: { min: 400, max: 760, step: 20 },
    },
  },
  controls: {
    Panel: createPart(
      async () => (await import('../runtime/RuntimeControlsDialog')).RuntimeControlsDialog,
    ),
  },
  extensions: {
    Panel: createPart(
      async () => (await import('../extensions/CodeExtensionsDialog')).CodeExtensionsDialog,
    ),
  },
  terminal: {
    Panel: createPart(
      async () => (await import('../terminal/CodeTerminalPanel')).CodeTerminalPanel,
    ),
    edge: {
      side: 'top',
      label: 'terminal.resize',
      size: 250,
      range: { min: 160, max: 520, step: 20 },
    },
  },
}

/** What is there whichever screen shows, as dialogs that several of them open. */
export const standingParts: readonly Part<object>[] = [
  createPart(async () => (await import('../projects/ProjectDialogs')).ProjectDialogs),
  createPart(
    async () => (await import('../review/delivery/DeliveryAutomation')).DeliveryAutomation,
  ),
]
