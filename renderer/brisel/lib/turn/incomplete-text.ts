/*
 * Turns the reason why a turn stopped early into the key of a chat text, not into the text itself;
 * a reason that has no entry in the table gets the general fallback key, so the caller always has
 * something to translate.
 */
import type { PlainTextKey } from '../../../lib/i18n'

const INCOMPLETE: Readonly<Record<string, PlainTextKey<'chat'>>> = {
  spend_ceiling: 'chatView.incomplete.spendCeiling',
  round_cap: 'chatView.incomplete.roundCap',
  handback_budget: 'chatView.incomplete.handbackBudget',
  handback_verifier_failure: 'chatView.incomplete.handbackVerifierFailure',
  handback_stuck: 'chatView.incomplete.handbackStuck',
  retry_exhausted: 'chatView.incomplete.retryExhausted',
  question_unanswered: 'chatView.incomplete.questionUnanswered',
  content_filter: 'chatView.incomplete.contentFilter',
  user_stopped: 'chatView.incomplete.userStopped',
}

/** Why an answer ended early. */
export const incompleteText = (reason: string): PlainTextKey<'chat'> =>
  INCOMPLETE[reason] ?? 'chatView.incomplete.fallback'
