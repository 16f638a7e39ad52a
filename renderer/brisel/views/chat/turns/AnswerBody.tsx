import { memo } from 'react'
import { MarkdownContent } from '../../../components/markdown/MarkdownContent'

export interface AnswerBodyProps {
  readonly text: string
  readonly id: string
  /** False while more of it may come. */
  readonly complete?: boolean
  readonly conversationId: string
}

/** What the agent answered. */
export const AnswerBody = memo(function AnswerBody(props: AnswerBodyProps) {
  const { text, id, complete = true, conversationId } = props
  if (text === '') return null
  return <MarkdownContent isAssistant {...{ text, id, complete, conversationId }} />
})
