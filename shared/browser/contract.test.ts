/*
 * Runs the readers of steps and requests, the address check and the engine check on sample input,
 * and compares each answer exactly, refusal wording included. The samples sit close to the limits,
 * so a moved limit, a changed default or a new order of checks fails here. The functions under
 * test keep nothing between calls, so the cases don't depend on each other.
 */
import { expect, test } from 'vitest'
import { MIN_IN_APP_BROWSER_SHELL_MAJOR, navigableUrl, shellHostsInAppBrowser } from './contract'
import {
  parseControlRequest,
  parseLoginAnswer,
  parseNewTab,
  parseNoteSite,
  parseOpenSession,
  parseSaveTab,
  parseStageBounds,
  parseWaitFor,
} from './requests'
import { parseStepRequest } from './steps'

/**
 * Flattens the answer to the step itself or to the refusal's text, so one column of the table can
 * hold both. The other fields of an accepted request, such as `coords`, are dropped and go
 * unchecked here.
 */
const step = (body: object) => {
  const parsed = parseStepRequest(body)
  return parsed.ok ? parsed.value.step : parsed.message
}
/**
 * Written out by hand, not taken from the parser: adding, removing or reordering an action there
 * fails the rows for unknown actions until this list follows.
 */
const ACTIONS =
  'click, type, press, select, scroll, hover, drag, back, forward, reload, wait, navigate'

// Several rows fix which rule wins. A full point beats an element, and an x of null still counts
// as given, so element 5 doesn't step in. For `type`, null leaves `clear` on and 'yes' leaves
// `submit` off. Too long a scroll or wait is cut to its limit, but too long a text is refused. In
// the last row both fields are bad, and the answer is about `coords`, which is read first.
test.each<[object, unknown]>([
  [
    { action: 'click', x: 10, y: 20, element: 5 },
    { action: 'click', target: { x: 10, y: 20 }, button: 'left', clicks: 1 },
  ],
  [{ action: 'click', x: 10 }, 'x and y must both be numbers'],
  [{ action: 'click', x: null, element: 5 }, 'x and y must both be numbers'],
  [{ action: 'click', x: -1, y: 0 }, 'x and y must not be negative'],
  [{ action: 'click' }, 'click needs a positive integer "element" or "x" and "y"'],
  [{ action: 'click', element: 1, clicks: 4 }, 'clicks must be 1, 2 or 3'],
  [{ action: 'click', element: 1, button: 'back' }, 'button must be one of left, right, middle'],
  [{ action: 'type', element: '7', text: 'a' }, 'type needs a positive integer "element"'],
  [{ action: 'type', element: 0, text: 'a' }, 'type needs a positive integer "element"'],
  [
    { action: 'type', element: 1, text: 'a'.repeat(10_001) },
    'type text is longer than 10000 characters',
  ],
  [
    { action: 'type', element: 7, text: '', clear: null, submit: 'yes' },
    { action: 'type', element: 7, text: '', clear: true, submit: false },
  ],
  [
    { action: 'press', key: 'Enter' },
    { action: 'press', key: 'Enter' },
  ],
  [
    { action: 'press', key: 'Enter', element: null },
    'press needs a positive integer "element" when it names one',
  ],
  [{ action: 'press', key: 'k'.repeat(65) }, 'press needs a non-empty "key"'],
  [
    { action: 'select', element: 2, value: 'a' },
    { action: 'select', element: 2, values: ['a'] },
  ],
  [
    { action: 'select', element: 2, value: [] },
    'select needs "value" as a string or an array of strings',
  ],
  [
    { action: 'scroll', amount: 50_000 },
    { action: 'scroll', direction: 'down', amount: 20_000 },
  ],
  [
    { action: 'scroll', amount: null },
    { action: 'scroll', direction: 'down', amount: 600 },
  ],
  [{ action: 'scroll', amount: 0 }, 'scroll amount must be a positive number of pixels'],
  [
    { action: 'wait', ms: 45_000 },
    { action: 'wait', ms: 30_000 },
  ],
  [
    { action: 'wait', ms: 2.5 },
    { action: 'wait', ms: 2.5 },
  ],
  [
    { action: 'drag', from: { element: 1 } },
    'drag needs "from" and "to" as {"element": n} or {"x": …, "y": …}',
  ],
  [
    { action: 'drag', from: { element: 1 }, to: {} },
    'drag to needs a positive integer "element" or "x" and "y"',
  ],
  [{ action: 'navigate', url: 'ftp://a.b/' }, 'navigate needs an http or https "url"'],
  [
    { action: 'navigate', url: 'http://printer' },
    { action: 'navigate', url: 'http://printer/' },
  ],
  [{ action: null }, `unknown action of type object; expected one of ${ACTIONS}`],
  [{ action: 'fly"' }, `unknown action "fly\\""; expected one of ${ACTIONS}`],
  [{ action: 'fly', coords: 'viewport' }, 'coords must be "page" or "screenshot"'],
])('reads the step %j', (body, expected) => expect(step(body)).toEqual(expected))

