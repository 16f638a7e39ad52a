// Somebody dictates, and then talks to the agent while their hands are busy: it asks, and calls them back.
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { temporaryFolder } from './tools/hosted'
import { browserWithMicrophone } from './tools/microphone'

/**
 * An answered question keeps its card, so the selector leaves those out and finds the one that
 * still waits.
 */
const QUESTION = '.chat-card-shell.ask:not(.is-answered)'
const LAUNCHER = '.launcher button'
const PROMISE = 'will call you back'
/** Longer than the agent stays on the line once it has work to do. */
const THINKS_MS = 10_000

interface Trial {
  /** How many sessions are open. */
  readonly open: number
  /** What people were told last. */
  readonly said: readonly string[]
}

/**
 * The request is source text that is put into the script, not an object. With the default it is a
 * plain GET that only reads the trial.
 */
const trial = (app: JourneyApp, request = '{}') =>
  app.evaluate<Trial>(`fetch(
    \`http://127.0.0.1:\${vekkotron.serverPort}/api/v1/voice/trial\`, ${request},
  ).then((answer) => answer.json())`)

/** Says what the practice voice takes the next phrases for, and how it behaves. */
function wish(app: JourneyApp, wishes: object): Promise<Trial> {
  // Encoded twice: once into the JSON that is sent, and once more into a string literal for the
  // script. { says: ['By team'] } arrives there as "{\"says\":[\"By team\"]}".
  const body = JSON.stringify(JSON.stringify(wishes))
  return trial(
    app,
    `{ method: 'PUT', headers: { 'Content-Type': 'application/json' }, body: ${body} }`,
  )
}
const say = (app: JourneyApp, ...says: readonly string[]) => wish(app, { says })

/**
 * Looks through all that was said last and not just its final phrase, and waits up to a minute, as
 * the agent may have to finish its work first.
 */
const hear = (app: JourneyApp, words: string) =>
  expect.poll(async () => (await trial(app)).said.join('\n'), { timeout: 60_000 }).toContain(words)

test('people talk to the agent, which goes on alone and calls them back', async () => {
  const folder = await temporaryFolder()
  const env = { BRISEL_BROWSER: browserWithMicrophone(folder), BRISEL_TRIAL_VOICE: '1' }
  const size = { width: 1200, height: 800 }
  await journey('voice', { isSetUp: true, size, env }, async (app) => {
    const draft = () => app.evaluate(`document.querySelector('#root textarea').value`)
    await app.type('Please: ')
    await say(app, 'Order twelve loaves')
    await app.click('.dictate')
    await expect.poll(draft).toBe('Please: Order twelve loaves')
    // The dictated words are one step to undo: what was typed before them stays, and redoing
    // brings them back whole.
    await app.press('Control+z')
    expect(await draft()).toBe('Please: ')
    await app.press('Control+Shift+z')
    await app.type(' of rye')
    await app.press('Control+k')
    // Once the search has opened, no voice session may be left open behind it.
    await expect.poll(async () => (await trial(app)).open).toBe(0)
    await app.press('Escape')
    // The search gives the keyboard back once it has gone.
    const isWriting = () => app.evaluate(`document.activeElement?.matches('#root textarea')`)
    // An Enter that came earlier would not reach the composer, and the message would not be sent.
    await expect.poll(isWriting).toBe(true)
    await app.press('Enter')
    await app.see('Please: Order twelve loaves of rye')

    await say(app, '/scenario choices')
    await app.click(LAUNCHER)
    await hear(app, 'Which of these should be on the summer menu?')
    await say(app, '/scenario question')
    await hear(app, 'How should I order the report')
    // Nobody presses the launcher after this pause, so the answer has to get through although the
    // question has waited longer than the agent stays on the line with work to do.
    await pause(THINKS_MS)
    await say(app, 'By team')
    await hear(app, 'finished "/scenario question"')

    await say(app, 'Great, thanks, bye')
    // The choices from the first request are still unanswered at the goodbye, so there is
    // something left to call back about.
    await app.see(PROMISE)
    await say(app)
    await app.click(LAUNCHER)
    await app.see('Listening')
    // The call is to end without the person's doing, and the refusal is expected later, when the
    // answered card gives the agent a reason to call.
    await wish(app, { says: [], drop: true, refusal: 'There is no line.' })
    await app.see('The call ended.')
    await app.see(PROMISE)
    await app.click('/scenario choices')
    await app.click('Seeded loaf')
    await app.click(`${QUESTION} .btn.primary`)
    await app.see('There is no line.')
    await say(app)
    // The launcher is not pressed here either: the call has to come from the app once the line is
    // there again.
    await hear(app, 'finished "/scenario choices"')

    // Rejects as a browser does when somebody denies it the microphone.
    await app.evaluate(`navigator.mediaDevices.getUserMedia = () =>
      Promise.reject(new DOMException('No', 'NotAllowedError'))`)
    await app.click('Settings')
    await app.click('End call')
    await app.press('Escape')
    await app.click(LAUNCHER)
    await app.see('Allow the microphone')
    // A call that failed for want of a microphone must not leave a session open on the server.
    expect((await trial(app)).open).toBe(0)
  })
})
