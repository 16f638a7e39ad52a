// People change their model's server, its key and its model in the settings, with the keyboard alone.
import { expect, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { startModelServer } from './tools/model-server'

/**
 * A limit on the Tab presses, so that a name the keyboard can't reach ends in an error and not in
 * an endless round.
 */
const MOST_STEPS = 60

/** Goes to what has this name as somebody without a mouse does. */
async function tabTo(app: JourneyApp, name: string): Promise<void> {
  const passed: string[] = []
  // Each miss adds one name, so the list counts the steps and also tells in the error where the
  // focus has been.
  while (passed.length < MOST_STEPS) {
    await app.press('Tab')
    const here = await app.evaluate<string>(
      `(({ ariaLabel, textContent }) => ariaLabel || textContent.trim())(document.activeElement)`,
    )
    if (here === name) return
    passed.push(here)
  }
  throw new Error(`No way leads to "${name}", only to ${passed.join(', ')}`)
}

async function ask(app: JourneyApp, question: string): Promise<void> {
  // Typing goes to the focused element, so the question waits until the composer has the focus.
  await app.see('.composer-frame textarea:focus')
  await app.type(question)
  await app.press('Enter')
}

test('what is changed in the settings answers the next message', async () => {
  let key = 'first-key'
  const before = await startModelServer()
  // The key is handed over as a function, so that a new value given to the variable later counts
  // for the running server too.
  const after = await startModelServer(() => key, 'large-model')
  await journey('change of provider', { isSetUp: true, ownModel: before }, async (app) => {
    await ask(app, 'Which bread keeps longest?')
    await app.see('That was question 1. – small-model')

    await tabTo(app, 'Settings')
    await app.press('Enter')
    // Its provider is tried first.
    await app.see('Edit API key')
    await tabTo(app, 'Edit API key')
    await app.press('Enter')
    await tabTo(app, 'Base URL')
    // Selects the old address, so that typing replaces it and doesn't add to it.
    await app.press('Control+a')
    await app.type(`${after}/v1`)
    await tabTo(app, 'OpenAI-compatible API key')
    await app.type(key)
    await app.press('Enter')
    await app.see('Test passed — provider, model, and credentials look good.')
    // The key has been typed and tested by now, and must not have got into the app's log.
    expect(app.log()).not.toContain(key)
    await app.press('Escape')
    await app.press('Escape')
    await app.notSee('LLM Providers')
    await app.click('.composer-frame textarea')
    await ask(app, 'And for a picnic?')
    await app.see('That was question 2. – large-model')

    // From here the server wants another key than the one saved, so the next question can't be
    // answered until the settings are changed.
    key = 'second-key'
    await ask(app, 'And toasted?')
    await tabTo(app, 'Open Settings')
    await app.press('Enter')
    await app.see('.secret [type=password]:focus')
    await app.type(key)
    await app.press('Enter')
    await app.notSee('LLM Providers')
    // The third question was typed only once: saving the new key is enough to bring its answer.
    await app.see('That was question 3. – large-model')
  })
})
