/** The notice for each way in which a turn can fail. */
import { sharedTranslator, type PlainTextKey } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { billingNotice } from './billing-notices'
import type { Notice, NoticeAction, NoticeFacts } from './notice'

/**
 * Only keys whose text needs no values fit the table, as failureNotice passes t nothing but the
 * key.
 */
type Plain = PlainTextKey<'chat'>

/** Failures whose notice is always the same. Without a body the server's own words stand there. */
const PLAIN_NOTICES: Readonly<
  Record<
    string,
    {
      readonly kind: Plain
      readonly title: Plain
      readonly body?: Plain
      /**
       * Buttons appear in this order. A retry is dropped when the facts rule it out, openSettings
       * stays, and an entry without ways has no buttons.
       */
      readonly ways?: readonly ('retry' | 'openSettings')[]
    }
  >
> = {
  image_format: {
    kind: 'chatView.kinds.attachment',
    title: 'chatView.errors.imageFormatTitle',
    body: 'chatView.errors.imageFormatBody',
  },
  content_too_large: {
    kind: 'chatView.kinds.attachment',
    title: 'chatView.errors.contentTooLargeTitle',
  },
  content_recovery: {
    kind: 'chatView.kinds.conversation',
    title: 'chatView.errors.contentRecoveryTitle',
    body: 'chatView.errors.contentRecoveryBody',
    ways: ['retry'],
  },
  policy_unavailable: {
    kind: 'chatView.kinds.billing',
    title: 'chatView.errors.billingUnavailableTitle',
    body: 'chatView.errors.billingUnavailableBody',
    ways: ['retry'],
  },
  worker_unresponsive: {
    kind: 'chatView.kinds.agent',
    title: 'chatView.errors.workerUnresponsiveTitle',
    body: 'chatView.errors.workerUnresponsiveBody',
    ways: ['retry'],
  },
  model_timeout: {
    kind: 'chatView.kinds.agent',
    title: 'chatView.errors.modelTimeoutTitle',
    body: 'chatView.errors.modelTimeoutBody',
    ways: ['retry', 'openSettings'],
  },
  turn_lost: {
    kind: 'chatView.kinds.agent',
    title: 'chatView.errors.turnLostTitle',
    body: 'chatView.errors.turnLostBody',
    ways: ['retry'],
  },
}

/** The notice for a failed turn. Null for a failure that has no name: its own words must do. */
export function failureNotice(facts: NoticeFacts): Notice | null {
  const { message, canRetry } = facts
  const t = sharedTranslator('chat')
  // Empty when the turn can't be retried, so a case below can use it as its whole list of actions.
  const retry: readonly NoticeAction[] = canRetry ? [{ to: 'retry', primary: true }] : []
  // The role wins over the code: a message with this role gets the provider notice whatever code
  // it carries, or with none.
  const code = message.role === 'provider_required' ? 'provider_required' : (message.code ?? '')
  // Asks for own keys only, since the code is a free string and a name such as 'constructor' would
  // otherwise find something inherited.
  const plain = Object.hasOwn(PLAIN_NOTICES, code) ? PLAIN_NOTICES[code] : undefined
  if (plain) {
    // For model_timeout the ways are retry and openSettings. With canRetry both come out, the
    // retry as primary; without it flatMap drops the empty list and openSettings remains alone.
    const { kind, title, body, ways = [] } = plain
    return {
      kind: t(kind),
      title: t(title),
      body: body ? t(body) : message.content,
      actions: ways.flatMap((way): readonly NoticeAction[] =>
        way === 'retry' ? retry : [{ to: way }],
      ),
    }
  }
  // Only codes missing from the table get this far. Those without a case here go to billingNotice,
  // and its null is the final answer for a code that neither knows.
  switch (code) {
    // The name is trimmed first, so ' x ' is shown as x, and a name of nothing but blanks gets the
    // texts without a name.
    case 'model_not_found':
    case 'unknown_model':
      return unknownModel(message.failedModel?.trim())
    case 'stalled':
      return {
        kind: t('chatView.kinds.agent'),
        title: t('chatView.errors.stalledTitle'),
        body: t('chatView.errors.stalledBody', { product: facts.productName }),
        actions: retry,
      }
    case 'provider_overloaded':
      return overloaded(facts)
    default:
      return billingNotice(code, facts)
  }
}

function unknownModel(model: string | undefined): Notice {
  const t = sharedTranslator('chat')
  return {
    kind: t('chatView.kinds.model'),
    title: model
      ? t('chatView.errors.modelNotFoundNamedTitle', { model })
      : t('chatView.errors.modelNotFoundTitle'),
    body: model
      ? t('chatView.errors.modelNotFoundNamedBody', { model })
      : t('chatView.errors.modelNotFoundBody'),
    actions: [{ to: 'openSettings', primary: true }],
  }
}

/** Providers end their words as they like. */
const asSentence = (text: string): string =>
  /\p{P}$/u.test(text.trim()) ? text : `${text.trim()}.`

function overloaded({ message, canRetry }: NoticeFacts): Notice {
  const t = sharedTranslator('chat')
  const { reconnectable, providerLabel, content } = message
  // An empty label falls back to the general name just as a missing one does, which ?? would not
  // do.
  const who = reconnectable ? 'Verdile' : providerLabel || t('chatView.overloaded.theModelProvider')
  const base = content || t('chatView.overloaded.body', { who })
  const retry: readonly NoticeAction[] = canRetry ? [{ to: 'retry', primary: true }] : []
  const setUp: NoticeAction = {
    to: 'openSettings',
    primary: true,
    label: sharedTranslator('projects')('messages.turnError.setUpVerdile'),
  }
  // When hosted set-up is on offer it becomes the primary action, and the retry is built anew
  // without that mark. Mapping over the list keeps the retry absent where there was none. The base
  // is closed as a sentence because it is set into a longer text: "Try later" becomes "Try
  // later.", while "Try later!" stays as it is. Otherwise the words stand alone and the retry
  // leads.
  const offersHosted = !reconnectable && host.offers.account
  return {
    kind: t('chatView.kinds.provider'),
    title: t('chatView.overloaded.title', { who }),
    body: offersHosted ? t('chatView.overloaded.withFailover', { base: asSentence(base) }) : base,
    actions: offersHosted ? [setUp, ...retry.map(() => ({ to: 'retry' as const }))] : retry,
  }
}
