import { useMemo, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import {
  ApprovalContext,
  ArtifactOpenerContext,
  ImageSourceContext,
} from '../../components/chat/contexts'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import type { ApprovalSettings } from '../../lib/turn/browser-approvals'
import { ArtifactPane } from './ArtifactPane'
import { ChatHeader } from './ChatHeader'
import type { ChatViewProps } from './chat-props'
import { QueueBox } from './QueueBox'
import { ChatScroller } from './scroll/ChatScroller'
import { useDockHeightVar } from './scroll/useDockHeightVar'
import { useScrollStick } from './scroll/useScrollStick'
import { Transcript } from './Transcript'
import { TranscriptContext, type TranscriptFacts } from './transcript-context'
import { TurnAnnouncer } from './TurnAnnouncer'
import { useStableHandlers } from './useStableHandlers'
import './chat.css'

export type { ChatHandlers, ChatViewProps, SendOptions } from './chat-props'

const NONE: readonly never[] = []
const ASK: ApprovalSettings = { askToApprove: true, approvalsOffAtMs: null }

/** What the rows and cards share. Each stays the same object while an answer streams. */
function useShared(props: ChatViewProps) {
  const { task, project, health, model = null, modelLabels, pane = false } = props
  const { agentLabel = 'Vekko', approvals = ASK } = props
  const handlers = useStableHandlers(props)
  const harness = task.harness ?? null
  const projectPath = task.projectPath || project?.path || ''
  const facts = useMemo<TranscriptFacts>(
    () => ({
      taskId: task.id,
      harness,
      projectPath,
      agentLabel,
      model,
      modelLabels,
      health,
      pane,
      handlers,
    }),
    [task.id, harness, projectPath, agentLabel, model, modelLabels, health, pane, handlers],
  )
  const projectName = project?.name ?? task.projectName ?? null
  const images = useMemo(
    () => ({ projectName, projectPath, onOpen: null }),
    [projectName, projectPath],
  )
  const approval = useMemo(
    () => ({ settings: approvals, saveAskToApprove: handlers.onSaveAskToApprove ?? null }),
    [approvals, handlers],
  )
  return { facts, images, approval }
}

/** The conversation of one task. */
export function ChatView(props: ChatViewProps) {
  const { task, project = null, composer, pane = false, queuedMessages = NONE } = props
  const t = useTexts('chat')
  const { facts, images, approval } = useShared(props)
  const { handlers, agentLabel } = facts
  const stick = useScrollStick()
  const dock = useDockHeightVar()
  const [opened, setOpened] = useState<{ taskId: string; artifact: ArtifactRecord } | null>(null)
  const opener = useMemo(
    () => ({
      open: (artifact: ArtifactRecord) => setOpened({ taskId: task.id, artifact }),
      share: null,
    }),
    [task.id],
  )
  const artifact = opened?.taskId === task.id ? opened.artifact : null
  const isStreaming = task.messages.some(({ role }) => role === '_streaming')
  const waiting = isStreaming
    ? queuedMessages.filter(({ addonOffer }) => !addonOffer)
    : queuedMessages

  return (
    <TranscriptContext value={facts}>
      <ImageSourceContext value={images}>
        <ApprovalContext value={approval}>
          <ArtifactOpenerContext value={pane ? null : opener}>
            <div className="chat-view" data-beside={artifact !== null}>
              <section className="chat-main" aria-label={task.title}>
                {!pane && <ChatHeader {...{ task, project, handlers }} isScrolled />}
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
                {!pane && (
                  <div className="chat-dock" ref={dock}>
                    <div className="chat-dock-column">
                      <QueueBox
                        messages={waiting}
                        agentLabel={agentLabel}
                        handlers={handlers}
                        canJoin={isStreaming && !task.id.startsWith('tmp-')}
                      />
                      {composer}
                    </div>
                  </div>
                )}
              </section>
              {artifact && <ArtifactPane artifact={artifact} onClose={() => setOpened(null)} />}
            </div>
          </ArtifactOpenerContext>
        </ApprovalContext>
      </ImageSourceContext>
    </TranscriptContext>
  )
}
