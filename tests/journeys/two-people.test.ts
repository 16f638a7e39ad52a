// One desktop, two people and two organisations: none finds what another one left behind.
import { readdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startDisplay } from '../../shell/os/testing'
import { organizationId } from '../../stand-ins/hosted-service/accounts'
import { journey, type JourneyApp } from './tools/app'
import { startHosted } from './tools/hosted'

/** What the organisations' icons are painted in. */
const BAKERY_RED = 0xff_c2_57_1b
const HARBOUR_BLUE = 0xff_2f_5f_c4

/** The person's browser, in which whoever is named signs in at once. */
async function surroundings() {
  const { url, folder, authorities } = await startHosted()
  // Names in /proc that are no process ids become NaN and are dropped. The folder is read at each
  // call, so an app that was started later is found too.
  const processes = () => readdirSync('/proc').map(Number).filter(Boolean)
  const display = await startDisplay(processes)
  onTestFinished(display.end)
  return {
    env: {
      QUORL_API_HOST: url,
      NODE_EXTRA_CA_CERTS: authorities,
      PATH: folder + delimiter + process.env.PATH,
      DISPLAY: display.name,
    },
    /** Which organisation the app's window shows in the taskbar. */
    icon: () => {
      // The test does not know which process owns the window, so it asks for an icon at each id,
      // and those without one add nothing.
      const points = processes().flatMap((window) => display.icon(window) ?? [])
      if (points.includes(BAKERY_RED)) return 'Nordlicht Bakery'
      // Without an icon this gives false and not 'none', so waiting for 'none' cannot succeed
      // before an icon is there at all.
      return points.includes(HARBOUR_BLUE) ? 'Harbour Market' : points.length > 0 && 'none'
    },
    expect(account: string) {
      // This program is found as xdg-open before the system's own, as its folder stands first in
      // PATH. It takes the address that the app opens, adds the account to the query and posts
      // that as a form. A later call overwrites it, and the next sign-in is somebody else's.
      const program = `#!${process.execPath}
const { origin, pathname, searchParams } = new URL(process.argv[2])
searchParams.set('account', '${account}')
fetch(origin + pathname, { method: 'POST', body: searchParams })
`
      writeFileSync(join(folder, 'xdg-open'), program, { mode: 0o755 })
    },
  }
}

const stored = (app: JourneyApp) => app.evaluate<string>('JSON.stringify(localStorage)')

async function begin(app: JourneyApp, draft: string): Promise<void> {
  await app.see('Create slides')
  // Nobody has to press there, and the examples may just be moving it.
  await app.see('.composer-textarea:focus')
  await app.type(draft)
  // The draft must have reached the storage before the test goes on. Otherwise a later search for
  // traces could succeed merely because nothing had been kept yet.
  await expect.poll(() => stored(app)).toContain(draft)
}

/**
 * Waits for the empty task list and the examples first, as a page that is not drawn yet would show
 * no traces either.
 */
async function expectNothingOf(app: JourneyApp, traces: RegExp): Promise<void> {
  await app.see('No tasks yet')
  await app.see('Create slides')
  // The text of a page leaves out what is typed in its fields, so their values are added behind
  // it.
  expect(
    await app.evaluate(`document.body.innerText + ${JSON.stringify('\n')} +
    [...document.querySelectorAll('textarea')].map(({ value }) => value)`),
  ).not.toMatch(traces)
  expect(await stored(app)).not.toMatch(traces)
}

// Leaves a sent task, a running one and an unsent draft in the first organisation, then looks for
// them in the second, and for the traces of both after another person has signed in.
test('a change of organisation, and then of the person', async () => {
  const person = await surroundings()
  await journey('two people', { env: person.env }, async (app) => {
    person.expect('mira')
    await app.click('Sign in')
    await app.see('Choose an organization')
    await app.click('Continue')
    await begin(app, 'Rye for Monday')
    await app.press('Enter')
    await app.see('practice agent')
    await app.press('Control+n')
    await begin(app, '/scenario long')
    await app.press('Enter')
    // The task has to be running when the organisation changes, or the app would have nothing to
    // ask about stopping.
    await app.see('[aria-label="Stop generation"]')
    await app.press('Control+n')
    await begin(app, 'A secret recipe')
    await expect.poll(person.icon).toBe('Nordlicht Bakery')

    await app.click('.user-menu')
    await app.click('Harbour Market')
    await app.see('Stop 1 running task and change organization?')
    await app.click('.btn.danger-solid')
    // The old organisation may stand there for a moment after the press, so its traces are looked
    // for only once the session has changed.
    await expect
      .poll(() => app.evaluate('vekkotron.accountSession.organizationId'))
      .toBe(organizationId('harbour-market'))
    await expectNothingOf(app, /Rye for Monday|secret recipe/)
    await begin(app, 'Stalls by the water')
    await expect.poll(person.icon).toBe('Harbour Market')

    await app.click('.user-menu')
    await app.click('Logout')
    await app.click('Sign out')
    await app.see('Get started')
    await expect.poll(person.icon).toBe('none')
    person.expect('jonas')
    await app.click('Sign in')
    await app.see('Jonas Falk')
    await expectNothingOf(app, /Rye for Monday|secret recipe|Stalls by the water/)
  })
})
