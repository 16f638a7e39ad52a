/*
 * Talks to a running bridge over real HTTP, with a fake browser behind it and a store in a
 * temporary folder. Each test gets its own bridge, browser and folder, so no case sees what
 * another left. `ask` sends the requests, with the right key unless a case says otherwise. Two
 * tables go through refused callers and single routes, and the tests after them follow longer
 * exchanges.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { BrowserStore } from '../browser-store'
import { fakeBrowser } from '../testing/fake-tabs'
import { startBridge, type Bridge } from './server'

/**
 * 32 bytes make 43 characters of base64url, none of which needs escaping in a header.
 */
const KEY = randomBytes(32).toString('base64url')
let bridge: Bridge
let browser: ReturnType<typeof fakeBrowser>
let root: string

beforeEach(async () => {
  browser = fakeBrowser()
  root = mkdtempSync(join(tmpdir(), 'brisel-bridge-'))
  const store = () => BrowserStore.forAccountRoot(root)
  bridge = await startBridge()
  // The key and the store are handed over as functions, so the bridge can ask for them anew.
  bridge.serve({ token: () => KEY, agent: browser.agent, store })
})
afterEach(async () => {
  // The bridge stops before its folder goes, so no request can still be using the store.
  await bridge.close()
  rmSync(root, { recursive: true })
})

/**
 * What a case may change about a request. With none of it, `ask` sends a valid key and no body.
 */
interface Asked {
  readonly headers?: Readonly<Record<string, string>>
  readonly body?: unknown
  /** Sends the body as it stands. */
  readonly raw?: Buffer | string
}

/** A client that sends exactly what it is told, as no browser does. */
function ask(route: string, { headers = {}, body, raw }: Asked = {}) {
  // The route is "METHOD path" split at spaces, so a path with a space in it would be cut off.
  const [method, path] = route.split(' ')
  return new Promise<{ status?: number; headers: object; text: string }>((resolve, reject) => {
    // The given headers are spread after the key, so a case can replace `authorization` or leave
    // it empty.
    const sent = request(
      {
        host: '127.0.0.1',
        port: bridge.port,
        method,
        path,
        headers: { authorization: `Bearer ${KEY}`, ...headers },
      },
      (response) => {
        let text = ''
        response.on('data', (chunk) => (text += chunk))
        response.on('end', () =>
          resolve({ status: response.statusCode, headers: response.headers, text }),
        )
      },
    )
    sent.on('error', reject)
    // `raw` wins over `body`. Where both are missing nothing is sent, which is not the same as
    // sending an empty object.
    sent.end(raw ?? (body === undefined ? undefined : JSON.stringify(body)))
  })
}

// The first cases are wrong in several ways at once, and the expected answer shows which check
// comes first: host, then web page, then key. A picture in a page sends no Origin, so it is known
// by its Sec-Fetch-Mode, and is refused although its key is right. The last key has the right
// length but the wrong characters.
test.each<[string, Asked['headers'], number, string]>([
  ['a wrong host', { host: 'localhost:1', origin: 'x', authorization: '' }, 403, 'wrong host'],
  ['a page', { origin: 'null', authorization: '' }, 403, 'requests from a web page are refused'],
  [
    'a page’s picture',
    { 'Sec-Fetch-Mode': 'no-cors' },
    403,
    'requests from a web page are refused',
  ],
  ['no key', { authorization: '' }, 401, 'missing or invalid credential'],
  ['two spaces', { authorization: `Bearer  ${KEY}` }, 401, 'missing or invalid credential'],
  ['a small letter', { authorization: `bearer ${KEY}` }, 401, 'missing or invalid credential'],
  [
    'another key',
    { authorization: `Bearer ${KEY.slice(1)}A` },
    401,
    'missing or invalid credential',
  ],
])('refuses %s', async (_who, headers, status, message) => {
  // Even the health check wants the key and turns web pages away, so it serves to test the checks
  // that stand before the routes.
  const answer = await ask('GET /healthz', { headers })
  expect(answer.status).toBe(status)
  expect(JSON.parse(answer.text)).toMatchObject({ message })
})

