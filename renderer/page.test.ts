// The page before its own code runs: what it may reach, and the veil over its first moments.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { RELEASE_FEED_URL } from '../shared/updates/release-feed'
import page from './index.html?raw'
import { BUILD_SETTINGS } from './brisel/lib/analytics/client'
import { CONSOLE_URL } from './lib/hosted/hosted-links'

/**
 * Reads the sources of one directive from the raw HTML, up to the next semicolon or quote. A
 * directive that is not there gives an empty list, so the check fails instead of passing unseen.
 */
const sourcesOf = (directive: string): readonly string[] =>
  new RegExp(`${directive} ([^;"]+)`).exec(page)?.[1]?.split(' ') ?? []

test.each([
  ['events', BUILD_SETTINGS.captureHost, 'connect-src'],
  ['the release feed', RELEASE_FEED_URL, 'connect-src'],
  ['the console', CONSOLE_URL, 'connect-src'],
  ['the console’s pictures', CONSOLE_URL, 'img-src'],
])('the page’s policy lets it reach %s', (_name, url, directive) => {
  // Only the origin is compared, so the policy has to list it without a path.
  expect(sourcesOf(directive)).toContain(new URL(url).origin)
})

let visibility = 'visible'
const veil = () => document.getElementById('boot-veil')
const isLifted = () => veil()?.classList.contains('boot-veil--fade')

beforeEach(() => {
  vi.useFakeTimers()
  document.body.innerHTML = '<div id="boot-veil"></div>'
  // An own property hides the getter that the document inherits. It reads the variable at each
  // access, so a test can change the visibility midway, and it must be configurable for
  // `afterEach` to delete it.
  Object.defineProperty(document, 'visibilityState', {
    configurable: true,
    get: () => visibility,
  })
})
afterEach(() => {
  Reflect.deleteProperty(document, 'visibilityState')
  vi.useRealTimers()
})

/** @param run parts one run from the next: a module runs once */
async function runVeilScript(run: string): Promise<void> {
  const scripts = [...page.matchAll(/<script>([\s\S]*?)<\/script>/g)].map(([, text]) => text ?? '')
  // The script is found by the class that it sets. If none matches, an empty module runs, the veil
  // stays and the test fails.
  const source = scripts.find((text) => text.includes('boot-veil--fade')) ?? ''
  await import(/* @vite-ignore */ `data:text/javascript,${encodeURIComponent(source)}#${run}`)
}

test.each([
  ['a window that is seen', 'visible', null, 140],
  ['a window that shows later', 'hidden', 1000, 1140],
  ['a window that stays hidden', 'hidden', null, 3000],
])('the veil of %s is lifted in time', async (name, first, shownAt, liftedAt) => {
  visibility = first
  await runVeilScript(encodeURIComponent(name))
  if (shownAt !== null) {
    vi.advanceTimersByTime(shownAt)
    visibility = 'visible'
    document.dispatchEvent(new Event('visibilitychange'))
  }
  // Stops one millisecond short: for the window that shows later, 1140 - 1000 - 1 = 139 ms after
  // it is shown. The veil must still be there, and one more millisecond lifts it.
  vi.advanceTimersByTime(liftedAt - (shownAt ?? 0) - 1)
  expect(isLifted()).toBe(false)
  vi.advanceTimersByTime(1)
  expect(isLifted()).toBe(true)
})
