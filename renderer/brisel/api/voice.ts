import { type JsonRecord, recordsOf, textOf } from '../../../shared/json'
import { browserClientHints } from './browse'
import { hostedRecord, sending } from './core'

const STATUS_TIMEOUT_MS = 15_000
const TALK_TIMEOUT_MS = 40_000

export interface VoiceStatus {
  readonly available: boolean
  /** It could not be asked. */
  readonly failed?: boolean
}

export const fetchVoiceStatus = (): Promise<VoiceStatus> =>
  hostedRecord('/voice/status', { timeoutMs: STATUS_TIMEOUT_MS }).then(
    ({ available }) => ({ available: Boolean(available) }),
    () => ({ available: false, failed: true }),
  )

const talk = (path: string, body: object): Promise<JsonRecord> => {
  const { timezone } = browserClientHints()
  const request = sending('POST', { ...body, timezone })
  return hostedRecord(`/voice/${path}`, { ...request, timeoutMs: TALK_TIMEOUT_MS })
}

/** Offers an audio connection. The `transport` of the answer holds the other side's `sdp`. */
export const startVoiceSession = (
  sdp: string,
  voice?: string | null,
  mode?: string | null,
): Promise<JsonRecord> =>
  talk('session', {
    sdp,
    voice: voice || undefined,
    // A call is what the server takes for granted.
    mode: mode && mode !== 'call' ? mode : undefined,
  })

export interface VoiceAction {
  readonly id: string
  readonly name: string
  readonly arguments: unknown
}

/**
 * Asks what to do next in a call.
 * @param snapshot what the page shows
 * @param widgets what the page can show in answer
 */
export async function voiceOperate(
  messages: readonly JsonRecord[],
  snapshot: unknown,
  widgets?: readonly unknown[],
): Promise<{ readonly content: string; readonly tool_calls: readonly VoiceAction[] }> {
  const answer = await talk('operate', { messages, snapshot, widgets })
  return {
    content: textOf(answer['content']),
    tool_calls: recordsOf(answer['tool_calls']).map((call) => ({
      id: textOf(call['id']),
      name: textOf(call['name']),
      arguments: call['arguments'],
    })),
  }
}
