/*
 * Counts down to the moment a message may be sent again, and keeps the retry button disabled until
 * then. The server's time is turned into a capped deadline when the card first renders. After that
 * a timer only moves the current time, and the seconds left follow from the two.
 */
import { useEffect, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import type { DisplayMessage } from '../../../lib/turn/types'
import { ChatNoticeCard } from './ChatNoticeCard'

/** Whatever a server says, nobody waits longer. */
const LONGEST_WAIT_MS = 600_000

/** Times without a zone mean another hour to everybody. */
const ZONED = /(?:Z|[+-]\d{2}:?\d{2})$/

/**
 * Input that is no string, has no zone or can't be parsed gives now, which means no wait. With now
 * at 12:00:00Z, 12:00:20Z leaves 20 seconds, while 14:00:00Z is cut to 12:10:00Z. A time in the
 * past comes back unchanged, and useSecondsLeft raises the negative rest to 0.
 */
export function retryDeadline(retryAt: unknown, now: number): number {
  const time = typeof retryAt === 'string' && ZONED.test(retryAt) ? Date.parse(retryAt) : NaN
  return Number.isNaN(time) ? now : Math.min(time, now + LONGEST_WAIT_MS)
}

function useSecondsLeft(retryAt: unknown): number {
  // Worked out once, so that the ten-minute limit counts from the first render and doesn't slide
  // forward with each tick.
  const [deadline] = useState(() => retryDeadline(retryAt, Date.now()))
  const [now, setNow] = useState(Date.now)
  const seconds = Math.max(0, Math.ceil((deadline - now) / 1000))
  const isWaiting = seconds > 0
  // Depends on isWaiting and not on the seconds, so one interval serves the whole countdown and is
  // cleared when it reaches 0.
  useEffect(() => {
    if (!isWaiting) return
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [isWaiting])
  return seconds
}

export interface RateLimitCardProps {
  readonly message: DisplayMessage
  readonly isNews?: boolean
  readonly onRetry?: () => void
}

/** Something takes no more for a while: counts down until the message can be sent again. */
export function RateLimitCard({ message, isNews, onRetry }: RateLimitCardProps) {
  const t = useTexts('chat')
  const seconds = useSecondsLeft(message.retryAt)
  const titles: Readonly<Record<string, string>> = {
    server_busy: t('chatView.errors.serverBusyTitle'),
    brisel_unavailable: t('chatView.errors.briselUnavailableTitle'),
  }
  // Undefined for any code not listed above, rate_limited among them; the card then takes the kind
  // and title of a rate limit.
  const server = titles[message.code ?? '']
  const button = {
    label: seconds > 0 ? t('chatView.cards.tryAgainIn', { seconds }) : t('chatView.cards.tryAgain'),
    disabled: seconds > 0,
    onClick: onRetry,
  }
  return (
    <ChatNoticeCard
      kind={t(server ? 'chatView.kinds.server' : 'chatView.kinds.rateLimit')}
      title={server ?? t('chatView.cards.rateLimitedTitle')}
      body={message.content}
      isNews={isNews}
      isCounting={seconds > 0}
      buttons={onRetry ? [button] : []}
    />
  )
}
