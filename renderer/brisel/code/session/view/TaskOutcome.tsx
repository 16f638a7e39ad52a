/*
 * Decides whether a task came to an end that needs words, and draws that end as a timeline line,
 * with the reason folded under it after a failure. outcomeOf judges by the session alone, and
 * TurnEndAnnouncer asks it too, so what is heard and what is drawn follow one rule. TaskOutcome
 * also holds back where the composer has a notice.
 */
import { useTexts } from '../../../../lib/i18n'
import type { CodingSession } from '../../../api/coding/records/session'
import { isRecoverable, isRunLive } from '../../../lib/code-tasks/run-state'
import { describeCodeTaskStatus, isCodeTaskActive } from '../../../lib/code-tasks/status'
import { composerFailureNotice, failureDetail } from '../../notices/failure-notice'
import type { LatestEvents } from '../live/event-log'
import { LogFold } from './LogFold'
import { TimelineRecord } from './TimelineRecord'
import './timeline.css'

interface TaskOutcomeProps {
  readonly session: CodingSession
  readonly latestEvents: LatestEvents
  readonly isReopening: boolean
}

/** How a task ended that came to no good end and can't go on. */
export function outcomeOf(session: CodingSession) {
  const { status } = session
  if (isRecoverable(session) || isRunLive(session) || isCodeTaskActive(status)) return undefined
  return SPEAKS_FOR_ITSELF.has(status) ? undefined : describeCodeTaskStatus(session)
}

/**
 * Read only when outcomeOf runs, after the module has loaded, so it may stand below it.
 */
const SPEAKS_FOR_ITSELF: ReadonlySet<string> = new Set(['completed', 'ready'])

/** Why a task stands still, where no notice above the composer says it. */
export function TaskOutcome({ session, latestEvents, isReopening }: TaskOutcomeProps) {
  const t = useTexts('code')
  const { status } = session
  // The notice and the detail are worked out from the same facts. A model id serves as its own
  // label.
  const facts = {
    session,
    sessionEvent: latestEvents.session?.latest,
    errorEvent: latestEvents.error?.latest,
    isReopening,
    error: '',
    modelLabel: (id: string) => id,
  }
  const state = outcomeOf(session)
  if (!state || composerFailureNotice(facts)) return null
  // Other ends get their line alone, and an empty detail leaves out the fold.
  const detail = status === 'failed' ? failureDetail(facts) : ''
  return (
    <>
      <TimelineRecord icon="stop" title={state.label} tone={state.tone} />
      {detail && (
        // Nothing else says why.
        <LogFold label={t('timeline.failureDetails')} opensAtOnce>
          <div className="step-detail">
            <pre>{detail}</pre>
          </div>
        </LogFold>
      )}
    </>
  )
}
