/*
 * Sends made-up requests through `serverTokenListener` and looks at which credentials they carry
 * afterwards, or whether they were cancelled. `send` builds the request and a fresh listener from
 * a few overrides, so that a test names only what differs from a plain call of the main page. The
 * credentials themselves are published into state that all tests share, and the order of
 * publishing and sending is part of what is tested. Further tests cover the gates that hold
 * requests and the variables that a page may see.
 */
import { afterEach, expect, test } from 'vitest'
import type { ApiRequest, View } from '../../shell/types'
import { clearServerCredentials, envForRenderer, publishServerCredentials } from './server-auth'
import {
  gatesInOrder,
  holdWhileServerStarts,
  type RequestGate,
  serverTokenListener,
} from './server-token-listener'

const PORT = 26_866
const page = {} as View
/**
 * False means that the gate holds nothing, so the request goes on at once.
 */
const open: RequestGate = () => false

// Without this, a token published by one test would let the requests of the next one through.
afterEach(clearServerCredentials)

interface Sent {
  readonly to?: string
  /**
   * Null stands for a request of no view. It gets past the default in `send`, which replaces only
   * undefined.
   */
  readonly from?: View | null
  readonly isMainFrame?: boolean
  readonly as?: string
  readonly isPreview?: boolean
  readonly gate?: RequestGate
}

/** What arrives at the server of the two credentials, or that the request was cancelled. */
async function send({
  to = `http://127.0.0.1:${PORT}/api/v1/x`,
  from = page,
  isMainFrame = true,
  as = 'empty',
  isPreview = false,
  gate = open,
}: Sent) {
  // The forged proof shows whether the listener removes what a page has set itself.
  const request: ApiRequest = {
    method: 'GET',
    url: new URL(to),
    view: from,
    isMainFrame,
    headers: new Headers({
      'sec-fetch-dest': as,
      'sec-fetch-mode': 'cors',
      'x-brisel-window-proof': 'forged',
    }),
  }
  const hook = serverTokenListener({
    guard: { mayCarryServerToken: () => !isPreview },
    serverPort: () => PORT,
    mainWindow: () => page,
    gate,
  })
  const answer = await hook(request)
  if (answer === 'cancel') return answer
  return [answer.headers.get('Authorization'), answer.headers.get('X-Brisel-Window-Proof')]
}

// Each pair is the token and the proof. For the server the forged proof is always deleted, so null
// means that none was given. The two rows with other addresses keep 'forged', because their
// headers pass unchanged.
test.each<[string, Sent, readonly (string | null)[]]>([
  ['a call of the page', {}, ['Bearer token', 'proof']],
  ['an image of the page', { as: 'image' }, ['Bearer token', null]],
  ['a frame below the page', { isMainFrame: false }, ['Bearer token', null]],
  ['the document preview', { isMainFrame: false, isPreview: true }, [null, null]],
  ['a form that a frame sends', { as: 'iframe' }, [null, null]],
  ['a page in place of the app', { as: 'document' }, [null, null]],
  ['another view', { from: {} as View }, [null, null]],
  ['a call to localhost', { to: `http://localhost:${PORT}/` }, [null, 'forged']],
  ['a call to another port', { to: 'http://127.0.0.1:1/' }, [null, 'forged']],
])('%s', async (_name, sent, credentials) => {
  publishServerCredentials({ authToken: 'token', windowProof: 'proof' })
  expect(await send(sent)).toEqual(credentials)
})

test('nothing leaves for a server that has proved nothing, nor what belongs to no view', async () => {
  expect(await send({})).toBe('cancel')
  expect(await send({ as: 'image' })).toBe('cancel')
  publishServerCredentials({ authToken: 'token', windowProof: 'proof' })
  // The missing view is checked before anything else, so published credentials do not help.
  expect(await send({ from: null })).toBe('cancel')
})

test('a request that waited for the server leaves with what was published meanwhile', async () => {
  let settled = () => {}
  const start = new Promise<void>((resolve) => {
    settled = resolve
  })
  const gate = holdWhileServerStarts(
    () => PORT,
    () => start,
  )
  // `send` runs up to the gate before it returns its promise, so this request is already waiting
  // when the token is published below.
  const held = send({ gate })
  // Another port is not held. If it were, this await would never end, as `settled` is called only
  // afterwards. It is cancelled because there is no token yet.
  expect(await send({ gate, to: 'http://127.0.0.1:1/' })).toBe('cancel')
  publishServerCredentials({ authToken: 'late', windowProof: 'proof' })
  settled()
  expect(await held).toEqual(['Bearer late', 'proof'])
  expect(
    await send({
      gate: holdWhileServerStarts(
        () => PORT,
        () => null,
      ),
    }),
  ).toEqual(['Bearer late', 'proof'])
})

/**
 * Holds the request and settles it in a later turn of the event loop, as a real wait would.
 */
const later =
  (ready: boolean): RequestGate =>
  (_request, settle) => {
    setImmediate(settle, ready)
    return true
  }

// The last row shows that the second gate is not even asked once the first has refused.
test.each([
  [open, open, 'passes'],
  [open, later(false), 'cancel'],
  [later(true), open, 'passes'],
  [later(true), later(false), 'cancel'],
  [later(true), later(true), 'passes'],
  [later(false), () => expect.unreachable(), 'cancel'],
])('two gates in order (%#)', async (first, second, outcome) => {
  publishServerCredentials({ authToken: 'token', windowProof: 'proof' })
  const result = await send({ gate: gatesInOrder(first, second) })
  expect(result === 'cancel' ? result : 'passes').toBe(outcome)
})

test('the page never sees the token of an older server', () => {
  // Spaces, an `export` in front and a matching pair of quotes do not hide the name. A longer name
  // or unmatched quotes make it another variable, which stays.
  const names = [
    'BRISEL_AUTH_TOKEN',
    'export brisel_auth_token',
    '"BRISEL_AUTH_TOKEN" ',
    "export 'BRISEL_AUTH_TOKEN'",
  ]
  const kept = ['BRISEL_AUTH_TOKEN_FILE', '"BRISEL_AUTH_TOKEN\'', 'DEV_MODE']
  const variables = new Map([...names, ...kept].map((name) => [name, 'x']))
  expect(Object.keys(envForRenderer(variables))).toEqual(kept)
})
