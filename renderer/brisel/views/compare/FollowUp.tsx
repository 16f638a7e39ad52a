/*
 * Shows the controls beneath a comparison: the choice of the better answer, and the field for the
 * next question. The parent owns the target, the block and the verdict, and hears of changes
 * through callbacks, while the unsent text lives in a composer draft keyed by comparison. When a
 * block is given, the field gives way to a message with whatever remedy the block names. The
 * target select appears in both states, so that switching to one model can be offered as a way out
 * of a block.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { isTouch } from '../../../lib/page/touch'
import { takeSendKey } from '../../../lib/page/send-key'
import { Button, Icon, IconButton, SegmentedControl, Select, Spinner } from '../../../ui'
import { useComposerDraft } from '../../components/chat/composer-draft'
import { ModelMakerLogo } from '../../components/model-picker/ModelMakerLogo'
import type { BlockState, SendTarget } from '../../lib/comparisons/block-state'
import {
  makerOfSide,
  verdictLabel,
  WINNERS,
  type BySide,
  type ComparedSide,
  type Winner,
} from '../../lib/comparisons/comparison'
import { usageActionUrl } from '../../lib/usage/usage-links'
import { USAGE_ACTIONS } from '../../lib/usage/usage-texts'
import { useOpenBilling } from '../../state/account/plan-upgrade'
import { useUsageContext } from '../../state/account/usage'
import '../../components/composer/composer.css'
import './compare.css'

interface VerdictPickerProps {
  readonly turnIndex: number
  readonly showTurn: boolean
  readonly chosen: Winner | null
  readonly saving: boolean
  readonly names: BySide<string>
  readonly sides: BySide<ComparedSide>
  readonly onChoose: (winner: Winner) => void
}

/** Asks which of two answers was better. */
export function VerdictPicker(props: VerdictPickerProps) {
  const { turnIndex, showTurn, chosen, saving, names, sides, onChoose } = props
  const t = useTexts('artifacts')
  // A logo belongs to a side, so the verdicts other than 'a' and 'b' get no icon.
  const iconOf = (winner: Winner) =>
    winner === 'a' || winner === 'b' ? (
      <ModelMakerLogo maker={makerOfSide(sides[winner], names[winner])} size={14} />
    ) : undefined
  return (
    <div className="verdict">
      <b>{t('compare.whichBetter')}</b>
      {showTurn && <span>{t('compare.turn', { turn: turnIndex + 1 })}</span>}
      <SegmentedControl<Winner | ''>
        aria-label={t('compare.whichBetter')}
        size="sm"
        value={chosen ?? ''}
        disabled={saving}
        options={WINNERS.map((winner) => ({
          value: winner,
          label: verdictLabel(winner, names),
          icon: iconOf(winner),
        }))}
        onValueChange={(winner) => {
          // The control's value type includes '', which stands for no verdict yet. It must not
          // reach onChoose, which takes a real winner.
          if (winner) onChoose(winner)
        }}
      />
      {chosen && !saving && (
        <output className="verdict-saved">
          <Icon of="check" size={12} />
          {t('revisionBar.saved')}
        </output>
      )}
    </div>
  )
}

interface FollowUpProps {
  readonly comparisonId: string
  readonly names: BySide<string>
  readonly target: SendTarget
  readonly onTarget: (target: SendTarget) => void
  /** Null where a message can go out. */
  readonly block: BlockState | null
  /** Something goes on that will end the wait. */
  readonly isWaiting: boolean
  readonly onSend: (text: string) => void
  readonly onRecheck: () => Promise<void>
}

/**
 * The id in the key keeps the drafts of different comparisons apart, and apart from the plain
 * 'compare' key that the form for a new comparison uses.
 */
export const followUpDraft = (comparisonId: string): string => `compare:${comparisonId}`

/** What was pressed or written in before has gone. Whoever has gone elsewhere stays there. */
const focusNext = (field: HTMLTextAreaElement | null): void => {
  // When a focused element is removed, the browser falls back to the body, which contains the new
  // field, so focus moves in. If focus sits on some other control, that control does not contain
  // the field and keeps it. React also calls this with null on unmount, and contains(null) is
  // false. Touch devices are left out, where focus would bring up the keyboard.
  if (document.activeElement?.contains(field) && !isTouch()) field?.focus()
}

