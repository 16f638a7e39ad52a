import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useSelected, useStore } from '../../../lib/store'
import { Button, Spinner } from '../../../ui'
import { MarkdownContent } from '../markdown/MarkdownContent'
import { findChatAnswer, type QuickExchange } from '../../state/artifacts/quick-requests'
import { tasks } from '../../state/store/tasks'

const NONE: readonly never[] = []

/** Where the agent answers what was asked of it. */
export interface AnswerPlace {
  readonly taskId: string | null
  readonly onOpenTask: (taskId: string) => void
  /** Offered once it has answered. */
  readonly afterAnswer?: (exchange: QuickExchange) => ReactNode
}

interface ChatMirrorProps extends AnswerPlace {
  readonly exchange: QuickExchange
}

/** How it stands with the answer in the chat. It changes when there is something new to see there. */
export const useChatAnswerState = (
  exchange: QuickExchange | undefined,
  taskId: string | null,
): 'none' | 'live' | 'asks' | 'ended' =>
  useSelected(tasks, (all) => {
    if (exchange?.reply.state !== 'chat') return 'none'
    const messages = all.find(({ id }) => id === taskId)?.messages ?? NONE
    const answer = findChatAnswer(messages, exchange.reply)
    if (answer?.needsPerson) return 'asks'
    if (answer?.isLive) return 'live'
    return answer?.text || answer?.hasFailed ? 'ended' : 'none'
  })

/** What the agent says in the chat to a request that went there. */
export function ChatMirror({ exchange, taskId, onOpenTask, afterAnswer }: ChatMirrorProps) {
  const t = useTexts('artifacts')
  const messages = useStore(tasks).find(({ id }) => id === taskId)?.messages ?? NONE
  const answer = findChatAnswer(messages, exchange.reply)
  if (answer?.needsPerson) {
    return (
      <p>
        {t('quickEdit.needsAnswer')}
        <Button variant="subtle" size="xs" onClick={() => taskId && onOpenTask(taskId)}>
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
        {!isLive && !hasFailed && afterAnswer?.(exchange)}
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
