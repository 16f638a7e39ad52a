import { useState } from 'react'
import { useStore } from '../../lib/store'
import { Button, Textarea } from '../../ui'
import { TaskScreen } from './screens/TaskScreen'
import { sendFromComposer } from './send/start-task'
import { selection } from './store/selection'

/** The screen that the route names. */
export function Screen() {
  const { route } = useStore(selection)
  return route === 'task' ? <TaskScreen /> : <Home />
}

/** Until the home screen is there. */
function Home() {
  const [text, setText] = useState('')
  return (
    <div style={{ padding: 60 }}>
      <Textarea value={text} onChange={setText} aria-label="Message" />
      <Button variant="primary" onClick={() => sendFromComposer(text)}>
        Send
      </Button>
    </div>
  )
}
