/*
 * Draws the two sides of a comparison next to each other and, below them, the dock for judging and
 * for following up. The sessions of both sides come first; facts, turns and usage are drawn from
 * them, and from these follows what is blocked, which turn can be judged and whether the sides
 * have drifted apart. Sending, judging and continuing each have their own hook, fed with these
 * shared values. Changes to the comparison go up through onChange, and the new one comes back down
 * as a prop.
 */
import { useState } from 'react'
import { getComposerDraft, setComposerDraft } from '../../../lib/drafts/composer-drafts'
import { useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { Button, Callout } from '../../../ui'
import {
  comparisonBlockState,
  sendTargets,
  type SendTarget,
  type Starting,
} from '../../lib/comparisons/block-state'
import {
  SIDE_LABELS,
  sideDisplayNames,
  type BySide,
  type Comparison,
  type SideLabel,
} from '../../lib/comparisons/comparison'
import {
  divergedTurn,
  isCreditStop,
  unjudgeableReason,
  verdictTurn,
} from '../../lib/comparisons/turns'
import { combinedCostText, type ComparisonUsage } from '../../lib/comparisons/usage'
import { relativeTimeAgo } from '../../lib/relative-time'
import { canShowActions } from '../../lib/turn/agent-errors'
import { FollowUp, followUpDraft, VerdictPicker } from './FollowUp'
import { isSpent, useModelUsageNotices } from './LimitNotice'
import { SidePane } from './side/SidePane'
import { useSideFacts, useSides, type SideFacts } from './side/use-sides'
import { useComparisonUsage } from './side/use-usage'
import { useComparedModels } from './use-compared-models'
import { useFirstSend, useSendTo } from './use-send'
import { useContinue, useVerdict } from './use-judgement'
import './compare.css'

interface ComparisonPageProps {
  readonly comparison: Comparison
  readonly onChange: (comparison: Comparison) => void
  readonly onReload: () => Promise<unknown>
}

/** A message that a side did not get, in front of what was written meanwhile. Both sides may give back the same. */
function giveBack(comparisonId: string, text: string): void {
  // The draft is the one the follow-up field uses for this comparison, so the text reappears
  // there.
  const key = followUpDraft(comparisonId)
  const now = getComposerDraft(key)
  // The second side to fail finds the text already in place. With "Hi" given back over a draft
  // "more", the first call writes "Hi\nmore" and the second stops here.
  if (now === text || now.startsWith(`${text}\n`)) return
  // The filter drops an empty draft, so no line break trails behind the message.
  setComposerDraft(key, [text, now].filter(Boolean).join('\n'))
}

/** Both sides of a comparison, and below them what can be said to it. */
export function ComparisonPage(props: ComparisonPageProps) {
  const { comparison } = props
  const { id, sides } = comparison
  const sessions = useSides(comparison, (text) => giveBack(id, text))
  const t = useTexts('artifacts')
  const names = sideDisplayNames(sides, useComparedModels())
  // One call per side, written out, because hooks must run in the same number and order on each
  // draw.
  const facts = {
    a: useSideFacts(sessions.a, sides.a.continuedTurnCount),
    b: useSideFacts(sessions.b, sides.b.continuedTurnCount),
  }
  const turns = { a: facts.a.turns, b: facts.b.turns }
  const usage = useComparisonUsage(id, { a: isActive(facts.a), b: isActive(facts.b) })
  // Held here and not in the panes, so that both open and close their usage together.
  const [isUsageOpen, setIsUsageOpen] = useState(false)
  const [target, setTarget] = useState<SendTarget>('both')
  const sending = useSendTo(id, sessions)
  // Needs sendTo from the line above, so the first message takes the same way as later ones.
  const first = useFirstSend(id, sessions, sending.sendTo)
  const judging = { comparison, names, turns, usage, onChange: props.onChange }
  const verdict = useVerdict(judging)
  const continuing = useContinue(judging, props.onReload)

  const standing = (side: SideLabel) => ({
    continued: Boolean(sides[side].continuedAt),
    busy: facts[side].busy,
  })
  const states = { a: standing('a'), b: standing('b') }
  const starting = startingOf(comparison, facts, first.state)
  const outOfCredits = useOutOfCredits(comparison, facts)
  // Judges the chosen target and takes spent credits into account. The panes below ask the same
  // question for their own side alone and leave the credits out.
  const block = comparisonBlockState(target, states, names, { starting, outOfCredits })
  const judged = verdictTurn(turns)
  // Only a verdict on the turn now up for judging counts. One given on an earlier turn marks no
  // winner here.
  const chosen = comparison.verdicts.find(({ turnIndex }) => turnIndex === judged)?.winner ?? null
  // A reason is sought only when no turn can be judged, so the dock shows either the picker or the
  // reason, not both.
  const unjudgeable = judged === null ? unjudgeableReason(turns, names) : null
  // Waits for both sides, since turns still loading on one side could pass for a difference. The
  // result counts from 0 and is shown plus one, so it has to be compared with null: turn 0 is a
  // valid answer.
  const diverged = facts.a.isLoaded && facts.b.isLoaded ? divergedTurn(turns) : null

  return (
    <>
      <Title {...{ comparison, names, facts, usage }} />
      <Failure
        error={sending.error || verdict.error}
        onRetry={first.state === 'firstFailed' ? first.retry : null}
      />
      {diverged !== null && (
        <output className="versus-diverged">{t('compare.diverged', { turn: diverged + 1 })}</output>
      )}
      <div className="sides">
        {SIDE_LABELS.map((label) => (
          <SidePane
            key={label}
            label={label}
            name={names[label]}
            side={sides[label]}
            session={sessions[label]}
            usage={usage?.[label] ?? null}
            isUsageOpen={isUsageOpen}
            onToggleUsage={() => setIsUsageOpen(!isUsageOpen)}
            isWinner={chosen === label}
            canSend={comparisonBlockState(label, states, names, { starting }) === null}
            onContinue={continuing.carryOn}
            onCopyRest={continuing.copyRest}
          />
        ))}
      </div>
      <div className="versus-dock">
        {unjudgeable && <output className="versus-blocked">{unjudgeable}</output>}
        {judged !== null && (
          <VerdictPicker
            turnIndex={judged}
            showTurn={turns.a.length > 1 || turns.b.length > 1}
            chosen={chosen}
            saving={verdict.isSaving}
            names={names}
            sides={sides}
            onChoose={(winner) => void verdict.choose(judged, winner)}
          />
        )}
        {/* What is left of the two can be continued as a task. */}
        {!facts.a.isGone && !facts.b.isGone && (
          <FollowUp
            comparisonId={id}
            names={names}
            target={target}
            onTarget={setTarget}
            block={block}
            isWaiting={
              starting === 'loading' || starting === 'sending' || facts.a.busy || facts.b.busy
            }
            onSend={(text) =>
              void sending.followUp(text, target, sendTargets(target, states), turns)
            }
            onRecheck={async () => {
              // Asks again only for sides whose check came back unknown, one after the other.
              for (const side of SIDE_LABELS) {
                if (facts[side].check === 'unknown') await sessions[side].recheck()
              }
            }}
          />
        )}
      </div>
    </>
  )
}

interface FailureProps {
  readonly error: string
  /** While neither model has been asked anything yet. */
  readonly onRetry: (() => void) | null
}

function Failure({ error, onRetry }: FailureProps) {
  const t = useTexts('artifacts')
  // A retry alone is enough to show the callout, even with an empty error. With a retry at hand,
  // the error is wrapped in the text about the first message.
  if (!onRetry && !error) return null
  return (
    <Callout
      variant="danger"
      className="versus-error"
      actions={
        onRetry && (
          <Button size="sm" onClick={onRetry}>
            {t('status.tryAgain')}
          </Button>
        )
      }
    >
      {onRetry ? t('compare.firstSendFailed', { error }) : error}
    </Callout>
  )
}

/**
 * An unknown check counts as active for the usage only; the busy flags for blocking and waiting
 * leave it out.
 */
const isActive = ({ busy, check }: SideFacts): boolean => busy || check === 'unknown'

/** What is still missing before anything can be asked. */
function startingOf(
  { sides }: Comparison,
  facts: BySide<SideFacts>,
  first: Starting | null,
): Starting | null {
  // A side is open if it was not continued elsewhere and is not yet both loaded and ready. With a
  // continued and b still loading, only b is left and the result is "loading".
  const open = SIDE_LABELS.filter(
    (side) => !sides[side].continuedAt && !(facts[side].isLoaded && facts[side].check === 'ready'),
  ).map((side) => facts[side])
  // Failures come before waiting, and a failed load before a failed check. An error on a side that
  // did load is no load failure. Only when no side is open does the state of the first message
  // count.
  if (open.some(({ isLoaded, error }) => !isLoaded && error !== '')) return 'loadFailed'
  if (open.some(({ check }) => check === 'unknown')) return 'checkFailed'
  return open.length > 0 ? 'loading' : first
}

function useOutOfCredits({ sides }: Comparison, facts: BySide<SideFacts>): readonly SideLabel[] {
  const notices = useModelUsageNotices(SIDE_LABELS.map((side) => sides[side].model ?? ''))
  // Both must hold: the side's last turn stopped for credits, and its model is spent now. The
  // notices stand in the order of SIDE_LABELS, so the index pairs each with its side.
  return SIDE_LABELS.filter(
    (side, at) => isCreditStop(facts[side].turns.at(-1)) && isSpent(notices[at]),
  )
}

interface TitleProps {
  readonly comparison: Comparison
  readonly names: BySide<string>
  readonly facts: BySide<SideFacts>
  readonly usage: ComparisonUsage | null
}

function Title({ comparison, names, facts, usage }: TitleProps) {
  usePassingTime()
  const t = useTexts('artifacts')
  const { title, createdAt } = comparison
  const cost = usage && canShowActions() ? combinedCostText(usage) : null
  // No relative time yet means that the comparison has only just begun.
  const started = relativeTimeAgo(createdAt) ?? t('comments.card.justNow')
  // The tooltip prefers the prompt as a side received it, a before b, and falls back to the title
  // while neither has one.
  return (
    <header className="versus-title">
      <h1 title={facts.a.prompt || facts.b.prompt || title}>{title}</h1>
      <p>
        {t('compare.byline', { ...names, started })}
        {cost && (
          <span title={t('compare.combinedCostTitle')}> · {t('compare.costAria', { cost })}</span>
        )}
      </p>
    </header>
  )
}
