/**
 * One connection to the voice service: the microphone goes up, a voice comes back, and events go both ways.
 * Whoever closes it is rid of it at once, also while it opens. Nothing stays behind: neither the microphone
 * nor a session at the service, which is told as soon as it can hear it.
 */
import { isRecord, type JsonRecord, parseRecord, textOf } from '../../../../shared/json'
import { onEvent } from '../../../lib/page/on-event'
import { pause } from '../../../lib/pause'
import { startVoiceSession } from '../../api/voice'

const GATHERING_MS = 5000
const OPENING_MS = 10_000
const CLOSING_MS = 3000
const LOOK_MS = 50

export interface LineOptions {
  /** Without it, the service takes its own. */
  readonly voice?: string
  readonly mode?: 'dictation'
  /** Only listens. */
  readonly isMute?: boolean
}

export interface LineEvents {
  readonly event: (event: JsonRecord) => void
  /** The other side has gone, or the microphone has, for this reason. */
  readonly lost: (error?: unknown) => void
  /** Nothing comes through for the moment, or does again. */
  readonly interrupted?: (isInterrupted: boolean) => void
  readonly microphone?: (stream: MediaStream) => void
  readonly voice?: (stream: MediaStream) => void
}

/** What the machine and the server give. */
export interface Outside {
  readonly microphone: () => Promise<MediaStream>
  readonly peer: () => RTCPeerConnection
  readonly session: typeof startVoiceSession
}
export const OUTSIDE: Outside = {
  microphone: () => navigator.mediaDevices.getUserMedia({ audio: true }),
  peer: () => new RTCPeerConnection(),
  session: startVoiceSession,
}

export interface Line {
  /** @throws what keeps it from opening, unless it was closed meanwhile */
  readonly open: () => Promise<void>
  /** Answers whether the event has left. */
  readonly send: (event: JsonRecord) => boolean
  readonly listen: (isOn: boolean) => void
  readonly close: () => void
}

const stopAll = (stream: MediaStream | null): void => {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

export function createLine(
  { voice, mode, isMute = false }: LineOptions,
  on: LineEvents,
  outside: Outside = OUTSIDE,
): Line {
  let microphone: MediaStream | null = null
  let sender: RTCRtpSender | null = null
  let peer: RTCPeerConnection | null = null
  let channel: RTCDataChannel | null = null
  let isListening = true
  let isClosed = false
  let isBroken = false
  /** The microphone has gone, and another one is asked for. */
  let isDeaf = false
  /** The service may have a session, or is about to. */
  let isKnown = false
  let hasSaidGoodbye = false
  let endWatch = () => {}

  const send = (event: JsonRecord): boolean => {
    if (channel?.readyState !== 'open') return false
    try {
      channel.send(JSON.stringify(event))
    } catch {
      return false
    }
    hasSaidGoodbye ||= event['type'] === 'session.close'
    return true
  }
  const letGo = (): void => {
    channel?.close()
    peer?.close()
  }
  const lose = (): void => {
    isKnown = false
    if (!isClosed) on.lost()
  }

  function connect(): RTCPeerConnection {
    const made = outside.peer()
    peer = made
    if (microphone) {
      for (const track of microphone.getAudioTracks()) sender = made.addTrack(track, microphone)
    } else made.addTransceiver('audio', { direction: 'recvonly' })
    made.ontrack = ({ track, streams }) => {
      if (!isClosed) on.voice?.(streams[0] ?? new MediaStream([track]))
    }
    // A service that was killed never closes the channel.
    made.onconnectionstatechange = () => {
      isBroken = made.connectionState === 'disconnected'
      allowTracks()
      if (made.connectionState === 'failed') lose()
      else tellInterrupted()
    }
    channel = made.createDataChannel('oai-events')
    channel.onclose = lose
    channel.onmessage = ({ data }) => {
      const event = parseRecord(String(data))
      if (event?.['type'] === 'session.closed') isKnown = false
      if (event && !isClosed) on.event(event)
    }
    return made
  }

  async function takeMicrophone(): Promise<void> {
    const given = await outside.microphone()
    if (isClosed) return stopAll(given)
    microphone = given
    allowTracks()
    for (const track of given.getAudioTracks()) track.onended = () => void replaceMicrophone()
    on.microphone?.(given)
  }

  /** It was unplugged, or its permission withdrawn. There may be another one. */
  async function replaceMicrophone(): Promise<void> {
    if (isClosed) return
    isDeaf = true
    tellInterrupted()
    try {
      await takeMicrophone()
      await sender?.replaceTrack(microphone?.getAudioTracks()[0] ?? null)
      isDeaf = false
      tellInterrupted()
    } catch (error) {
      if (!isClosed) on.lost(error)
    }
  }
  const tellInterrupted = (): void => {
    if (!isClosed) on.interrupted?.(isBroken || isDeaf)
  }

  async function open(): Promise<void> {
    if (!isMute) {
      await takeMicrophone()
      if (isClosed) return
    }
    const made = connect()
    await made.setLocalDescription(await made.createOffer())
    await gathered(made)
    if (isClosed) return
    isKnown = true
    const answer = await outside.session(made.localDescription?.sdp ?? '', voice, mode)
    const { transport } = answer
    const sdp = textOf(isRecord(transport) && transport['sdp'])
    await made.setRemoteDescription({ type: 'answer', sdp })
  }

  /** The service hears of it once it can. Nobody waits for that. */
  async function leave(opening: Promise<void>): Promise<void> {
    await opening.catch(() => {
      isKnown = false
    })
    const end = Date.now() + OPENING_MS
    while (isKnown && channel?.readyState === 'connecting' && Date.now() < end) await pause(LOOK_MS)
    if (!hasSaidGoodbye) sayGoodbye()
    const given = Date.now() + CLOSING_MS
    while (isKnown && channel?.readyState === 'open' && Date.now() < given) await pause(LOOK_MS)
    letGo()
  }
  const sayGoodbye = (): boolean => send({ type: 'session.close' })

  const allowTracks = (): void => {
    // While nobody hears it, it is off: what is said meanwhile must not arrive later.
    for (const track of microphone?.getAudioTracks() ?? []) track.enabled = isListening && !isBroken
  }
  const listen = (isOn: boolean): void => {
    isListening = isOn
    allowTracks()
  }

  function close(): void {
    if (isClosed) return
    isClosed = true
    endWatch()
    listen(false)
    stopAll(microphone)
    if (!hasSaidGoodbye) sayGoodbye()
    if (isKnown) void leave(opening)
    else letGo()
  }

  let opening = Promise.resolve()
  return {
    send,
    listen,
    async open() {
      endWatch = onEvent(window, 'pagehide', close)
      opening = open()
      try {
        await opening
      } catch (error) {
        if (!isClosed) throw error
      }
    },
    close,
  }
}

/** What the page can be reached by. Some networks never say that this is all. */
const gathered = (peer: RTCPeerConnection): Promise<void> =>
  new Promise((resolve) => {
    const timer = setTimeout(resolve, GATHERING_MS)
    const look = () => {
      if (peer.iceGatheringState !== 'complete') return
      clearTimeout(timer)
      resolve()
    }
    peer.onicegatheringstatechange = look
    look()
  })
