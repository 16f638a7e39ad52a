// One desktop, two people and two organisations: none finds what another one left behind.
import { writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, test } from 'vitest'
import { organizationId } from '../../stand-ins/hosted-service/accounts'
import { journey, type JourneyApp } from './tools/app'
import { startHosted } from './tools/hosted'

/** The person's browser, in which whoever is named signs in at once. */
async function surroundings() {
  const { url, folder } = await startHosted()
  return {
    env: { QUORL_API_HOST: url, PATH: folder + delimiter + process.env.PATH },
    expect(account: string) {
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
  await expect.poll(() => stored(app)).toContain(draft)
}

async function expectNothingOf(app: JourneyApp, traces: RegExp): Promise<void> {
  await app.see('No tasks yet')
  await app.see('Create slides')
  expect(
    await app.evaluate(`document.body.innerText + ${JSON.stringify('\n')} +
    [...document.querySelectorAll('textarea')].map(({ value }) => value)`),
  ).not.toMatch(traces)
  expect(await stored(app)).not.toMatch(traces)
}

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
    await begin(app, 'A secret recipe')

    await app.click('.user-menu')
    await app.click('Harbour Market')
    await expect
      .poll(() => app.evaluate('vekkotron.accountSession.organizationId'))
      .toBe(organizationId('harbour-market'))
    await expectNothingOf(app, /Rye for Monday|secret recipe/)
    await begin(app, 'Stalls by the water')

    await app.click('.user-menu')
    await app.click('Logout')
    await app.click('Sign out')
    await app.see('Get started')
    person.expect('jonas')
    await app.click('Sign in')
    await app.see('Jonas Falk')
    await expectNothingOf(app, /Rye for Monday|secret recipe|Stalls by the water/)
  })
})
