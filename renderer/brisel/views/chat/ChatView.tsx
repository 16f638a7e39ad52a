/*
 * Lays out the conversation of one task in one of two forms. Most tasks get a header, the
 * transcript and a dock with waiting messages and the composer; a task whose harness is
 * 'claude-code' gets a terminal in place of transcript and dock. The dock picks this task's
 * messages out of a queue shared by all tasks.
 */
import { createPart } from '../../../lib/part'
import { useStore } from '../../../lib/store'
import { isTemporaryId } from '../../../lib/temporary-id'
import { useDockHeightVar } from '../../components/transcript/scroll/use-dock-height-var'
import { TaskTranscript } from '../../components/transcript/TaskTranscript'
import { CallIn } from '../../components/voice/parts'
import type { TaskRecord } from '../../lib/turn/types'
import { sendHere } from '../../state/actions/chat'
import { projectOfTask } from '../../state/store/projects'
import { isQueued, outgoing } from '../../state/store/queue'
import { ChatHeader } from './ChatHeader'
import { QueueBox } from './QueueBox'
import { TaskComposer } from './TaskComposer'
import { TurnAnnouncer } from './TurnAnnouncer'
import '../../components/transcript/dock.css'
import './chat.css'

/**
 * The panel comes through a dynamic import, so its code is loaded apart from the chat's.
 */
const CodingTerminal = createPart(
  async () => (await import('../../components/terminal/CodingTerminalPanel')).CodingTerminalPanel,
)

export interface ChatViewProps {
  readonly task: TaskRecord
}

/** The conversation of one task. Drawn with each frame of an answer. */
export function ChatView({ task }: ChatViewProps) {
  if (task.harness === 'claude-code') return <ToolView task={task} />
  return (
    <section className="chat-main" aria-label={task.title}>
      <ChatHeader task={task} />
      <CallIn place="task" />
      <TaskTranscript task={task} send={sendHere} />
      <TurnAnnouncer task={task} />
      <Dock task={task} />
    </section>
  )
}

/** Its terminal stands where the talk would. */
function ToolView({ task }: ChatViewProps) {
  const { id, projectPath, messages, model } = task
  // The terminal gets the opening message only if a user wrote it. With no messages, or a first
  // one from another role, it gets an empty string.
  const [first] = messages
  return (
    <section className="chat-main" aria-label={task.title}>
      <ChatHeader task={task} />
      <CallIn place="task" />
      <CodingTerminal
        taskId={id}
        projectPath={projectPath || projectOfTask(task)?.path || ''}
        message={(first?.role === 'user' && first.content) || ''}
        model={model ?? ''}
      />
    </section>
  )
}

/** The composer, and the messages that wait. */
function Dock({ task }: ChatViewProps) {
  // The store holds messages of all tasks, so they are narrowed to this one and to those still
  // queued.
  const queued = useStore(outgoing).filter((one) => one.taskId === task.id && isQueued(one))
  const dock = useDockHeightVar()
  // An answer under way is a message with the role '_streaming'. With it present, offered messages
  // leave the box; once it is gone, an offer that is still queued shows there again.
  const isStreaming = task.messages.some(({ role }) => role === '_streaming')
  // Joining the running turn also needs a task id that is no longer temporary, so a task just
  // begun shows its queue without that choice.
  return (
    <div className="chat-dock" ref={dock}>
      <div className="chat-dock-column">
        <QueueBox
          taskId={task.id}
          // What is on offer to the running turn shows in its log.
          messages={queued.filter(({ state }) => !(isStreaming && state === 'addonOffer'))}
          canJoin={isStreaming && !isTemporaryId(task.id)}
        />
        <TaskComposer taskId={task.id} />
      </div>
    </div>
  )
}
