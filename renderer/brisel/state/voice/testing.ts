/** A voice service without sound, for tests: it keeps account of what nobody has closed. */
import type { Outside } from './line'
import type { Sound } from './sound'

/** Null lets an order of events decide: it answers how long a step takes, or that it fails. */
export interface Ways {
  readonly delayMs: () => number
  readonly fails: () => boolean
}
const AT_ONCE: Ways = { delayMs: () => 0, fails: () => false }

/**
 * Zero needs no timer: such a step ends on a microtask, even while a test lets no time pass on its
 * fake clock.
 */
const after = (ms: number): Promise<void> =>
  ms === 0 ? Promise.resolve() : new Promise((resolve) => setTimeout(resolve, ms))

class FakeTrack {
  enabled = true
  readyState = 'live'
  onended = () => {}
  /**
   * Does not call onended, just as a browser sends no ended event to a page that stops its own
   * track. Only end() reports a loss.
   */
  stop = () => {
    this.readyState = 'ended'
  }
  /** Somebody pulls the plug. */
  end() {
    // A track that was stopped or has ended reports nothing more, so onended comes once at most.
    if (this.readyState === 'ended') return
    this.stop()
    this.onended()
  }
}

class FakeChannel {
  readyState = 'connecting'
  onclose: () => void = () => {}
  onmessage: (message: { readonly data: string }) => void = () => {}
  constructor(private readonly hear: (event: Record<string, unknown>) => void) {}
  /**
   * Throws unless the channel is open, as a real one does while it connects; what is said too
   * early is not quietly kept.
   */
  send = (data: string) => {
    if (this.readyState !== 'open') throw new Error('The channel is not open')
    this.hear(JSON.parse(data))
  }
  close = () => {
    if (this.readyState === 'closed') return
    this.readyState = 'closed'
    // The handler runs after the caller's current step, not inside close(), so the caller can
    // finish its own changes first.
    queueMicrotask(() => this.onclose())
  }
}

export interface FakeSession {
  readonly said: Record<string, unknown>[]
  isOpen: boolean
  /** The service tells the page something. */
  readonly tell: (type: string, fields?: object) => void
  /** The connection breaks, for good or for a moment. */
  readonly breakOff: (state?: RTCPeerConnectionState) => void
}

/**
 * The three lists only grow, and the counts at the end are read from them. A session and its peer
 * meet through a number: session() gives the index of the session as its sdp, and
 * setRemoteDescription looks it up.
 */
export function createFakeService(ways: Ways = AT_ONCE) {
  const tracks: FakeTrack[] = []
  const peers: { isClosed: boolean }[] = []
  const sessions: FakeSession[] = []

  function peer() {
    const account = { isClosed: false }
    peers.push(account)
    let session: FakeSession | null = null
    // Each event is kept in said, the closing one too. On session.close the session counts as
    // closed at once, and the confirmation follows on a microtask if the channel is still open.
    const channel = new FakeChannel((event) => {
      session?.said.push(event)
      if (event['type'] !== 'session.close' || !session) return
      session.isOpen = false
      session.tell('session.closed', { reason: 'client_requested' })
    })
    // Checked again after each wait, because the page may close the peer while a step is under
    // way; that step then rejects, as it would in a browser.
    const refuseClosed = () => {
      if (account.isClosed) throw new DOMException('The peer is closed', 'InvalidStateError')
    }
    const made = {
      connectionState: 'new',
      iceGatheringState: 'complete',
      localDescription: { sdp: '' },
      onconnectionstatechange: () => {},
      addTrack() {
        refuseClosed()
        return {
          async replaceTrack() {
            await after(ways.delayMs())
            refuseClosed()
          },
        }
      },
      addTransceiver: refuseClosed,
      createDataChannel: () => channel,
      async createOffer() {
        await after(ways.delayMs())
        refuseClosed()
        return {}
      },
      async setLocalDescription() {
        await after(ways.delayMs())
        refuseClosed()
        made.localDescription = { sdp: String(peers.indexOf(account)) }
      },
      async setRemoteDescription({ sdp }: { readonly sdp: string }) {
        refuseClosed()
        // An sdp of "1" picks the second session. A number that nobody was given picks none, which
        // fails below only after the delay.
        const answered = sessions[Number(sdp)]
        await after(ways.delayMs())
        refuseClosed()
        if (!answered) throw new Error('Nobody answered')
        // Fills in the same object that is already in sessions, so last() reaches this peer from
        // here on. Until then its tell and breakOff do nothing.
        session = Object.assign(answered, {
          tell: (type: string, fields = {}) =>
            queueMicrotask(() => {
              // Looked at on delivery, not when tell is called, so a message still under way when
              // the channel closes is lost.
              if (channel.readyState !== 'open') return
              channel.onmessage({ data: JSON.stringify({ type, ...fields }) })
            }),
          breakOff(broken: RTCPeerConnectionState = 'failed') {
            // Only "failed" ends the session; after "disconnected" the line may come back. A
            // session that has been closed stays closed.
            answered.isOpen &&= broken !== 'failed'
            made.connectionState = broken
            made.onconnectionstatechange()
          },
        })
        // Not awaited: the description is accepted first and the channel opens later, so the page
        // has to wait for the channel itself. A peer closed in between does not open any more.
        void after(ways.delayMs()).then(() => {
          if (account.isClosed) return
          channel.readyState = 'open'
          answered.tell('session.started')
        })
      },
      close() {
        // The session stays open in the account: closing the peer alone does not end it, so a page
        // that skips session.close shows up in left().
        account.isClosed = true
        channel.close()
      },
    }
    return made as unknown as RTCPeerConnection
  }

  // Takes off the readonly marks of Outside, so that a test can put another microphone in place
  // while a call is running.
  const outside: { -readonly [Key in keyof Outside]: Outside[Key] } & {
    readonly sound: () => Sound
  } = {
    async microphone() {
      await after(ways.delayMs())
      if (ways.fails()) throw new DOMException('No', 'NotAllowedError')
      const track = new FakeTrack()
      tracks.push(track)
      const all = () => [track]
      return { getTracks: all, getAudioTracks: all } as unknown as MediaStream
    },
    peer,
    async session() {
      await after(ways.delayMs())
      if (ways.fails()) throw new Error('No voice today.')
      const session = { said: [], isOpen: true, tell: () => {}, breakOff: () => {} }
      // The session already counts as open here, before its answer is out. A page that gives up
      // during this wait leaves one that left() reports until it is closed.
      sessions.push(session)
      const number = sessions.length - 1
      await after(ways.delayMs())
      return { transport: { sdp: String(number) } }
    },
    sound: () => ({ play: () => {}, measure: () => null, close: () => {} }),
  }
  return {
    outside,
    sessions,
    last: () => sessions.at(-1),
    // Only the newest microphone is unplugged; without any, nothing happens.
    unplug: () => tracks.at(-1)?.end(),
    /** Microphones that somebody may hear. */
    listening: () => tracks.filter((one) => one.enabled && one.readyState === 'live').length,
    /** What nobody has let go of. */
    left: () => ({
      microphones: tracks.filter((one) => one.readyState === 'live').length,
      peers: peers.filter((one) => !one.isClosed).length,
      sessions: sessions.filter((one) => one.isOpen).length,
    }),
  }
}
