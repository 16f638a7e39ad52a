/*
 * Offers the commands of a task's project and the toggle for its preview. Without a command, or
 * without the right to run one, nothing is shown, not even the preview toggle. A single named
 * command gets a button that starts it; otherwise the same button opens a menu. Both ways lead to
 * run, which opens the terminal panel, asks for the start, and then points the panel at the new
 * terminal or puts the failure into taskActionError.
 */
import { sharedTranslator, useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { useStore } from '../../../lib/store'
import { Button, Icon, IconButton, Menu } from '../../../ui'
import type { ProjectAction } from '../../api/coding/records/review'
import { taskCan, type CodingSession } from '../../api/coding/records/session'
import { codeNavigation } from '../data/navigation'
import { taskActionError } from '../data/task-actions'
import { runProjectAction, useKnownProjectActions } from '../data/use-project-actions'
import {
  canOpenPanel,
  isPanelOpen,
  openPanel,
  openPanels,
  togglePanel,
} from '../places/open-panels'
import './task-bar.css'

/** Starts a command of the project where its output can be seen. */
async function run(action: ProjectAction): Promise<void> {
  // Remembered before the request, since the person may select another task while it is pending.
  const { selectedId } = codeNavigation.get()
  // Panels and the error are shared by all tasks, so a late reply may touch them only if the same
  // task is still selected.
  const isHere = () => codeNavigation.get().selectedId === selectedId
  // Clears the message of an earlier attempt, which would otherwise stay beside a new start.
  taskActionError.set('')
  // Opened before the terminal is known, so the click has a visible effect at once; the reply then
  // names the terminal to show.
  openPanel('terminal')
  try {
    const { terminal_id: terminal } = await runProjectAction(action)
    if (isHere()) openPanel('terminal', terminal)
  } catch (failure) {
    const otherwise = sharedTranslator('code')('codeView.projectActionFailed')
    if (isHere()) taskActionError.set(messageOf(failure, otherwise))
  }
}

/** As the settings of a project call it, in the language of the server's files. */
const UNNAMED = 'Run'

/** The project of a task: what can be started of it, and the page that it serves then. */
export function RunTools({ session }: { readonly session: CodingSession }) {
  const t = useTexts('code')
  const open = useStore(openPanels)
  const { actions, isBusy, previewUrl } = useKnownProjectActions(session.id)
  const [first, ...others] = actions
  // Has to stay below the hooks, which must run on every render.
  if (!first || !taskCan(session, 'project_actions')) return null
  // A label of exactly 'Run' says nothing about what starts, so the resource's name stands in:
  // 'Run' on 'shop' is announced as 'shop'.
  const firstName = first.label === UNNAMED ? first.resource_name : first.label
  // Doubles as the switch between button and menu: empty for several commands, and also for a
  // single one without a name, which then gets a menu with one entry.
  const action = others.length === 0 ? firstName : ''
  const label = action
    ? t(`taskBar.${isBusy ? 'startingAction' : 'runAction'}`, { action })
    : t(isBusy ? 'taskBar.starting' : 'taskBar.chooseActionAriaLabel')
  // As the trigger of the menu it has no click handler of its own, so pressing it does not start
  // the first command.
  const button = (
    <Button
      variant="subtle"
      size="sm"
      aria-label={label}
      title={label}
      disabled={isBusy}
      onClick={action ? () => void run(first) : undefined}
    >
      <Icon of="play" size={14} />
      <span className="code-tool-word">{t(isBusy ? 'taskBar.starting' : 'taskBar.run')}</span>
    </Button>
  )
  return (
    <fieldset className="code-task-tools" aria-label={t('taskBar.runAndPreviewAriaLabel')}>
      {action ? (
        button
      ) : (
        <Menu
          ariaLabel={t('taskBar.runMenuAriaLabel')}
          trigger={button}
          items={actions.map((one) => ({
            key: `${one.resource_id} ${one.id}`,
            label: one.label === UNNAMED ? t('taskBar.run') : one.label,
            hint: one.resource_name,
            // The menu passes its own entry to run, not the first command.
            onClick: () => void run(one),
          }))}
        />
      )}
      {canOpenPanel(session, 'preview') && (
        <IconButton
          of="appWindow"
          size="sm"
          iconSize={16}
          label={t('taskBar.preview')}
          tooltip={t(previewUrl ? 'taskBar.previewRunning' : 'taskBar.previewUnavailable')}
          disabled={!previewUrl}
          focusableWhenDisabled
          aria-pressed={isPanelOpen(open, 'preview')}
          data-twin="code-preview"
          onClick={() => togglePanel('preview')}
        />
      )}
    </fieldset>
  )
}
