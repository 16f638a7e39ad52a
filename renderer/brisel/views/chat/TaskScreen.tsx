import { RouterUnavailable, ScreenLoading } from '../../components/shell/screen-states'
import { useShownConversation } from '../../state/store/shown-conversation'
import { ChatView } from './ChatView'

/** The open task, as far as it can be shown. */
export function TaskScreen() {
  const shown = useShownConversation()
  switch (shown.state) {
    case 'loading':
      return <ScreenLoading />
    case 'error':
      return <RouterUnavailable />
    case 'ready':
      // Another task starts with nothing of the one before.
      return <ChatView key={shown.task.renamedFrom ?? shown.task.id} task={shown.task} />
  }
}