// `toMatchObject` looks only at the fields named in a row, so `ok` is left out: a row with `value`
// expects success, one with `message` a refusal. The empty saved tab lacks three things and hears
// only of the project, the first one checked.
test.each<[string, { readonly ok: boolean }, object]>([
  [
    'a session without an address',
    parseOpenSession({ session_id: 'a', url: '' }),
    { value: { sessionId: 'a', url: null } },
  ],
  [
    'a session id that is too long',
    parseOpenSession({ session_id: 'a'.repeat(65) }),
    { message: 'session_id must match [A-Za-z0-9_-]{1,64}' },
  ],
  ['a blank tab', parseNewTab(undefined), { value: null }],
  ['a tab of null', parseNewTab(null), { message: 'body must be a JSON object' }],
  [
    'a hand-over to the agent',
    parseControlRequest({ holder: 'agent' }),
    { message: 'only the person hands the browser back', personOnly: true },
  ],
  [
    'a long reason',
    parseControlRequest({ holder: 'human', reason: 'a'.repeat(301) }),
    { message: 'reason must be a string of at most 300 characters' },
  ],
  [
    'a site with a colleague’s spelling',
    parseNoteSite({ site: '  Example.COM ' }),
    { value: { site: 'example.com', accountHint: '' } },
  ],
  [
    'a site without a dot',
    parseNoteSite({ site: 'localhost' }),
    { message: 'site must be a host name such as example.com' },
  ],
  [
    'a saved tab without a project, a name or an address',
    parseSaveTab({}),
    { message: 'project must match [A-Za-z0-9_-]{1,64}' },
  ],
  [
    'a saved tab',
    parseSaveTab({ project: 'p', name: ' a ', url: 'https://a.b', notes: ' n ' }),
    { value: { project: 'p', name: 'a', url: 'https://a.b/', notes: ' n ' } },
  ],
])('reads %s', (_what, parsed, expected) => expect(parsed).toMatchObject(expected))

test('a hand-over waits for one thing, named exactly', () => {
  expect(parseWaitFor({ page: 'changes' })).toEqual({ page: 'changes' })
  // One key too many refuses the whole condition, even though `page` alone would pass.
  expect(parseWaitFor({ page: 'changes', extra: 1 })).toBeNull()
  // Zero passes here, while steps accept elements from 1 up.
  expect(parseWaitFor({ state: 'filled', element: 0 })).toEqual({ element: 0, state: 'filled' })
  expect(parseWaitFor({ state: 'open', element: 1 })).toBeNull()
})

test('what the pane sends is checked', () => {
  const bounds = { x: 0, y: 0.5, width: 16_384, height: 1 }
  expect(parseStageBounds(bounds)).toEqual(bounds)
  // 16,385 is one above the largest width, NaN fails every comparison, and '1' is a text, which
  // isn't converted.
  for (const width of [16_385, -1, NaN, '1'])
    expect(parseStageBounds({ ...bounds, width })).toBeNull()
  // Empty texts are a valid answer; only the type and the length count, and 1025 characters are
  // one too many.
  expect(parseLoginAnswer({ username: '', password: '' })).not.toBeNull()
  expect(parseLoginAnswer({ username: '', password: 'a'.repeat(1025) })).toBeNull()
})

test('browsers open addresses of the web alone', () => {
  // The answer is the normalised address: scheme and host in lower case, with the slash of the
  // empty path added. 'example.com' below fails because it has no scheme, and the last address
  // because its 9 + 8192 characters exceed the limit.
  expect(navigableUrl('HTTP://Printer.local')).toBe('http://printer.local/')
  for (const address of [
    'file:///etc/passwd',
    'data:,a',
    'example.com',
    `http://a/${'a'.repeat(8192)}`,
  ])
    expect(navigableUrl(address)).toBeNull()
})

test('Only a browser that still gets security fixes holds people’s sign-ins', () => {
  // The versions are built from the constant, so raising it needs no change here. With 152 they
  // are 152.0.0 and 153.1, which pass, then 151.9.9, a bare 152 without its dot, v152.0 and null,
  // which don't.
  const floor = MIN_IN_APP_BROWSER_SHELL_MAJOR
  const versions = [
    `${floor}.0.0`,
    `${floor + 1}.1`,
    `${floor - 1}.9.9`,
    `${floor}`,
    `v${floor}.0`,
    null,
  ]
  // `map` also hands over an index and the array; the function takes one parameter, so they have
  // no effect.
  expect(versions.map(shellHostsInAppBrowser)).toEqual([true, true, false, false, false, false])
})