const PATTERN = '[A-Za-z0-9_-]{1,64}'
/**
 * Expected both where there is no body at all and where the body is JSON of another kind, such as
 * an array.
 */
const NO_OBJECT = 'body must be a JSON object'

/** In the order in which the checks stand. */
test.each<[string, unknown, number, string | object]>([
  ['GET /healthz', undefined, 200, { ok: true, api: 1 }],
  ['GET /healthz/', undefined, 404, 'no route for GET /healthz/'],
  ['PUT /saved-tabs?project=p', undefined, 404, 'no route for PUT /saved-tabs'],
  ['GET /sessions/s/other?x=1', undefined, 404, 'no route for GET /sessions/s/other'],
  ['GET /sessions/s/page/more', undefined, 404, 'no route for GET /sessions/s/page/more'],
  ['GET /constructor', undefined, 404, 'no route for GET /constructor'],
  ['POST /sessions', undefined, 400, NO_OBJECT],
  [
    'POST /sessions',
    { session_id: 's', url: 'file:///etc/passwd' },
    400,
    'url must be an http or https address',
  ],
  ['POST /sessions', { session_id: 's', url: 'http://refused/' }, 400, 'that address is blocked'],
  ['POST /sessions', { session_id: 's' }, 201, { session_id: 's', resumed: false, url: null }],
  ['GET /sessions/s', undefined, 404, 'no browser is open for s'],
  ['GET /sessions/a%ZZ', undefined, 400, 'the session id is not valid'],
  [`GET /sessions/${'a'.repeat(65)}/page`, undefined, 400, `the session id must match ${PATTERN}`],
  [
    'POST //sessions//s/tabs/',
    undefined,
    200,
    { tab: { id: 't2', url: 'about:blank', title: 'Page', active: true } },
  ],
  ['POST /sessions/s/tabs', [], 400, NO_OBJECT],
  ['POST /sessions/s/tabs/%E0/activate', undefined, 400, 'the tab id is not valid'],
  ['DELETE /sessions/s/tabs/t9', undefined, 404, 'no tab t9'],
  ['GET /sessions/s/page?max_text=-1', undefined, 400, 'max_text must be a non-negative integer'],
  ['GET /sessions/s/screenshot?format=png', undefined, 400, 'format must be jpeg'],
  [
    'POST /sessions/s/action',
    { action: 'type', element: '7', text: '' },
    400,
    'type needs a positive integer "element"',
  ],
  [
    'POST /sessions/s/control',
    { holder: 'agent', reason: 1 },
    403,
    'only the person hands the browser back',
  ],
  ['POST /sessions/s/control', { holder: 'me' }, 400, 'holder must be "human"'],
  ['GET /saved-tabs', undefined, 400, `project must match ${PATTERN}`],
  ['DELETE /saved-tabs', undefined, 400, 'name is required'],
  ['DELETE /saved-tabs?name=a', undefined, 400, `project must match ${PATTERN}`],
  [
    'POST /sessions/s/sites',
    { site: 'localhost' },
    400,
    'site must be a host name such as example.com',
  ],
  ['DELETE /sessions/s/sites/%ZZ', undefined, 400, 'site must be a host name such as example.com'],
])('%s with %j answers %i', async (route, body, status, expected) => {
  // The key is always right here, so what answers is the route itself. An expected string stands
  // for the message of a refusal, an object for a part of the JSON.
  const answer = await ask(route, { body })
  const json: unknown = JSON.parse(answer.text)
  expect(json).toMatchObject(typeof expected === 'string' ? { message: expected } : expected)
  expect(answer.status).toBe(status)
})

test('takes no body beyond its limit, said or not', async () => {
  // One byte more than the 1,048,576 that are allowed.
  const raw = Buffer.alloc(1_048_577, ' ')
  // With content-length the refusal can come from the header alone. A chunked body tells no
  // length, so it is found too large only while its bytes are counted.
  for (const way of ['content-length', 'transfer-encoding']) {
    const headers = { [way]: way === 'content-length' ? `${raw.length}` : 'chunked' }
    const answer = await ask('POST /sessions', { headers, raw })
    // The refusal still arrives as a proper answer, though the body was not read to its end, and
    // the connection is closed after it.
    expect(answer).toMatchObject({ status: 413, headers: { connection: 'close' } })
    expect(JSON.parse(answer.text).message).toBe('bodies are limited to 1048576 bytes')
  }
  // A body well within the limit that is not JSON gets 400, not 413.
  expect(await ask('POST /sessions', { raw: '{' })).toMatchObject({ status: 400 })
})

