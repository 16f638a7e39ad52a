import { followEventStream, type StreamHandlers } from '../event-stream'
import { route } from '../core'
import {
  isCodingEvent,
  isTerminalFrame,
  isTerminalSnapshot,
  type CodingEvent,
  type TerminalOutputFrame,
  type TerminalSnapshot,
} from './records/events'

type Connection = Pick<StreamHandlers, 'onOpen'> & Required<Pick<StreamHandlers, 'onLost'>>

interface EventStream extends Connection {
  /** The number of the last event that the caller has, asked for anew with each connection. */
  readonly after: () => number
  /** Events may come a second time. */
  readonly onEvent: (event: CodingEvent) => void
}

/** Follows what happens in a task, until the returned function is called. */
export function subscribeCodingEvents(sessionId: string, stream: EventStream): () => void {
  const path = () => `/coding${route`/sessions/${sessionId}/stream`}?after=${stream.after()}`
  return followEventStream(path, {
    ...stream,
    names: ['coding-event'],
    onEvent: (event) => {
      if (isCodingEvent(event)) stream.onEvent(event)
    },
  })
}

interface TerminalStream extends Connection {
  readonly after: () => number
  /** The next piece comes when this one is taken. */
  readonly onFrame: (frame: TerminalOutputFrame) => Promise<void> | undefined
  /** The terminal has ended or changed its state, and the stream with it. */
  readonly onState: (state: TerminalSnapshot) => void
}

/** Follows what a terminal writes, until its state changes or the returned function is called. */
export function subscribeTerminalStream(
  sessionId: string,
  terminalId: string,
  stream: TerminalStream,
): () => void {
  const terminal = route`/sessions/${sessionId}/terminals/${terminalId}`
  const path = () => `/coding${terminal}/stream?after=${stream.after()}`
  const end = followEventStream(path, {
    ...stream,
    names: ['terminal-output', 'terminal-state'],
    onEvent: (event) => {
      if (isTerminalFrame(event)) return stream.onFrame(event)
      if (isTerminalSnapshot(event)) {
        end()
        stream.onState(event)
      }
      return undefined
    },
  })
  return end
}
