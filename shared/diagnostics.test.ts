/*
 * Checks what `diagnostic` writes by catching the console's calls in `written`, a list that the
 * tests share and that is emptied before each of them. The threshold tests call `diagnostic`
 * directly, under a stubbed LOG_LEVEL and window. The others go through `lineOf`, which logs at
 * ERROR, checks the fixed fields and hands back what the values added.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { diagnostic, type DiagnosticLevel } from './diagnostics'

const written: { readonly to: string; readonly text: string }[] = []

beforeEach(() => {
  written.length = 0
  for (const to of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, to).mockImplementation((text: string) => void written.push({ to, text }))
  }
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * ERROR is the highest level, so the line passes whatever threshold the surroundings set. The list
 * is emptied here too, because a test may call this several times and exactly one line is expected
 * each time.
 */
function lineOf(...values: readonly unknown[]): Record<string, unknown> {
  written.length = 0
  diagnostic('main.test', 'ERROR', 'something_failed', ...values)
  expect(written).toHaveLength(1)
  const { logged_at, logger, log_level, event, message, ...rest } = JSON.parse(
    written[0]?.text ?? '',
  )
  expect({ logger, log_level, event, message }).toEqual({
    logger: 'main.test',
    log_level: 'ERROR',
    event: 'something_failed',
    message: 'something failed',
  })
  expect(logged_at).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/)
  return rest
}

// Each row holds LOG_LEVEL, the stored level and the levels that get through. An empty LOG_LEVEL
// gives way to the stored one, case does not matter, and an unknown name means WARNING. 'Error'
// with 'DEBUG' stored lets only ERROR through, since the environment is asked first.
test.each<[string, string | null, readonly DiagnosticLevel[]]>([
  ['', null, ['WARNING', 'ERROR']],
  ['debug', null, ['DEBUG', 'INFO', 'WARNING', 'ERROR']],
  ['Error', 'DEBUG', ['ERROR']],
  ['loud', null, ['WARNING', 'ERROR']],
  ['constructor', null, ['WARNING', 'ERROR']],
  ['', 'info', ['INFO', 'WARNING', 'ERROR']],
])('LOG_LEVEL %j with %j stored lets %j through', (environment, storedLevel, passed) => {
  vi.stubEnv('LOG_LEVEL', environment)
  vi.stubGlobal('window', { localStorage: { getItem: () => storedLevel } })
  for (const level of ['DEBUG', 'INFO', 'WARNING', 'ERROR'] as const) diagnostic('a', level, 'b')
  expect(written.map(({ text }) => JSON.parse(text).log_level)).toEqual(passed)
  const channels = { DEBUG: 'log', INFO: 'log', WARNING: 'warn', ERROR: 'error' }
  expect(written.map(({ to }) => to)).toEqual(passed.map((level) => channels[level]))
})

test('a storage that refuses access leaves the usual threshold', () => {
  vi.stubEnv('LOG_LEVEL', '')
  // The getter throws as soon as the threshold is looked up, which is caught and answered with
  // WARNING. LOG_LEVEL has to be empty, or the storage would never be asked. INFO (20) then stays
  // below 30, and one line remains.
  vi.stubGlobal('window', {
    get localStorage() {
      throw new Error('denied')
    },
  })
  diagnostic('a', 'INFO', 'b')
  diagnostic('a', 'WARNING', 'b')
  expect(written).toHaveLength(1)
})

// A field that breaks its rule is left out without a trace, and the rest of the line stands. 2 **
// 53 is one above the largest safe integer, a status is kept as `status_code` from 400 to 599
// only, and the last row's count is inherited, not the object's own.
test.each<[object, object]>([
  [{ count: 0 }, { count: 0 }],
  [{ count: -1 }, {}],
  [{ count: 1.5 }, {}],
  [{ count: '3' }, {}],
  [{ count: 2 ** 53 }, {}],
  [
    { exit_code: -1, exit_signal: 'SIGKILL' },
    { exit_code: -1, exit_signal: 'SIGKILL' },
  ],
  [{ exit_signal: 'SIGkill' }, {}],
  [{ status: 399 }, {}],
  [{ status: 404 }, { status_code: 404 }],
  [{ status: 599 }, { status_code: 599 }],
  [{ status: 600 }, {}],
  [{ server_version: '2026.5.1rc2' }, { server_version: '2026.5.1rc2' }],
  [{ server_version: '0.9dev3' }, { server_version: '0.9dev3' }],
  [{ server_version: 'v1.2' }, {}],
  [{ server_version: '1.2-beta' }, {}],
  [{ server_version: '1.2\n' }, {}],
  [{ build_channel: 'Prod' }, {}],
  [
    { config_source: '/brand/brand.js', config_field: 'skin' },
    { config_field: 'skin', config_source: '/brand/brand.js' },
  ],
  [
    { device_key_id: 'hub:vekko:0123456789abcdef' },
    { device_key_id: 'hub:vekko:0123456789abcdef' },
  ],
  [
    { request_id: '0123456789abcdefABCDEF0123456789' },
    { request_id: '0123456789abcdefABCDEF0123456789' },
  ],
  [{ token: 'secret', message: 'secret' }, {}],
  [Object.create({ count: 1 }), {}],
])('of %j the line keeps %j', (value, kept) => {
  // The text, the number, null and undefined are no objects, so they must add nothing to any row.
  expect(lineOf(value, 'free text', 7, null, undefined)).toEqual(kept)
})

