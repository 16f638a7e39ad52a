import { request, type IncomingMessage } from 'node:http'
import { buffer } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import { asRecord, asText, type JsonRecord, parseJson } from '../../../shared/json'
import {
  type BridgeErrorCode,
  DIALOG_OPEN,
  VEKKO_REQUEST_TIMEOUT_MS,
} from '../../../shared/browser/contract'
import type { BridgeAddress, BrowserBridge } from '../../store/browser-bridge'

/** The app's window may load anew, or the account change: a moment later the browser is there again. */
const BACK_WITHIN_MS = 15_000
const LOOK_AGAIN_MS = 250

/** The browser said no, in words for the agent. */
export class BrowserRefusal extends Error {
  constructor(
    readonly code: BridgeErrorCode,
    message: string,
  ) {
    super(message)
  }

  /** What a page says in a dialog that waits for the person, or null. */
  get dialog(): string | null {
    return this.message.startsWith(DIALOG_OPEN) ? this.message.slice(DIALOG_OPEN.length) : null
  }

  /** Nothing goes on until the person has done something. */
  get isForPerson(): boolean {
    return this.code === 'human_in_control' || this.dialog !== null
  }
}

const away = () =>
  new BrowserRefusal(
    'browser_unavailable',
    'The app’s window is closed, and its browser with it. Go on without the browser.',
  )

/** Asks the app's browser. */
export type AskBridge = (route: `${string} /${string}`, body?: JsonRecord) => Promise<BridgeReply>

interface BridgeReply {
  readonly json: JsonRecord
  /** The body as it came, for pictures. */
  readonly bytes: Buffer
}

export function bridgeClient(bridge: BrowserBridge, signal: AbortSignal): AskBridge {
  return async (route, body) => {
    const address = await addressOf(bridge, signal)
    const answer = await send(address, route, body, signal).catch((error: unknown) => {
      signal.throwIfAborted()
      console.error('The browser cannot be reached:', error)
      throw away()
    })
    const bytes = await buffer(answer)
    const isPicture = answer.headers['content-type'] === 'image/jpeg'
    const json = isPicture ? {} : asRecord(parseJson(bytes.toString('utf8')))
    if (answer.statusCode && answer.statusCode < 300) return { json, bytes }
    throw new BrowserRefusal(asText(json.error) as BridgeErrorCode, asText(json.message))
  }
}

async function addressOf(bridge: BrowserBridge, signal: AbortSignal): Promise<BridgeAddress> {
  for (let waited = 0; waited < BACK_WITHIN_MS; waited += LOOK_AGAIN_MS) {
    const address = bridge.address()
    if (address) return address
    await wait(LOOK_AGAIN_MS, undefined, { signal }).catch(() => signal.throwIfAborted())
  }
  throw away()
}

/** Not by `fetch`: that says of itself that it is a web page's, and the bridge answers none. */
const send = (
  { url, token }: BridgeAddress,
  route: string,
  body: JsonRecord | undefined,
  signal: AbortSignal,
): Promise<IncomingMessage> =>
  new Promise((resolve, reject) => {
    const [method, path = ''] = route.split(' ')
    const content = body && JSON.stringify(body)
    const sent = request(
      `${url}${path}`,
      {
        method,
        headers: {
          Authorization: `Bearer ${token}`,
          ...(content && {
            'Content-Type': 'application/json',
            'Content-Length': Buffer.byteLength(content),
          }),
        },
        signal: AbortSignal.any([signal, AbortSignal.timeout(VEKKO_REQUEST_TIMEOUT_MS)]),
      },
      resolve,
    )
    sent.on('error', reject).end(content)
  })
