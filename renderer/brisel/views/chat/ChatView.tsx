import type { ChatViewProps } from './chat-props'

export type { ChatHandlers, ChatViewProps, SendOptions } from './chat-props'

/** The conversation of one task. */
export function ChatView({ task, composer }: ChatViewProps) {
  return (
    <section>
      {task.messages.map((message, index) => (
        <p key={message.id ?? index}>{message.content}</p>
      ))}
      {composer}
    </section>
  )
}
