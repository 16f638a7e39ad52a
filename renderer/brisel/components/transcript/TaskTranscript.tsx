import type { TaskRecord } from '../../lib/turn/types'
import type { ChatSend } from '../../state/actions/chat'
import { readOnlyFile } from '../context-file/context-file'
import { openContextFile } from '../context-file/open'
import { ChatScroller } from './scroll/ChatScroller'
import { useScrollStick } from './scroll/use-scroll-stick'
import { Transcript } from './Transcript'
import type { ShownFile } from '../chat/transcript-context'
import { TranscriptContexts } from './TranscriptContexts'
import './transcript.css'

export interface TaskTranscriptProps {
  readonly task: TaskRecord
  /** Takes answers to late questions, and messages that are sent again. */
  readonly send?: ChatSend | null
  /** One side of a comparison: it can be read, and nothing in it changed. */
  readonly pane?: boolean
}

const viewFile = ({ title, url, note }: ShownFile): void =>
  void openContextFile(readOnlyFile(title, url, note))

/** A conversation in a box of its own, which follows what comes. */
export function TaskTranscript({ task, send = null, pane = false }: TaskTranscriptProps) {
  const stick = useScrollStick()
  return (
    <TranscriptContexts {...{ task, pane, send }} viewFile={viewFile}>
      <ChatScroller
        stick={stick}
        className="transcript"
        scrollProps={{ 'data-scroll': 'true' }}
        minimap={!pane}
      >
        <Transcript task={task} stick={stick} />
      </ChatScroller>
    </TranscriptContexts>
  )
}
