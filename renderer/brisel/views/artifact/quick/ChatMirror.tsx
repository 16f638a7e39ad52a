import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Button, Spinner } from '../../../../ui'
import { MarkdownContent } from '../../../components/markdown/MarkdownContent'
import { findChatAnswer, type QuickExchange } from '../../../state/artifacts/quick-requests'
import { tasks } from '../../../state/store/tasks'
import { useCloseToTask } from '../leave'
import { useSession } from '../session'
import { ResolveOffer } from './ResolveOffer'

const NONE: readonly never[] = []

/** What the agent says in the chat to a request that went there. */
export function ChatMirror({ exchange }: { readonly exchange: QuickExchange }) {
  const t = useTexts('artifacts')
  const taskId = useStore(useSession().chat.taskId)
  const openChat = useCloseToTask()
  const messages = useStore(tasks).find(({ id }) => id === taskId)?.messages ?? NONE
  const answer = findChatAnswer(messages, exchange.reply)
  if (answer?.needsPerson) {
    return (
      <p>
        {t('quickEdit.needsAnswer')}
        <Button variant="subtle" size="xs" onClick={() => openChat(taskId)}>
          {t('quickEdit.openInChat')}
        </Button>
      </p>
    )
  }
  if (answer?.text) {
    const { text, isLive, hasFailed } = answer
    return (
      <div className="grow">
        <MarkdownContent text={text} dense isAssistant enableForms={false} complete={!isLive} />
        {isLive && <Spinner />}
        {!isLive && !hasFailed && exchange.threadId && (
          <ResolveOffer exchangeId={exchange.id} threadId={exchange.threadId} />
        )}
      </div>
    )
  }
  if (answer?.hasFailed) return <p>{t('quickEdit.chatStopped')}</p>
  return (
    <p>
      {answer && <Spinner />} {t(answer ? 'quickEdit.workingInChat' : 'quickEdit.sentToChat')}
    </p>
  )
}
