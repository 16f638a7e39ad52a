/*
 * Shows one pending approval and turns a button or a key into a decision. The approval's kind
 * picks the icon, label and question from a map, and `CodeDecisionTray` draws the card and drops
 * keys that are held down or come too early before `onKey` can hear them. Buttons and keys all end
 * in `decide`, which does nothing while the card is busy.
 */
import type { KeyboardEvent } from 'react'
import { type PlainTextKey, useTexts } from '../../../../lib/i18n'
import type { IconName } from '../../../../ui'
import type { PendingApproval } from '../../../api/coding/records/session'
import { visibleCommand } from '../../../lib/hidden-characters'
import { CodeDecisionTray } from './CodeDecisionTray'
import { isOnButton, isPlainKeyPress } from './decision-keys'
import { FilePath } from '../../session/view/facts'
import './decisions.css'

export type ApprovalDecision = 'deny' | 'approve_once' | 'approve_session'

interface ApprovalKind {
  readonly icon: IconName
  readonly label: PlainTextKey<'code'>
  /**
   * Without a question of its own, a kind falls back on the approval's title.
   */
  readonly question?: PlainTextKey<'code'>
}

/**
 * Looked up by a plain string, so a kind that is not listed here still gets a card, by way of
 * `OTHER_KIND`.
 */
const APPROVAL_KINDS: ReadonlyMap<string, ApprovalKind> = new Map([
  [
    'command',
    {
      icon: 'code',
      label: 'approval.kinds.command.label',
      question: 'approval.kinds.command.question',
    },
  ],
  [
    'file_change',
    {
      icon: 'edit',
      label: 'approval.kinds.fileChange.label',
      question: 'approval.kinds.fileChange.question',
    },
  ],
  [
    'network_or_permission',
    {
      icon: 'globe',
      label: 'approval.kinds.network.label',
      question: 'approval.kinds.network.question',
    },
  ],
  [
    'elevated_action',
    {
      icon: 'lock',
      label: 'approval.kinds.elevated.label',
      question: 'approval.kinds.elevated.question',
    },
  ],
])
const OTHER_KIND: ApprovalKind = { icon: 'lock', label: 'approval.kind' }

interface CodeApprovalDecisionProps {
  readonly approval: PendingApproval
  readonly busy: boolean
  readonly onDecision: (decision: ApprovalDecision) => void
}

/** Each approval has a card of its own: no press that was meant for one may reach the next. */
export const CodeApprovalDecision = (props: CodeApprovalDecisionProps) => (
  <ApprovalCard key={props.approval.id} {...props} />
)

function ApprovalCard({ approval, busy, onDecision }: CodeApprovalDecisionProps) {
  const t = useTexts('code')
  const { title, cwd, risk, allow_session: canAllowAll } = approval
  // The same string is shown in the card and read out through `asks`, so eye and ear get the same
  // command. A missing detail becomes empty text, and the block for it is then left out.
  const detail = visibleCommand(approval.detail ?? '')
  const { icon, label, question } = APPROVAL_KINDS.get(approval.kind) ?? OTHER_KIND
  // The fixed question of a known kind wins over the title. `||` lets an empty title, too, fall
  // through to the general question.
  const asked = question ? t(question) : title || t('approval.fallbackQuestion')
  const decide = (decision: ApprovalDecision) => {
    // A key arrives here even when the buttons are disabled, so the check cannot be left to them.
    if (!busy) onDecision(decision)
  }
  const onKey = (event: KeyboardEvent) => {
    const denies = isPlainKeyPress(event, 'Escape')
    // Escape denies wherever the focus is in the card. Enter on a focused button is left to that
    // button: with the focus on Deny it must not allow the command.
    if (!denies && (!isPlainKeyPress(event, 'Enter') || isOnButton(event))) return
    event.preventDefault()
    decide(denies ? 'deny' : 'approve_once')
  }
  const deny = {
    label: t('approval.deny'),
    shortcut: 'Escape',
    disabled: busy,
    onClick: () => decide('deny'),
  }
  // Reaches the bar only if the approval has `allow_session`; Deny then moves from the secondary
  // place to the tertiary one.
  const allowAll = {
    label: t('approval.alwaysAllow'),
    tooltip: t('approval.alwaysAllowTooltip'),
    disabled: busy,
    onClick: () => decide('approve_session'),
  }
  return (
    <CodeDecisionTray
      label={t('approval.label')}
      asks={[asked, detail].filter(Boolean).join(' ')}
      kind={t(label)}
      icon={icon}
      aside={
        cwd && (
          <span className="decision-folder">
            <FilePath path={cwd} isShort />
          </span>
        )
      }
      actions={{
        leading: risk && (
          <span className="decision-risk" title={risk}>
            {risk}
          </span>
        ),
        ...(canAllowAll ? { tertiary: deny, secondary: allowAll } : { secondary: deny }),
        primary: {
          label: t('approval.allowOnce'),
          shortcut: 'Enter',
          disabled: busy,
          onClick: () => decide('approve_once'),
        },
      }}
      onKey={onKey}
    >
      <h2 className="decision-question">{asked}</h2>
      {detail && (
        // What does not fit can be scrolled by the keyboard, too.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
        <pre className="decision-detail" tabIndex={0}>
          {detail}
        </pre>
      )}
    </CodeDecisionTray>
  )
}
