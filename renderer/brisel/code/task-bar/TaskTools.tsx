/*
 * Shows the toggles for the panels beside a task and a menu with further actions. What a session
 * does not permit is left out, and the menu disappears when nothing remains for it. Which panels
 * are open is read from the shared openPanels store, so a toggle also follows changes made
 * elsewhere. The review toggle adds the size of the diff, bridging the time until the live session
 * knows it with the last count remembered for that task.
 */
import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Icon, IconButton, Menu, Tooltip, type IconName } from '../../../ui'
import { taskCan, type CodingSession } from '../../api/coding/records/session'
import { sumDiffStats } from '../../lib/code-tasks/session'
import { isCodeTaskActive } from '../../lib/code-tasks/status'
import { remember, type Seen } from '../../components/common/use-load'
import { openFile } from '../../state/actions/files'
import { forkCodeTask } from '../data/task-actions'
import { useLiveSession } from '../session/live/use-code-session-live'
import { FilePath, LineCounts } from '../session/view/facts'
import {
  canOpenPanel,
  isPanelOpen,
  openPanel,
  openPanels,
  togglePanel,
  type PanelName,
} from '../places/open-panels'
import './task-bar.css'

interface TaskToolsProps {
  readonly session: CodingSession
}

/** What can be looked at beside a task, and what else can be done with it. */
export function TaskTools({ session }: TaskToolsProps) {
  const t = useTexts('code')
  return (
    <fieldset className="code-task-tools" aria-label={t('taskBar.surfacesAriaLabel')}>
      <PanelToggle session={session} name="files" icon="openFolder" label={t('taskBar.files')} />
      <PanelToggle
        session={session}
        name="terminal"
        icon="terminal"
        label={t('taskBar.terminal')}
      />
      {canOpenPanel(session, 'review') && <ReviewToggle session={session} />}
      <TaskMenu session={session} />
    </fieldset>
  )
}

interface PanelToggleProps extends TaskToolsProps {
  readonly name: PanelName
  readonly icon: IconName
  readonly label: string
}

function PanelToggle({ session, name, icon, label }: PanelToggleProps) {
  // Read before the early return below, because hooks must run in the same order on every render.
  const open = useStore(openPanels)
  if (!canOpenPanel(session, name)) return null
  return (
    <IconButton
      of={icon}
      size="sm"
      iconSize={16}
      label={label}
      aria-pressed={isPanelOpen(open, name)}
      data-twin={`code-${name}`}
      onClick={() => togglePanel(name)}
    />
  )
}

/**
 * Spread into LineCounts as a whole, so the names of its fields matter there.
 */
interface Changes {
  readonly files: number
  readonly additions: number
  readonly deletions: number
}

/**
 * Lives outside the components and is keyed by task id, so counts survive switching to another
 * task and back. It is plain memory and causes no rendering.
 */
const seenChanges: Seen<Changes> = new Map()

/** Until they are counted anew, as many as there were last: the tools beside them stand still. */
function useChanges(taskId: string): Changes | undefined {
  const { diff, isDiffKnown } = useLiveSession(taskId)
  // Undefined means not known yet, which differs from a known empty diff: that gives files 0,
  // replaces an older count and hides the numbers. A diff of three files gives files 3 with their
  // added and deleted lines summed up.
  const now = isDiffKnown ? { files: diff.length, ...sumDiffStats(diff) } : undefined
  // Has no dependency list, as now is a new object on each render and would count as changed
  // anyway. Writing after the render keeps the render itself free of side effects.
  useEffect(() => {
    if (now) remember(seenChanges, taskId, now)
  })
  // A fresh count comes first; the remembered one fills the gap. A task that was not counted
  // before gives undefined, and the button shows no numbers.
  return now ?? seenChanges.get(taskId)
}

/** Tells how much has changed, too. */
function ReviewToggle({ session }: TaskToolsProps) {
  const t = useTexts('code')
  const open = useStore(openPanels)
  const changes = useChanges(session.id)
  return (
    <Tooltip content={t('taskBar.reviewChanges')}>
      <Button
        variant="subtle"
        size="sm"
        aria-pressed={isPanelOpen(open, 'review')}
        data-twin="code-review"
        onClick={() => togglePanel('review')}
      >
        <Icon of="columns" className="code-tool-icon" />
        <span className="code-tool-word">{t('taskBar.review')}</span>
        {changes && changes.files > 0 && (
          <span className="code-task-changes">
            <span className="num">{changes.files}</span>
            <LineCounts {...changes} />
          </span>
        )}
      </Button>
    </Tooltip>
  )
}

/**
 * Collects the entries that the session permits. Task settings come last, after a divider that is
 * needed only if something stands above it.
 */
function TaskMenu({ session }: TaskToolsProps) {
  const t = useTexts('code')
  const { workspace_path: path, workspace_mode: mode, workspace_kind: kind } = session
  const isOriginal = kind === 'direct_folder'
  // Completes a text key such as 'taskBar.openYourFolder', so a search for the whole key finds no
  // use of it. The mode is tested first: an 'in_place' task on a 'direct_folder' gives
  // 'YourFolder', the same kind in another mode 'OriginalFolder', and the rest 'IsolatedCopy'.
  const folder = mode === 'in_place' ? 'YourFolder' : isOriginal ? 'OriginalFolder' : 'IsolatedCopy'
  const hasSettings = canOpenPanel(session, 'controls')
  // An entry that does not apply leaves a falsy value, be it false or an empty path. These are
  // filtered out, so that the length checks below count real entries.
  const items = [
    path &&
      taskCan(session, 'open_workspace') && {
        label: (
          <>
            {t(`taskBar.open${folder}`)}
            <span className="option-second code-task-folder">
              <FilePath path={path} isShort />
            </span>
          </>
        ),
        icon: <Icon of="openFolder" size={14} />,
        onClick: () => void openFile(path),
      },
    taskCan(session, 'fork') && {
      label: t('taskBar.forkTask'),
      icon: <Icon of="branch" size={14} />,
      disabled: isCodeTaskActive(session.status),
      // Offered but disabled while the task is active, so the entry does not come and go with the
      // status.
      onClick: () => void forkCodeTask(session.id),
    },
  ].filter((item) => !!item)
  // Without this a button would remain that opens an empty menu.
  if (items.length === 0 && !hasSettings) return null
  return (
    <Menu
      width={280}
      ariaLabel={t('taskBar.taskActionsAriaLabel')}
      trigger={
        <IconButton of="more" size="sm" iconSize={16} label={t('taskBar.taskActionsAriaLabel')} />
      }
      items={[
        ...items,
        hasSettings && items.length > 0 && { divider: true },
        hasSettings && {
          label: t('taskBar.taskSettings'),
          icon: <Icon of="sliders" size={14} />,
          // Opens and does not toggle: choosing it with the panel already open must not close it.
          onClick: () => openPanel('controls'),
        },
      ]}
    />
  )
}
