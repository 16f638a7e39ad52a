// Somebody dictates, calls, gives the agent work aloud, answers it, falls silent, and is called back.
import { expect, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { temporaryFolder } from './tools/hosted'
import { browserWithMicrophone } from './tools/microphone'

const QUESTION = '.chat-card-shell.ask:not(.is-answered)'
const LAUNCHER = '.launcher button'

/** Says what the practice voice takes the next phrases for, and answers how many sessions are open. */
async function wish(app: JourneyApp, wishes: object): Promise<number> {
  const body = JSON.stringify(JSON.stringify(wishes))
  const { open } = await app.evaluate<{ open: number }>(`fetch(
    \`http://127.0.0.1:\${vekkotron.serverPort}/api/v1/voice/trial\`,
    { method: 'PUT', headers: { 'Content-Type': 'application/json' }, body: ${body} },
  ).then((answer) => answer.json())`)
  return open
}
const say = (app: JourneyApp, ...says: readonly string[]) => wish(app, { says })

test('people talk to the agent, which goes on alone and calls them back', async () => {
  const folder = await temporaryFolder()
  const env = { BRISEL_BROWSER: browserWithMicrophone(folder), BRISEL_TRIAL_VOICE: '1' }
  const size = { width: 1200, height: 800 }
  await journey('voice', { isSetUp: true, size, env }, async (app) => {
    await say(app, 'Order twelve loaves')
    await app.click('.dictate')
    const draft = () => app.evaluate(`document.querySelector('#root textarea').value`)
    await expect.poll(draft).toBe('Order twelve loaves')
    await app.type(' of rye')
    await app.press('Enter')
    await app.see('Order twelve loaves of rye')

    await say(app, '/scenario question')
    await app.click(LAUNCHER)
    await app.see('How should I order the report')
    await say(app, 'By team')
    await app.see('By team it is')
    await say(app, '/scenario choices')
    await app.see('Which of these should be on the summer menu?')
    await app.see('will call you back')
    expect(await say(app)).toBe(0)

    await app.click('Seeded loaf')
    await app.click(`${QUESTION} .btn.primary`)
    await app.see('Mute and end the call')
    await wish(app, { drop: true })
    await app.see('The call ended.')

    await app.evaluate(`navigator.mediaDevices.getUserMedia = () =>
      Promise.reject(new DOMException('No', 'NotAllowedError'))`)
    await app.click(LAUNCHER)
    await app.see('Allow the microphone')
    expect(await say(app)).toBe(0)
  })
})
