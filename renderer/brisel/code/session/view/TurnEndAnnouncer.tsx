import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import type { CodingSession } from '../../../api/coding/records/session'
import { spokenAnswer } from '../../../components/markdown/spoken-answer'
import { isCodeTaskActive } from '../../../lib/code-tasks/status'
import { SaidOnce } from '../../../../ui'
import { noticeText } from '../timeline/readers'
import type { TimelineEntry } from '../timeline/turns'
import { outcomeOf } from './TaskOutcome'

interface TurnEndAnnouncerProps {
  readonly session: CodingSession
  readonly entries: readonly TimelineEntry[]
  readonly isLoading: boolean
}

/**
 * Tells those who hear the page that a turn has ended, and what the agent answers. What it does, asks or
 * can't go on with speaks up itself.
 */
export function TurnEndAnnouncer({ session, entries, isLoading }: TurnEndAnnouncerProps) {
  const t = useTexts('code')
  const isActive = isCodeTaskActive(session.status)
  const answer = entries.findLast((entry) => entry.kind === 'answer')
  const answerId = answer?.id ?? 0
  /** What the server adds to an answer, as that the tests did not pass. */
  const notesAfter = (last: TimelineEntry) =>
    entries
      .slice(entries.indexOf(last) + 1)
      .flatMap((entry) => (entry.kind === 'event' ? [entry.event] : []))
      .flatMap((event) => (event.type === 'session' ? [noticeText(event)] : []))
  const [seen, setSeen] = useState({ isLoading, isActive, answerId, highest: answerId, news: '' })
  if (seen.isLoading !== isLoading || seen.isActive !== isActive || seen.answerId !== answerId) {
    // A follow-up message folds earlier answers away for a moment. Back again, they are no news.
    const hasAnswered = answerId > seen.highest
    const hasEnded = seen.isActive && !isActive
    // What was there before the person came is no news.
    const news = seen.isLoading ? '' : hasAnswered ? 'answer' : hasEnded ? 'end' : ''
    setSeen({ isLoading, isActive, answerId, highest: Math.max(answerId, seen.highest), news })
  }
  const says = (): string => {
    const outcome = isActive ? undefined : outcomeOf(session)?.label
    if (seen.news !== 'answer' || !answer) return seen.news ? (outcome ?? '') : ''
    const worked = entries.find(({ kind, id }) => kind === 'worked' && id === answer.id)
    const duration = worked?.kind === 'worked' && worked.duration
    const ended = duration ? t('timeline.workedFor', { duration }) : t('timeline.worked')
    const words = [`${outcome ?? ended}.`, spokenAnswer(answer.event.text), ...notesAfter(answer)]
    return words.join(' ')
  }
  return (
    <output className="unseen">
      <SaidOnce key={`${seen.news} ${answerId} ${isActive}`} says={says} />
    </output>
  )
}
