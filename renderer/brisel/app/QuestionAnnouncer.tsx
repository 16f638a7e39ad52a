import { useState } from 'react'
import { useTexts } from '../../lib/i18n'
import { useSelected } from '../../lib/store'
import { SaidOnce } from '../../ui'
import { isAsking } from '../lib/turn/open-question'
import { taskInView } from '../state/store/shown-conversation'
import { tasks } from '../state/store/tasks'

/** Tells those who hear the page that the agent waits for them in a task that is not open. */
export function QuestionAnnouncer() {
  const t = useTexts('projects')
  const asking = useSelected(tasks, (all) =>
    all.filter(isAsking).map(({ id, title }) => ({ id, title })),
  )
  const [seen, setSeen] = useState({ asking, news: '' })
  if (seen.asking !== asking) {
    const known = [...seen.asking.map(({ id }) => id), taskInView()?.id]
    const titles = asking.filter(({ id }) => !known.includes(id)).map(({ title }) => title)
    setSeen({ asking, news: titles.join(', ') })
  }
  const { news } = seen
  const says = () => (news ? `${news}: ${t('messages.responseStream.questionForYou')}` : '')
  return (
    <output className="unseen">
      <SaidOnce key={news} says={says} />
    </output>
  )
}
