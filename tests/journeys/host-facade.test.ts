// The page's door to the desktop, in the real window: every operation has somebody who answers.
import { expect, test } from 'vitest'
import { journey } from './tools/app'
import { bundle } from './tools/bundle'

/** They end the page, take minutes, or open something in front of the person: other journeys do them. */
const LEFT_OUT = [
  'logout',
  'openExternal',
  'openPendingTab',
  'pickCodeFolder',
  'restartServer',
  'startInstall',
  'verdileLogin',
  'verdileSignup',
]
const ARGUMENTS = {
  ackUpdateJournal: [[]],
  listServerModels: ['http://127.0.0.1:9', ''],
  oauthConnect: [{}],
  publishWithApproval: [{}],
  saveSettings: ['VEKKO_TERMS_CONSENT=true'],
  verdileSetUserKey: ['vk-of-nobody'],
}

test('every operation is answered in time, and none throws', async () => {
  const facade = await bundle('renderer/platform/host/index.ts', 'facade')
  await journey('host facade', {}, async (app) => {
    await app.see('Sign in')
    const answers = await app.evaluate<Readonly<Record<string, unknown>>>(`(async () => {
      ${facade}
      const given = ${JSON.stringify(ARGUMENTS)}
      const leftOut = ${JSON.stringify(LEFT_OUT)}
      const answers = {}
      for (const [name, operation] of Object.entries(facade.host)) {
        if (typeof operation !== 'function' || leftOut.includes(name)) continue
        const args = given[name] ?? (name.startsWith('on') ? [() => {}] : [])
        const late = new Promise((resolve) => setTimeout(resolve, 30000, 'too late'))
        const answer = (async () => operation(...args))().catch((error) => 'threw: ' + error.message)
        const value = await Promise.race([answer, late])
        answers[name] = typeof value === 'function' ? 'a subscription' : (value ?? null)
      }
      return answers
    })()`)
    const silent = Object.entries(answers).filter(([, answer]) =>
      /^(threw|too late)/.test(`${answer}`),
    )
    expect(silent).toEqual([])
    expect(answers).toMatchObject({
      getPlatform: process.platform,
      readSettings: {},
      saveSettings: true,
      onInstallLog: 'a subscription',
      serverInfo: { running: false },
      verdileSetUserKey: { supported: true },
    })
  })
})
