import { formatLabel, useTexts } from '../../lib/i18n'
import { useSelected } from '../../lib/store'
import { SaidNews } from '../components/common/SaidNews'
import { isAsking } from '../lib/turn/open-question'
import { taskInView } from '../state/store/shown-conversation'
import { tasks } from '../state/store/tasks'

/** Tells those who hear the page that the agent waits for them in a task that is not open. */
export function QuestionAnnouncer() {
  const question = useTexts('projects')('messages.responseStream.questionForYou')
  const asking = useSelected(tasks, (all) =>
    all.filter(isAsking).map(({ id, title }) => ({ id, title })),
  )
  return (
    <SaidNews
      news={asking.map(({ id, title }) => ({
        key: id,
        words: `${formatLabel(title, question)}.`,
        isInView: id === taskInView()?.id,
      }))}
    />
  )
}
