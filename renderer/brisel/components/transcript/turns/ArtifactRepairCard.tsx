/*
 * Shows a comment on an artifact that was sent to the agent, with its thread and the state of the
 * repair. The state is loaded for the repair and read together with whether the task runs now.
 * From both comes one key, which picks the heading, the icon and the data-status of the card.
 */
import { useTexts } from '../../../../lib/i18n'
import { Icon, Spinner } from '../../../../ui'
import { getAgentRepair } from '../../../api/artifact-repairs'
import type { RepairRequest } from '../../../lib/artifacts/repair-request'
import { useRunning } from '../../../state/store/work'
import { useTranscript } from '../../chat/transcript-context'
import { useLoad } from '../../common/use-load'
import './artifact-repair-card.css'

/**
 * Maps a final status to the last part of its text key. The spelling can differ, as with no_change
 * and noChange, so a new status needs an entry here and a text.
 */
const ENDS = {
  ready: 'ready',
  accepted: 'accepted',
  rejected: 'rejected',
  no_change: 'noChange',
  conflict: 'conflict',
  cancelled: 'cancelled',
  discarded: 'discarded',
} as const
/**
 * Asks for own keys only, so that a status such as "toString" is not taken for an end. It also
 * lets the type checker accept the lookup in ENDS.
 */
const isEnd = (status: string): status is keyof typeof ENDS => Object.hasOwn(ENDS, status)

/** A comment that was given to the agent, and what became of it. */
export function ArtifactRepairCard({ repair }: { readonly repair: RepairRequest }) {
  const t = useTexts('projects')
  const streaming = useRunning()(useTranscript().taskId)
  const status = useStatus(repair, streaming)
  // A queued repair is busy even if nothing runs, and one that has ended is not busy even if the
  // task runs on.
  const isBusy = status === 'queued' || (streaming && !isEnd(status))
  // With an empty status the card reads "queued" while the task runs and "sent" once it does not.
  // A status that ENDS does not list is treated the same way.
  const key = isBusy ? 'queued' : isEnd(status) ? ENDS[status] : 'sent'
  const { path, selector, thread } = repair
  return (
    <div className="artifact-repair-card" data-status={key}>
      <p className="artifact-repair-card-head">
        <span className="artifact-repair-card-icon">
          {isBusy ? <Spinner /> : <Icon of="sparkles" size={16} />}
        </span>
        <span className="artifact-repair-card-title">
          {t(`messages.artifactRepair.${key}`)}
          {path && <span className="artifact-repair-card-file">{path}</span>}
        </span>
      </p>
      {selector && (
        <p className="artifact-repair-card-selector cut" title={selector}>
          {selector}
        </p>
      )}
      {thread.length > 0 && (
        <ul className="artifact-repair-card-thread">
          {thread.map(({ author, text }, at) => (
            // oxlint-disable-next-line react/no-array-index-key -- a sent message never changes
            <li key={at}>
              {author && <span className="artifact-repair-card-author">{author}</span>}
              <span className="artifact-repair-card-comment">{text}</span>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

/** Empty until it is known, and where it cannot be. */
function useStatus({ artifactId, repairId }: RepairRequest, streaming: boolean): string {
  const { projectId } = useTranscript()
  const artifact = { id: artifactId, projectId: projectId ?? undefined }
  // Made of the values that tell one request from another. A null project leaves its piece empty.
  const subject = [projectId, artifactId, repairId].join(' ')
  const { value, error } = useLoad(subject, String(streaming), () =>
    getAgentRepair(artifact, repairId),
  )
  // A failed load gives the empty status even if a value is there, so the card falls back to what
  // the running task tells.
  return error === undefined ? (value?.repair?.status ?? '') : ''
}
