/** The frame's own dialogs, for whoever leads to them. Each loads when it is first needed. */
import type { TaskRecord } from '../../lib/turn/types'
import { openDialog } from '../../state/dialogs'
import type { ComingSoonDialogProps } from './ComingSoonDialog'

export const openServerHelp = () =>
  openDialog('server-help', async () => (await import('./ServerHelpModal')).ServerHelpModal, {})

export const openDisplaySettings = () =>
  openDialog('display', async () => (await import('./ThemeModal')).ThemeModal, {})

export const openRecentTasks = () =>
  openDialog(
    'recent-tasks',
    async () => (await import('./sidebar/RecentTasksPanel')).RecentTasksPanel,
    {},
  )

export const openMoveTask = (task: TaskRecord) =>
  openDialog('move-task', async () => (await import('./MoveToProjectModal')).MoveToProjectModal, {
    task,
  })

export const openComingSoon = (asked: Omit<ComingSoonDialogProps, 'open' | 'onClose'>) =>
  openDialog(
    'coming-soon',
    async () => (await import('./ComingSoonDialog')).ComingSoonDialog,
    asked,
  )
