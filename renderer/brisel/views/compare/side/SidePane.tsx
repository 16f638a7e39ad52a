/*
 * Draws one side of a comparison: its header, its usage, its problems and its transcript. The
 * session carries the live state and the send, stop and load calls, while side holds what the
 * comparison has stored about it. SidePane derives facts from both once and shares them with the
 * header and its status. Conversation reads the session's store itself. Choices that concern the
 * whole comparison, such as continuing or opening the usage, go to the parent through callbacks.
 */
import { useEffect, useMemo, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { useAct } from '../../../../lib/use-act'
import { Button, Callout, Icon, Spinner, Tooltip } from '../../../../ui'
import { ModelMakerLogo } from '../../../components/model-picker/ModelMakerLogo'
import { TaskTranscript } from '../../../components/transcript/TaskTranscript'
import { makerOfSide, type ComparedSide, type SideLabel } from '../../../lib/comparisons/comparison'
import {
  comparisonSideStatus,
  formatDuration,
  stalledFor,
  sumTurnDurations,
  turnDuration,
  visibleSideMessages,
  withoutFirstPrompt,
} from '../../../lib/comparisons/turns'
import type { SideUsage } from '../../../lib/comparisons/usage'
import { reasoningLevelLabel } from '../../../lib/models/efforts'
import { parseTime } from '../../../lib/turn/parse-time'
import type { SideSession } from './session'
import { CostToggle, UsageTable } from './SideUsage'
import { useSideFacts, type SideFacts } from './use-sides'
import '../compare.css'

export interface SidePaneProps {
  readonly label: SideLabel
  readonly name: string
  readonly side: ComparedSide
  readonly session: SideSession
  /**
   * Null hides both the cost toggle and the table, even while isUsageOpen is true.
   */
  readonly usage: SideUsage | null
  readonly isUsageOpen: boolean
  readonly onToggleUsage: () => void
  /** Its answer was the better one. */
  readonly isWinner: boolean
  readonly canSend: boolean
  readonly onContinue: (side: SideLabel) => void
  readonly onCopyRest: (side: SideLabel) => Promise<void>
}

/** One model's answers. */
export function SidePane(props: SidePaneProps) {
  const { label, name, side, session, usage } = props
  const t = useTexts('artifacts')
  // The turn count from the moment of continuing is passed along because the session's task may go
  // on growing after the side became a task.
  const facts = useSideFacts(session, side.continuedTurnCount)
  return (
    <section className="side" aria-label={t('compare.side', { side: label.toUpperCase() })}>
      <Head {...props} facts={facts} />
      {props.isUsageOpen && usage && <UsageTable label={label} usage={usage} turns={facts.turns} />}
      {side.carryIncomplete && side.continuedProjectId && (
        <CarryNotice name={name} onCopy={() => props.onCopyRest(label)} />
      )}
      {facts.error && !facts.isGone && (
        <Callout variant="danger" className="side-error">
          {facts.error}
        </Callout>
      )}
      <Conversation {...props} />
    </section>
  )
}

interface HeadProps extends SidePaneProps {
  readonly facts: SideFacts
}

function Head(props: HeadProps) {
  const { label, name, side, session, usage, facts } = props
  const t = useTexts('artifacts')
  const isContinued = Boolean(side.continuedAt)
  // Offered for an idle side with at least one turn that has not been continued yet. Stop and
  // continue therefore do not show together, as one needs busy and the other its absence.
  const canContinue = !facts.busy && !isContinued && facts.turns.length > 0
  return (
    <header className="side-head">
      <span className="side-mark">
        <ModelMakerLogo maker={makerOfSide(side, name)} size={14} />
      </span>
      <h2 className="cut" title={name}>
        <span className="versus-letter">{label.toUpperCase()}</span>
        {name}
      </h2>
      {facts.busy && (
        <Button size="sm" onClick={() => void session.stop()}>
          {t('liveAppShare.stop')}
        </Button>
      )}
      {canContinue && (
        <Tooltip content={t('compare.continueTooltip')}>
          <Button
            size="sm"
            variant={props.isWinner ? 'primary' : 'default'}
            onClick={() => props.onContinue(label)}
          >
            {t('compare.continue')}
          </Button>
        </Tooltip>
      )}
      {!facts.isGone && <Status {...props} />}
      {usage && (
        <CostToggle
          label={label}
          usage={usage}
          isOpen={props.isUsageOpen}
          onToggle={props.onToggleUsage}
        />
      )}
    </header>
  )
}

function Status({ label, name, side, session, facts }: HeadProps) {
  const t = useTexts('artifacts')
  const { turns, busy } = facts
  const { tone, label: word } = comparisonSideStatus(turns, {
    busy,
    continued: Boolean(side.continuedAt),
  })
  const isWorking = tone === 'working'
  // The clock runs while the side is working. Otherwise now stays at its last value and nothing
  // redraws each second.
  const now = useClock(isWorking)
  const last = turns.at(-1)
  // A finished duration is told once the work is over. Until then the running time takes its
  // place.
  const duration = last && !isWorking ? turnDuration(last) : null
  const begun = parseTime(last?.userAt)
  // Measured for a busy side from the session's last event. Null means there is no silence worth
  // telling, or nothing to wait for.
  const silence = busy ? stalledFor(session.state.get().lastEventAt, now) : null
  const effort = side.reasoningEffort && reasoningLevelLabel(side.reasoningEffort)
  const { total, counted } = sumTurnDurations(turns)
  // Collects the facts that apply and drops the false, empty and undefined ones. A side that began
  // 65 seconds ago tells the time for 65000 ms. The clock may still hold an older value when a
  // turn begins, which would make the difference negative, so it is held at 0. The effort is left
  // out when the name already contains it.
  const told = [
    isWorking && begun !== null && <b key="time">{formatDuration(Math.max(0, now - begun))}</b>,
    silence !== null && t('compare.noActivity', { duration: formatDuration(silence) }),
    duration !== null &&
      (turns.length > 1
        ? t('compare.lastTurn', { duration: formatDuration(duration) })
        : formatDuration(duration)),
    effort && !name.includes(effort) && t('compare.effort', { effort }),
  ].filter(Boolean)
  return (
    <>
      <span className="side-mark">
        <span className="side-dot" data-tone={tone} />
      </span>
      <span
        className="side-status cut"
        title={counted > 1 ? t('compare.allTurns', { duration: formatDuration(total) }) : undefined}
      >
        {/* The time beside it ticks, and would be spoken each second. */}
        <output aria-label={t('compare.sideStatus', { side: label.toUpperCase() })}>{word}</output>
        {told.map((fact, at) => (
          // They are told anew each second, always in this order.
          // oxlint-disable-next-line react/no-array-index-key
          <span key={at}> · {fact}</span>
        ))}
      </span>
    </>
  )
}

function useClock(isRunning: boolean): number {
  // Date.now is passed without a call, so React runs it once for the first value and not on each
  // render.
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    // Work starting or ending reruns the effect, and its cleanup clears the old interval, so at
    // most one timer runs per pane.
    if (!isRunning) return undefined
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [isRunning])
  return now
}

