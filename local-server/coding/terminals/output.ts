import type {
  TerminalOutputFrame as Frame,
  TerminalSnapshot,
} from '../../../shared/answers/coding/events'
import type { EventChannel, LiveChannel } from '../../../node/http/replies'

/** About what the page's terminal holds: 100,000 lines. */
const MOST_KEPT = 12 * 1024 * 1024

/** The last output of a terminal, and who follows it. */
export function openOutput() {
  const listeners = new Set<LiveChannel>()
  let frames: Frame[] = []
  let kept = 0
  let next = 0

  /** Half of it at once: to take frames off one by one would move all the others each time. */
  function forget() {
    let at = 0
    for (; kept > MOST_KEPT / 2; at += 1) kept -= frames[at]?.data_base64.length ?? kept
    frames = frames.slice(at)
  }

  return {
    /** The number of the last frame. */
    last: () => next,
    first: () => frames[0]?.seq ?? next,
    after: (seq: number): readonly Frame[] => frames.filter((frame) => frame.seq > seq),
    /** @param done when all who follow have kept up */
    async add(text: string, done: () => void) {
      next += 1
      const frame: Frame = {
        seq: next,
        data_base64: Buffer.from(text).toString('base64'),
        stream: 'stdout',
        cap_reached: false,
        timestamp: new Date().toISOString(),
      }
      frames.push(frame)
      kept += frame.data_base64.length
      if (kept > MOST_KEPT) forget()
      for (const channel of listeners) channel.send(frame, 'terminal-output')
      await Promise.all([...listeners].map((channel) => channel.caughtUp()))
      done()
    },
    clear() {
      frames = []
      kept = 0
    },
    follow(seq: number, channel: LiveChannel) {
      for (const frame of frames) if (frame.seq > seq) channel.send(frame, 'terminal-output')
      listeners.add(channel)
      return () => void listeners.delete(channel)
    },
    /** Tells how it ended. Whoever wants to hear more asks again. */
    end(state: TerminalSnapshot) {
      for (const channel of listeners) tellEnd(channel, state)
      listeners.clear()
    },
  }
}

export function tellEnd(channel: EventChannel, state: TerminalSnapshot) {
  channel.send(state, 'terminal-state')
  channel.end()
}
