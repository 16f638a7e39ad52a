import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { isTemporaryId } from '../../../lib/temporary-id'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { beside, openBeside } from '../../state/beside'
import { ChatContexts } from './ChatContexts'
import { ChatHeader } from './ChatHeader'
import type { ChatHandlers, ChatViewProps } from '../../state/chat-props'
import { FileDialog, type ShownFile } from './FileDialog'
import { QueueBox } from './QueueBox'
import { ChatScroller } from './scroll/ChatScroller'
import { useDockHeightVar } from './scroll/useDockHeightVar'
import { useScrollStick } from './scroll/useScrollStick'
import { Transcript } from './Transcript'
import { TurnAnnouncer } from './TurnAnnouncer'
import { useStableHandlers } from './useStableHandlers'
import './chat.css'

const NONE: readonly never[] = []

const openArtifact = (artifact: ArtifactRecord): void => openBeside({ kind: 'artifact', artifact })

/** The conversation of one task. */
export function ChatView(props: ChatViewProps) {
  const { task, project = null, pane = false, agentLabel = 'Vekko' } = props
  const t = useTexts('chat')
  const handlers = useStableHandlers(props)
  const stick = useScrollStick()
  const open = useStore(beside)
  // What is open over the conversation goes with the task.
  const [file, setFile] = useState<ShownFile | null>(null)
  const [taskOfThese, setTaskOfThese] = useState(task.id)
  if (taskOfThese !== task.id) {
    setTaskOfThese(task.id)
    if (taskOfThese !== task.renamedFrom) setFile(null)
  }
  return (
    <ChatContexts
      chat={props}
      handlers={handlers}
      openArtifact={openArtifact}
      shownArtifact={open?.kind === 'artifact' ? open.artifact : null}
      viewFile={setFile}
    >
      <div className="chat-view">
        <section className="chat-main" aria-label={task.title}>
          {!pane && <ChatHeader {...{ task, project, handlers }} />}
          <ChatScroller
            stick={stick}
            className="transcript"
            scrollProps={{ 'data-scroll': 'true', 'aria-label': t('minimap.ariaLabel') }}
            minimap={!pane}
          >
            <Transcript
              task={task}
              stick={stick}
              isInFlight={props.inFlightSet?.has(task.id) ?? false}
              deletingId={props.deletingTurnMessageId ?? null}
              isLoadingEarlier={props.loadingEarlierMessages ?? false}
            />
          </ChatScroller>
          <TurnAnnouncer task={task} agentLabel={agentLabel} />
          {!pane && <Dock {...{ chat: props, handlers, agentLabel }} />}
        </section>
      </div>
      {file && <FileDialog file={file} onClose={() => setFile(null)} />}
    </ChatContexts>
  )
}

interface DockProps {
  readonly chat: ChatViewProps
  readonly handlers: ChatHandlers
  readonly agentLabel: string
}

/** The composer, and the messages that wait. */
function Dock({ chat, handlers, agentLabel }: DockProps) {
  const { task, composer, queuedMessages = NONE } = chat
  const dock = useDockHeightVar()
  const isStreaming = task.messages.some(({ role }) => role === '_streaming')
  return (
    <div className="chat-dock" ref={dock}>
      <div className="chat-dock-column">
        <QueueBox
          // What is on offer to the running turn shows in its log.
          messages={queuedMessages.filter(({ addonOffer }) => !(isStreaming && addonOffer))}
          agentLabel={agentLabel}
          handlers={handlers}
          canJoin={isStreaming && !isTemporaryId(task.id)}
        />
        {composer}
      </div>
    </div>
  )
}