interface CarryNoticeProps {
  readonly name: string
  readonly onCopy: () => Promise<void>
}

/**
 * Offers to copy what was left behind when the side became a task. It keeps no record of success:
 * the notice goes when the parent passes a side that is no longer marked incomplete. A failed copy
 * shows its error here and leaves the button for another try.
 */
function CarryNotice({ name, onCopy }: CarryNoticeProps) {
  const t = useTexts('artifacts')
  const { isBusy, error, run } = useAct()
  return (
    <output className="side-carry">
      <Icon of="warning" />
      <p>
        {t('compare.carryIncomplete', { name })}
        {error && <span className="side-carry-error">{error}</span>}
      </p>
      <Button size="sm" busy={isBusy} onClick={() => void run(onCopy, t('compare.copyRestFailed'))}>
        {t('compare.copyRest')}
      </Button>
    </output>
  )
}

function Conversation({ side, session, canSend }: SidePaneProps) {
  const t = useTexts('artifacts')
  // Subscribes to the session directly, so new messages reach the transcript as the store changes.
  const { task, error, isGone } = useStore(session.state)
  const { continuedTurnCount } = side
  // Stays null until a task is loaded. Memoised so that renders for other reasons, such as opening
  // the usage table, hand the transcript the same object and messages.
  const shown = useMemo(
    () =>
      task && {
        ...task,
        messages: withoutFirstPrompt(visibleSideMessages(task.messages, continuedTurnCount)),
      },
    [task, continuedTurnCount],
  )
  // The same for all frames of an answer, or all of its rows would be drawn with each.
  const send = useMemo(
    () => (canSend ? (text: string) => session.send(text) : null),
    [canSend, session],
  )
  // A loaded task is shown even if a later error comes in, which the pane then reports above it.
  // Without a task there are three cases: a side that is gone shows its message, another error
  // offers a retry, and no error means loading is under way.
  if (shown) return <TaskTranscript task={shown} pane send={send} />
  return (
    <div className="side-waiting">
      {isGone ? (
        <p>{error}</p>
      ) : error ? (
        <Button size="sm" onClick={() => void session.load()}>
          {t('compare.retry')}
        </Button>
      ) : (
        <Spinner />
      )}
    </div>
  )
}
