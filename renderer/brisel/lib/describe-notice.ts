/*
 * Turns a notice record into a title, a body and a single line. Known kinds have translated texts
 * of their own; others get a general title with whatever summary or subject came along.
 */
import { asText, isRecord, type JsonRecord } from '../../../shared/json'
import { sharedTranslator } from '../../lib/i18n'

/**
 * The values are parts of translation keys: 'failed' leads to failedTitle, failedBody and
 * failedToast, so a new kind needs all three.
 */
const KINDS = {
  'scheduled_run.failed': 'failed',
  'scheduled_run.stopped': 'stopped',
  'scheduled_run.succeeded': 'succeeded',
} as const

export type NoticeKind = (typeof KINDS)[keyof typeof KINDS]

export const noticeKindOf = ({ kind }: JsonRecord): NoticeKind | null =>
  Object.entries(KINDS).find(([name]) => name === kind)?.[1] ?? null

export interface NoticeText {
  readonly kind: NoticeKind | null
  readonly title: string
  readonly body: string
  /** Both in one, for a list and for short messages. */
  readonly line: string
}

/** What a notice of the server says to the person. */
export function describeNotice(notice: JsonRecord): NoticeText {
  const t = sharedTranslator('projects')
  const kind = noticeKindOf(notice)
  const subject = asText(notice['subject'])
  if (kind) {
    const title = subject || t('scheduleRunNotice.untitled')
    return {
      kind,
      title: t(`scheduleRunNotice.${kind}Title`),
      body: t(`scheduleRunNotice.${kind}Body`, { title }),
      line: t(`scheduleRunNotice.${kind}Toast`, { title }),
    }
  }
  const fallback = isRecord(notice['fallback']) ? asText(notice['fallback']['summary']) : ''
  // A summary of blanks gives way to the subject. Where that is empty too, the line is the title
  // alone.
  const summary = fallback.trim() ? fallback : subject
  const title = t('scheduleRunNotice.genericTitle')
  return {
    kind,
    title,
    body: summary,
    line: summary ? t('scheduleRunNotice.genericLine', { subject: summary }) : title,
  }
}

const MOST = 99
/**
 * 99 stays "99", and 100 becomes "99+".
 */
export const formatBadgeCount = (count: number): string =>
  count > MOST ? `${MOST}+` : String(count)
