/*
 * Lays out the head of the open task from its session: the title with a status badge, below it the
 * project, the source, the computer and the details, and after that the tools. It keeps no state
 * and passes the session on to the parts that do the work. Name and tools are returned side by
 * side in a fragment, so the parent arranges them.
 */
import { useTexts } from '../../../lib/i18n'
import { Badge } from '../../../ui'
import type { CodingSession } from '../../api/coding/records/session'
import { codeTaskProjectName } from '../../lib/code-tasks/list'
import { describeCodeTaskStatus } from '../../lib/code-tasks/status'
import { openWebLink } from '../links/web-links'
import { providerLabel, sourceContextLabel } from '../links/work-links'
import { RunTools } from './RunTools'
import { TaskDetails } from './TaskDetails'
import { TaskTools } from './TaskTools'
import './task-bar.css'

interface TaskBarProps {
  readonly session: CodingSession
}

/** What the open task is, where it works, and what can be looked at beside it. */
export function TaskBar({ session }: TaskBarProps) {
  const t = useTexts('code')
  // An empty title gets the substitute as well. The text is also the tooltip, where a title that
  // was cut can be read in full.
  const title = session.title || t('sidebarSessions.untitled')
  // Just the first source is linked; an empty list gives undefined, and the button is left out.
  const [source] = session.source_contexts
  // A task without a status or with the tone 'success' gets no badge. 'neutral' is not passed on
  // as it is but becomes the variant 'default'; other tones keep their name.
  const status = describeCodeTaskStatus(session)
  return (
    <>
      <div className="code-task-name">
        <h1>
          <span className="cut" title={title}>
            {title}
          </span>
          {status && status.tone !== 'success' && (
            <Badge size="xs" variant={status.tone === 'neutral' ? 'default' : status.tone}>
              {status.label}
            </Badge>
          )}
        </h1>
        <div className="code-task-place">
          <span className="cut">{codeTaskProjectName(session)}</span>
          {source && (
            <span>
              <button type="button" onClick={() => openWebLink(source.url)}>
                {`${providerLabel(source.provider)} ${sourceContextLabel(source)}`}
              </button>
            </span>
          )}
          {session.computer_name && <span className="cut">{session.computer_name}</span>}
          <span>
            <TaskDetails session={session} />
          </span>
        </div>
      </div>
      <RunTools session={session} />
      <TaskTools session={session} />
    </>
  )
}