test('a later value replaces a field where it stood', () => {
  // Entries are compared because `toEqual` on objects ignores order. Assigning to a name that
  // exists keeps its place, so count stays first with its new 3.
  expect(Object.entries(lineOf({ count: 1, exit_code: 2 }, { count: 3 }))).toEqual([
    ['count', 3],
    ['exit_code', 2],
  ])
})

test('an error gives its class and its frames, never its message', () => {
  class GuardedFetchError extends Error {
    override name = 'Other'
  }
  const error = new GuardedFetchError('secret')
  const line = lineOf(error)
  expect(line['error_type']).toBe('GuardedFetchError')
  expect(line['exception_frames']).toContainEqual(
    expect.objectContaining({ file: 'diagnostics.test.ts', line: expect.any(Number) }),
  )
  expect(JSON.stringify(line)).not.toContain('secret')
})

test.each([['a'.repeat(65)], ['With$Dollar'], ['']])('a class named %j is an Error', (name) => {
  class Odd extends Error {}
  // A class's name is read-only, so a plain assignment would throw. The rule takes a letter and up
  // to 63 more characters: 65 letters are one too many, `$` is not allowed, and an empty name has
  // no first letter.
  Object.defineProperty(Odd, 'name', { value: name })
  expect(lineOf(new Odd())['error_type']).toBe('Error')
})

test.each([
  ['    at run (C:\\app\\main\\server.ts:120:17)', { file: 'server.ts', line: 120, column: 17 }],
  [
    '    at http://app.localhost/assets/index-1a.js?v=1:2:3',
    { file: 'index-1a.js', line: 2, column: 3 },
  ],
  [
    '    at run (http://localhost:5173/src/App.tsx?t=17:20:30)',
    { file: 'App.tsx', line: 20, column: 30 },
  ],
  ['    at node:internal/process/task_queues:95:5', null],
])('the frame %s', (text, frame) => {
  const error = new Error('x')
  // The header looks like a source location on purpose: the first line may carry the message, so
  // it must give no frame. In `?v=1:2:3` the last two numbers are line and column, and the 1
  // belongs to the query.
  error.stack = `Error: header.ts:1:1\n${text}`
  expect(lineOf(error)['exception_frames']).toEqual(frame ? [frame] : [])
})

test('at most 32 frames', () => {
  const error = new Error('x')
  // There are 40 frames below the header. The split stops after 33 pieces, which are the header
  // and 32 frames.
  error.stack = `Error\n${'    at f (a.ts:1:2)\n'.repeat(40)}`
  expect(lineOf(error)['exception_frames']).toHaveLength(32)
})

test('no code of a value runs', () => {
  const ran: string[] = []
  const writer = Object.getOwnPropertyDescriptor(Error, 'prepareStackTrace')
  // Each getter notes its key when it is read, so an empty `ran` at the end proves that none was.
  const trap = (object: object, key: string) =>
    Object.defineProperty(object, key, { configurable: true, get: () => ran.push(key) })
  for (const keys of [['stack'], ['name', 'message'], ['count', 'status', 'request_id']]) {
    const error = new Error('x')
    for (const key of keys) trap(error, key)
    const line = lineOf(error)
    // With a getter in place of the stack, its text may be out of reach, so frames are asked for
    // only in the other rounds.
    if (!keys.includes('stack')) expect(line['exception_frames']).not.toHaveLength(0)
  }
  class Sly extends Error {}
  trap(Sly, 'name')
  lineOf(new Sly())
  expect(ran).toEqual([])
  // Computed names make `diagnostic` swap this hook for a moment. It has to be back as it was, or
  // absent if there was none.
  expect(Object.getOwnPropertyDescriptor(Error, 'prepareStackTrace')).toEqual(writer)
})

test('a value that refuses to be read costs only itself', () => {
  const refuse = () => {
    throw new Error('no')
  }
  // `instanceof` already asks for the prototype, so this value throws at the first look. The
  // values before and after it still reach the line.
  const wall = new Proxy({}, { getPrototypeOf: refuse, getOwnPropertyDescriptor: refuse })
  expect(lineOf({ count: 1 }, wall, { exit_code: 2 })).toEqual({ count: 1, exit_code: 2 })
})