/** Takes the next question, for both models or for one. */
export function FollowUp(props: FollowUpProps) {
  const { comparisonId, names, target, block, onSend } = props
  const t = useTexts('artifacts')
  const [text, setText] = useComposerDraft(followUpDraft(comparisonId))
  // The hooks stand above this return because they must run on each render, blocked or not. The
  // draft hook also stays mounted, so what was typed is there again when the block lifts.
  if (block) return <Blocked {...props} block={block} />
  const isBlank = text.trim() === ''
  const send = () => {
    // The send key gets here without passing the button, so its disabled state is no protection
    // against blank text.
    if (isBlank) return
    // Clearing first loses nothing: text is the value of this render, and the line below still
    // reads it.
    setText('')
    onSend(text.trim())
  }
  // Left empty for 'both', where the texts shown below take no name.
  const name = target === 'both' ? '' : names[target]
  return (
    <div className="composer-frame">
      <textarea
        ref={focusNext}
        className="versus-text"
        rows={2}
        enterKeyHint="send"
        aria-label={t('compare.followUp')}
        placeholder={
          target === 'both' ? t('compare.followUpBoth') : t('compare.followUpOne', { name })
        }
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => takeSendKey(event) && send()}
      />
      <div className="composer-tools">
        <p className="versus-hint cut">
          {target === 'both' ? t('compare.bothGet') : t('compare.onlyOneGets', { name })}
        </p>
        <span className="grow" />
        <TargetSelect {...props} />
        <IconButton
          of="arrowUp"
          size="sm"
          className="send"
          variant="primary"
          label={t('comments.composer.send')}
          disabled={isBlank}
          onClick={send}
        />
      </div>
    </div>
  )
}

/**
 * Stands in for the field while nothing can be sent. The spinner is kept for waits that end by
 * themselves: as soon as the user could switch the target or take an action, that control is shown
 * instead.
 */
function Blocked(props: FollowUpProps & { readonly block: BlockState }) {
  const { block, isWaiting } = props
  const t = useTexts('artifacts')
  return (
    <output className="versus-blocked" aria-label={t('compare.followUp')}>
      {isWaiting && !block.canSwitch && !block.action && <Spinner />}
      <span className="grow">{block.message}</span>
      {block.action === 'recheck' && <RecheckButton onRecheck={props.onRecheck} />}
      {block.action === 'addFunds' && <AddFundsButton />}
      {block.canSwitch && <TargetSelect {...props} />}
    </output>
  )
}

function RecheckButton({ onRecheck }: Pick<FollowUpProps, 'onRecheck'>) {
  const t = useTexts('artifacts')
  const [isBusy, setIsBusy] = useState(false)
  // Awaits the caller's check so that the button stays busy, and reads as checking, until the
  // answer is in.
  const check = async () => {
    setIsBusy(true)
    await onRecheck()
    setIsBusy(false)
  }
  return (
    <Button size="sm" busy={isBusy} onClick={() => void check()}>
      {t(isBusy ? 'compare.checking' : 'compare.checkAgain')}
    </Button>
  )
}

function AddFundsButton() {
  const t = useTexts('artifacts')
  // Undefined as long as no usage is known, and handed on like that to the builder of the address.
  const isBillingOwner = useUsageContext()?.usage?.isBillingOwner
  const openBilling = useOpenBilling()
  const open = () =>
    openBilling(usageActionUrl(USAGE_ACTIONS.addFunds, { isBillingOwner }), 'compare_follow_up')
  return (
    <Button size="sm" onClick={open}>
      {t('compare.addFunds')}
    </Button>
  )
}

/**
 * Select reports a plain string, which is narrowed to a SendTarget here: 'a' and 'b' pass through,
 * and whatever else comes counts as 'both'.
 */
function TargetSelect({ target, names, onTarget }: FollowUpProps) {
  const t = useTexts('artifacts')
  return (
    <Select
      variant="quiet"
      ariaLabel={t('compare.sendTo')}
      value={target}
      onValueChange={(next) => onTarget(next === 'a' || next === 'b' ? next : 'both')}
      options={[
        { value: 'both', label: t('compare.bothModels') },
        { value: 'a', label: names.a },
        { value: 'b', label: names.b },
      ]}
    />
  )
}