test('serves the agent from the first page to the hand-over', async () => {
  const open = { session_id: 's', url: 'https://a.b/' }
  expect(JSON.parse((await ask('POST /sessions', { body: open })).text)).toMatchObject({
    resumed: false,
    url: 'https://a.b/',
  })
  // The same session again is resumed, so it answers 200 where a new one gets 201.
  expect(await ask('POST /sessions', { body: open })).toMatchObject({ status: 200 })
  // More text than the bridge gives is no error: 500,000 is cut to 100,000.
  const page = await ask('GET /sessions/s/page?max_text=500000')
  expect(JSON.parse(page.text).text).toHaveLength(100_000)
  const step = await ask('POST /sessions/s/action', {
    body: { action: 'back', include_page: true },
  })
  expect(JSON.parse(step.text)).toMatchObject({ ok: true, page: { title: 'Page' } })
  // A quality of 0 lies outside 1 to 100, so the default of 70 is used, as the tab's log shows
  // below.
  expect(await ask('GET /sessions/s/screenshot?annotate=true&quality=0')).toEqual({
    status: 200,
    headers: expect.objectContaining({
      'content-type': 'image/jpeg',
      'x-image-width': '10',
      'x-image-height': '5',
    }),
    text: 'jpeg',
  })
  expect(browser.tabs[0]?.log).toContain('screenshot true 70')

  // The host comes back in small letters and the hint without its outer spaces.
  const site = { site: 'A.b', account_hint: ' ann ' }
  const noted = await ask('POST /sessions/s/sites', { body: site })
  expect(JSON.parse(noted.text).site).toMatchObject({
    site: 'a.b',
    account_hint: 'ann',
    cookies_present: true,
  })
  // The name in the path is put into small letters as well, so "A.B" removes what was noted as
  // "a.b".
  await ask('DELETE /sessions/s/sites/A.B')
  expect(JSON.parse((await ask('GET /sessions/s/sites')).text)).toEqual({ sites: [] })

  const control = { holder: 'human', reason: 'sign in', wait_for: { page: 'changes' } }
  expect(JSON.parse((await ask('POST /sessions/s/control', { body: control })).text)).toMatchObject(
    {
      holder: 'human',
      seq: 1,
      watching: true,
    },
  )
  // While the person holds the browser the agent cannot close it, and gets a conflict.
  expect(await ask('DELETE /sessions/s')).toMatchObject({ status: 409 })
  // Done on the person's side, because the control route refuses a request to give the browser
  // back to the agent.
  browser.person.handBack('s')
  expect(await ask('DELETE /sessions/s')).toMatchObject({ status: 200 })
})

test('keeps a project’s tabs', async () => {
  const tab = { project: 'p', name: 'One', url: 'https://a.b/', notes: 'n' }
  await ask('POST /saved-tabs', { body: tab })
  const listed = await ask('GET /saved-tabs?project=p')
  expect(JSON.parse(listed.text).tabs).toMatchObject([{ name: 'One', notes: 'n' }])
  // A saved tab is found by its project and its name together, so both are in the query.
  await ask('DELETE /saved-tabs?project=p&name=One')
  expect(JSON.parse((await ask('GET /saved-tabs?project=p')).text)).toEqual({ tabs: [] })
})

test('an unexpected failure tells nothing, and the next call is answered', async () => {
  // A store file that is broken JSON fails in a way no route foresees. The answer must carry a
  // general message, with nothing of the path or the parse error.
  writeFileSync(join(root, 'browser-host.json'), '{')
  const answer = await ask('GET /saved-tabs?project=p')
  expect(answer.status).toBe(500)
  expect(JSON.parse(answer.text)).toEqual({
    error: 'internal',
    message: 'the browser failed to answer',
  })
  // The health check does not touch the store, so it answers while the file is still broken.
  expect(await ask('GET /healthz')).toMatchObject({ status: 200 })
})
