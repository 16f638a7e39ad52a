/*
 * Shows in one short label whose files a task changes, and opens a popover with the facts behind
 * it. The label comes from the session alone. The popover's content also draws on the live session
 * for the branch, on the settings and the agent catalogue for readable names, and on the workspace
 * usage for storage. Whatever is not known is left out instead of being shown empty.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon, Popover } from '../../../ui'
import type { CodingSession } from '../../api/coding/records/session'
import { modelLabel } from '../../lib/models/model-names'
import { settings } from '../../state/data/settings'
import { useAgentLabel } from '../../state/data/agent-catalog'
import { useLiveSession } from '../session/live/use-code-session-live'
import { FilePath } from '../session/view/facts'
import { isolationLabel, taskFacts } from './task-facts'
import { usageRows, useWorkspaceUsage } from './workspace-usage'
import './task-bar.css'

interface TaskDetailsProps {
  readonly session: CodingSession
}

/** Whose files a task changes, and behind that everything that was set up for it. */
export function TaskDetails({ session }: TaskDetailsProps) {
  const t = useTexts('code')
  // Shown as it is on the button, but with a small first letter inside the spoken label: 'Isolated
  // copy' becomes 'isolated copy'.
  const label = isolationLabel(session)
  return (
    <Popover
      className="code-task-facts"
      ariaLabel={t('taskBar.detailsMenuAriaLabel')}
      sideOffset={2}
      trigger={
        <button
          type="button"
          aria-label={t('taskBar.showDetailsAriaLabel', { label: begunSmall(label) })}
        >
          {label}
          <Icon of="chevDown" size={12} />
        </button>
      }
    >
      <Facts session={session} />
    </Popover>
  )
}

/** For the middle of a sentence, where German still writes its nouns large. */
const begunSmall = (label: string): string => label.charAt(0).toLocaleLowerCase() + label.slice(1)

/**
 * A component of its own inside the popover, so the subscriptions for the facts belong to the
 * content and not to the button.
 */
function Facts({ session }: TaskDetailsProps) {
  const t = useTexts('code')
  const { modelLabels } = useStore(settings)
  // git may be missing; the branch is then undefined, and taskFacts drops its row.
  const { git } = useLiveSession(session.id)
  // Can be empty, in which case the storage rows are absent while the other facts still show.
  const usage = useWorkspaceUsage(session)
  const agent = useAgentLabel(session.engine_id)
  // The labels come from the settings store, so the name follows when they change there.
  const model = modelLabel(session.model, modelLabels)
  // Kept out of taskFacts, whose values are plain strings, because the path is rendered by a
  // component.
  const { workspace_path: path } = session
  return (
    <>
      <h2>{t('taskBar.details.title')}</h2>
      <dl>
        {taskFacts(session, git?.branch, agent, model).map((fact) => (
          <div key={fact.label}>
            <dt>{fact.label}</dt>
            <dd>{fact.value}</dd>
          </div>
        ))}
        {path && (
          <div>
            <dt>{t('taskBar.details.folder')}</dt>
            <dd>
              <FilePath path={path} isShort />
            </dd>
          </div>
        )}
        {usage &&
          usageRows(usage, session.id).map((row) => (
            <div key={row.label} data-of="storage" title={t('workspaceUsage.explanation')}>
              <dt>{row.label}</dt>
              <dd className="num">{row.value}</dd>
            </div>
          ))}
      </dl>
    </>
  )
}
