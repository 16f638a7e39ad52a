import { describe, expect, test, vi } from 'vitest'
import { offTaskBrowserId, taskBrowserSessionId } from './session-ids'
import { normalizeBrowserUrl } from './typed-url'
import { browserReconnectDecision, browserThemeMessage, browserViewUrl } from './view'

describe('the browser of a task', () => {
  // A name without a dot needs a port or a protocol: "mill:8080/x" opens, "flour" does not. Plain
  // http is chosen for localhost itself, not for "localhost.example".
  test.each([
    ['mill.example/a?b', 'https://mill.example/a?b'],
    ['localhost:3000', 'http://localhost:3000/'],
    ['127.0.0.1', 'http://127.0.0.1/'],
    ['localhost.example', 'https://localhost.example/'],
    ['mill:8080/x', 'https://mill:8080/x'],
    ['http://mill', 'http://mill/'],
    ['ftp://mill.example', null],
    ['mailto:a@mill.example', null],
    ['javascript:alert(1.5)', null],
    ['rye flour', null],
    ['flour', null],
  ])('opens %s at %s', (typed, url) => {
    expect(normalizeBrowserUrl(typed)).toBe(url)
    expect(normalizeBrowserUrl(typed.padEnd(4097, 'x'))).toBeNull()
  })

  test('is shown only at an address of its own', () => {
    const origin = 'http://127.0.0.1:5000'
    const view = (path: string, expires = 1) =>
      browserViewUrl({ view_url: path, ticket_expires_at: expires }, 's1', origin)
    const good = `${origin}/browser/sessions/s1/view?ticket=x`
    expect(view(good)).toBe(good)
    expect(view(good, 0)).toBeNull()
    for (const url of [
      good.replace('s1', 's2'),
      good.replace('127.0.0.1', 'mill.example'),
      good.replace('//', '//user:pass@'),
      good.replace('/view', '/view/more'),
    ]) {
      expect(view(url)).toBeNull()
    }
  })

  test('has an id that the agent derives too, and one outside of tasks that stays', async () => {
    // The agent computes this id on its own, so a change to the prefix, the hashed text or the
    // length would leave the two with different browsers.
    expect(await taskBrowserSessionId('conv-1')).toBe('t-de03d029cdc2035c83d7e1ae')
    // Seven characters are one too few for a stored id, so a new one is made and replaces it. The
    // second call then finds "browser-1" and makes none.
    const storage = new Map([['brisel.offTaskBrowserId', 'seven77']])
    const place = {
      getItem: (key: string) => storage.get(key) ?? null,
      setItem: (key: string, value: string) => void storage.set(key, value),
    }
    const makeId = vi.fn(() => 'browser-1')
    expect(offTaskBrowserId(makeId, null, place)).toBe('browser-1')
    expect(offTaskBrowserId(makeId, null, place)).toBe('browser-1')
    expect(makeId).toHaveBeenCalledTimes(1)
    expect(offTaskBrowserId(() => 'x', 'a b', place)).toBe('x')
    expect(storage.get('brisel.offTaskBrowserId:a%20b')).toBe('x')
  })

  test.each([
    [{ closeCode: 4503 }, { remint: false, quickCloses: 1, stop: 'no-browser-slot' }],
    [{ closeCode: 4429 }, { remint: false, quickCloses: 1, stop: 'task-cap' }],
    [
      { now: 10_000, ready: true },
      { remint: true, quickCloses: 0 },
    ],
    [
      { now: 10_000, closeCode: 4401 },
      { remint: true, quickCloses: 1 },
    ],
    [{ quickCloses: 0 }, { remint: true, quickCloses: 1 }],
    [{}, { remint: false, quickCloses: 2, stop: 'keeps-closing' }],
  ])('connects again or gives up: %j', (change, decision) => {
    // Each row changes this view, which closed after half a second with one quick close already
    // counted. Unchanged, it gives up at two. At exactly 10,000 ms it no longer counts as quick: a
    // view that was ready starts again from zero, while a refused ticket keeps the count at one.
    const closed = { mintedAt: 0, now: 500, quickCloses: 1, ready: false, closeCode: 1006 }
    expect(browserReconnectDecision({ ...closed, ...change })).toEqual(decision)
  })

  test('tells its view the colours that there are', () => {
    // Only one colour has a value here; the empty ones must be left out of the message, not sent
    // as empty texts.
    const style = { getPropertyValue: (name: string) => (name === '--bg' ? ' #000 ' : '') }
    expect(browserThemeMessage(style, 'dark')).toEqual({
      type: 'browser-theme',
      scheme: 'dark',
      vars: { bg: '#000' },
    })
  })
})
