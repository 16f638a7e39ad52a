/*
 * Stores a link, takes it at a fixed time, and checks that it can be taken only once.
 */
import { expect, test } from 'vitest'
import { takePendingSettingsPage } from './deep-link'

const AT = 1_000_000

function taken(link: unknown, now = AT) {
  // A string goes in as it is, so 'no record' is stored as text that is not JSON.
  sessionStorage.setItem(
    'vekko.settingsDeepLink',
    typeof link === 'string' ? link : JSON.stringify(link),
  )
  return takePendingSettingsPage(sessionStorage, now)
}

// Links last 600,000 ms, so one that is 660,000 ms old leads nowhere.
test.each([
  [
    { page: 'appearance', section: 'display', at: AT },
    { page: 'appearance', section: 'display' },
  ],
  [
    { page: 'appearance', section: 'branding', at: AT },
    { page: 'branding', section: null },
  ],
  [
    { page: 'appearance', section: 'attic', at: AT },
    { page: 'appearance', section: null },
  ],
  [{ page: 'agent', at: AT }, null],
  [{ page: 'branding', at: AT - 660_000 }, null],
  [{ page: 'branding' }, null],
  ['no record', null],
])('%j leads to %j', (link, page) => {
  expect(taken(link)).toEqual(page)
  expect(takePendingSettingsPage(sessionStorage, AT)).toBeNull()
})
