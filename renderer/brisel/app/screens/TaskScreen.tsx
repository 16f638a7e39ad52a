/*
 * Turns the state of the shown conversation into a loading sign, a retry page or the chat itself.
 * The chat part gathers what the stores know about one task and hands it to `ChatView` as props,
 * together with the shared handlers and a composer bound to the task's id. It keeps no state of
 * its own, so a change in a store it reads renders it again.
 */
import { useStore } from '../../../lib/store'
import { useBrowserStepsPolicy } from '../../lib/settings/browser-steps'
import type { TaskRecord } from '../../lib/turn/types'
import { ChatView } from '../../views/chat/ChatView'
import { chatHandlers, houseModelHandlers } from '../../state/actions/chat'
import { settings } from '../../state/data/settings'
import { openMoveTask } from '../../components/shell/open-dialogs'
import { projectOfTask, projects } from '../../state/store/projects'
import { messageQueue } from '../../state/store/queue'
import { agentLabel, health } from '../../state/store/server'
import { useShownConversation } from '../../state/store/shown-conversation'
import { deletingMessages, inFlightIds, loadingEarlierIds } from '../../state/store/work'
import { TaskComposer } from './TaskComposer'
import { ConversationLoading, RouterUnavailable } from './conversation-states'

/** The open task, as far as it can be shown. */
export function TaskScreen() {
  const shown = useShownConversation()
  switch (shown.state) {
    case 'loading':
      return <ConversationLoading />
    case 'error':
      return <RouterUnavailable />
    // The key outlives a change of id: a task `b` with `renamedFrom` `a` keeps the key `a`, so
    // React keeps the mounted chat, while the composer is given `b`.
    case 'ready':
      // Another task starts with nothing of the one before.
      return <Chat key={shown.task.renamedFrom ?? shown.task.id} task={shown.task} />
  }
}

function Chat({ task }: { readonly task: TaskRecord }) {
  const known = useStore(settings)
  const policy = useBrowserStepsPolicy()
  // The project is found anew when the list of projects changes.
  useStore(projects)
  // Several props call `useStore` in place. These are hooks, so nothing may return before this
  // point or make one of them conditional. The maps are read by task id and give undefined when
  // they hold nothing for it.
  return (
    <ChatView
      {...chatHandlers}
      {...houseModelHandlers(known)}
      task={task}
      composer={<TaskComposer taskId={task.id} />}
      project={projectOfTask(task)}
      health={useStore(health)}
      agentLabel={useStore(agentLabel)}
      model={task.model}
      modelLabels={known.modelLabels}
      showFigureSources={known.showFigureSources !== false}
      approvals={policy}
      inFlightSet={useStore(inFlightIds)}
      deletingTurnMessageId={useStore(deletingMessages).get(task.id)}
      loadingEarlierMessages={useStore(loadingEarlierIds).has(task.id)}
      queuedMessages={useStore(messageQueue).get(task.id)}
      onMoveTaskToProject={(moved) => void openMoveTask(moved)}
    />
  )
}
