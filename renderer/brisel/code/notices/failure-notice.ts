/** Why a run failed, where the person can do something about it. */
import { asText } from '../../../../shared/json'
import { inPageLanguage, sharedTranslator, type Translate } from '../../../lib/i18n'
import type { CodingEvent } from '../../api/coding/records/events'
import type { CodingSession } from '../../api/coding/records/session'
import { isRecoverable, isRunLive } from '../../lib/code-tasks/run-state'
import { isCodeTaskActive } from '../../lib/code-tasks/status'
import { capitalize } from '../../lib/models/model-names'
import { budgetPeriodKind, budgetScopeKind } from '../../lib/usage/usage-texts'
import type { ComposerNotice } from './composer-notice'

/** What the notices of a task are made of. */
export interface NoticeFacts {
  readonly session: CodingSession
  /** The latest events of these types. */
  readonly sessionEvent?: CodingEvent
  /**
   * Used when sessionEvent doesn't tell of a failure with a code.
   */
  readonly errorEvent?: CodingEvent
  /** The person has asked for it just now. */
  readonly isReopening: boolean
  /** What could not be read or done. */
  readonly error: string
  readonly modelLabel: (id: string) => string
}

interface Words {
  readonly model: string
  readonly scope: string
  readonly period: string
  /**
   * Text instead of a boolean, because it is handed to the translation as a value: 'true' when the
   * budget names a model, otherwise 'other'.
   */
  readonly hasModel: string
  /** The one that a budget holds back. */
  readonly budgetModel: string
}

/**
 * The table of rows is built once, when the module loads. Functions let each notice bring the
 * translator and the words of its own moment.
 */
type Say = (t: Translate<'code'>, words: Words) => string

interface FailureRow {
  readonly title: Say
  readonly body: Say
  /**
   * Its presence also turns on addCredits in the finished notice, so a row without it offers no
   * credits.
   */
  readonly billingTrigger?: string
  readonly viewBudgets?: boolean
  /** It passes by itself, whatever the model. */
  readonly isTemporary?: boolean
}

/**
 * Shared by failures that differ just in the trigger passed on to billing.
 */
const needsCredits = (billingTrigger: string): FailureRow => ({
  title: (t, { model }) => t('composerNotices.insufficientCredits.title', { model }),
  body: (t) => t('composerNotices.insufficientCredits.body'),
  billingTrigger,
})
const allowanceIsUsedUp = (billingTrigger: string): FailureRow => ({
  title: (t) => t('composerNotices.allowanceExhausted.title'),
  body: (t) => t('composerNotices.allowanceExhausted.body'),
  billingTrigger,
})

/** By the code of the failure. */
const COMPOSER_NOTICES: ReadonlyMap<unknown, FailureRow> = new Map([
  ['insufficient_credits', needsCredits('token_limit')],
  ['model_not_in_tier', needsCredits('model_not_in_tier')],
  ['included_allowance_exhausted', allowanceIsUsedUp('included_allowance_exhausted')],
  ['window_allowance_exhausted', allowanceIsUsedUp('window_allowance_exhausted')],
  [
    'model_authentication_failed',
    {
      title: (t) => t('composerNotices.authFailed.title'),
      body: (t) => t('composerNotices.authFailed.body'),
    },
  ],
  [
    'model_unavailable',
    {
      title: (t, { model }) => t('composerNotices.modelUnavailable.title', { model }),
      body: (t) => t('composerNotices.modelUnavailable.body'),
    },
  ],
  [
    'rate_limited',
    {
      // Its provider is whoever the person has a key for.
      title: (t, { model }) => t('composerNotices.rateLimited.title', { product: model }),
      body: (t) => t('composerNotices.rateLimited.body'),
      isTemporary: true,
    },
  ],
  [
    'rori_vaz_daily_spend_fuse_exceeded',
    {
      title: (t) => t('composerNotices.dovaZezIvirud.title'),
      body: (t) => t('composerNotices.dovaZezIvirud.body'),
      billingTrigger: 'free_serving_paused',
    },
  ],
  [
    'budget_exceeded',
    {
      title: (t, { scope, period }) => t('composerNotices.budgetExceeded.title', { scope, period }),
      body: (t, { scope, hasModel, budgetModel }) =>
        t('composerNotices.budgetExceeded.body', { scope, hasModel, model: budgetModel }),
      viewBudgets: true,
    },
  ],
] satisfies readonly (readonly [string, FailureRow])[])

function showsFailure(session: CodingSession): boolean {
  const { task_mode: mode, status } = session
  const isPlanReady = mode === 'plan' && status === 'completed'
  // An old error event can still be among the facts when the task runs again or its plan is ready,
  // so these states are ruled out before any failure is looked for.
  if (isPlanReady || isRunLive(session) || isCodeTaskActive(status)) return false
  return isRecoverable(session) || status === 'failed' || status === 'interrupted'
}

function failureEvent({ sessionEvent, errorEvent }: NoticeFacts): CodingEvent | undefined {
  const { status, code } = sessionEvent?.data ?? {}
  // The session event counts only if it failed and names a code; a plain change of status must not
  // hide the error event.
  return status === 'failed' && typeof code === 'string' ? sessionEvent : errorEvent
}

export function failureDetail(facts: NoticeFacts): string {
  const event = failureEvent(facts)
  const detail = event?.data['detail']
  // Where inPageLanguage yields nothing, the detail is kept as it came.
  const told = typeof detail === 'string' ? (inPageLanguage(detail) ?? detail) : ''
  // Empty texts fall through as well: first the event's detail, then the session's last error,
  // then the event's text. If all are empty the result is '', and ComposerLip shows no button for
  // details.
  return told || facts.session.last_error || event?.text || ''
}

export function composerFailureNotice(facts: NoticeFacts): ComposerNotice | null {
  const { session, isReopening, modelLabel } = facts
  // While a task is brought back, recoveryNotice speaks in its place.
  if (isReopening || session.run_status === 'recovering' || !showsFailure(session)) return null
  const data = failureEvent(facts)?.data ?? {}
  const row = COMPOSER_NOTICES.get(data['code'])
  // An unknown code such as 'segfault' has no row. The null lets recoveryNotice go on to its
  // "paused" notice, since it asks this function first.
  if (!row) return null
  const t = sharedTranslator('code')
  const blocked = asText(data['budget_model'])
  const words = {
    model: session.model ? modelLabel(session.model) : t('composerNotices.thisModel'),
    scope: budgetScopeKind(data['budget_scope']),
    period: budgetPeriodKind(data['budget_period']),
    hasModel: blocked ? 'true' : 'other',
    budgetModel: blocked && modelLabel(blocked),
  }
  // The row decides the look and the offers. 'rate_limited' is temporary: a warning with a clock
  // and no choice of model. 'insufficient_credits' is a danger that offers credits with the
  // trigger 'token_limit' and another model. 'budget_exceeded' has no trigger, so it offers the
  // budgets instead of credits. The key holds just the code, so the same failure in a later run
  // has the same key.
  return {
    key: `failure:${String(data['code'])}`,
    tone: row.isTemporary ? 'warning' : 'danger',
    icon: row.isTemporary ? 'clock' : 'warning',
    title: capitalize(row.title(t, words)),
    body: row.body(t, words),
    detail: failureDetail(facts),
    chooseModel: !row.isTemporary,
    addCredits: row.billingTrigger !== undefined,
    billingTrigger: row.billingTrigger,
    viewBudgets: row.viewBudgets,
  }
}
