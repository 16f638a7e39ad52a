import { useState } from 'react'
import { useStore } from '../../lib/store'
import { Button, Textarea } from '../../ui'
import { sendFromComposer } from './send/start-task'
import { selection } from './store/selection'
import { useTask } from './store/tasks'

/** The screen that the route names. */
export function Screen() {
  const { route, activeTaskId } = useStore(selection)
  const task = useTask(activeTaskId)
  const [text, setText] = useState('')
  if (route === 'task') {
    return (
      <div style={{ overflow: 'auto', padding: 60 }}>
        {task?.messages.map((message, index) => (
          <pre key={index} style={{ whiteSpace: 'pre-wrap' }}>
            {message.role}: {JSON.stringify(message.content)}
          </pre>
        ))}
      </div>
    )
  }
  return (
    <div style={{ padding: 60 }}>
      <Textarea value={text} onChange={setText} aria-label="Message" />
      <Button variant="primary" onClick={() => sendFromComposer(text)}>
        Send
      </Button>
    </div>
  )
}
