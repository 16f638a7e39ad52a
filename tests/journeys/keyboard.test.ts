/*
 * Walks through the app without a mouse and checks after the steps which control has the focus.
 * The page itself is asked for the name of its focused element; Tab is pressed until the wanted
 * name comes, and after a press the name is polled, because the focus may move a little later. The
 * second test sends the events of a press into the page instead of a key and expects both a spoken
 * message and an unmoved focus.
 */
import { expect, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'

const NAME = `(document.activeElement?.ariaLabel ?? document.activeElement?.innerText ?? '').trim()`

/** Goes on with Tab until a control of this name has the focus. */
async function tabTo(app: JourneyApp, name: string): Promise<void> {
  // The name is read before Tab is pressed, so a control that already has the focus costs no step.
  // The limit turns a control out of reach into an error with its name.
  for (let steps = 0; steps < 80; steps += 1) {
    if ((await app.evaluate(NAME)) === name) return
    await app.press('Tab')
  }
  throw new Error(`Tab never comes to "${name}"`)
}

const expectAt = (app: JourneyApp, name: string) => expect.poll(() => app.evaluate(NAME)).toBe(name)

async function send(app: JourneyApp, text: string): Promise<void> {
  await app.press('Control+n')
  await app.see('[placeholder^="Hi"]')
  await app.type(text)
  await app.press('Enter')
  await app.see('Copy response')
}

test('whoever never touches the mouse is never without a place', () =>
  journey('by keyboard alone', { isSetUp: true }, async (app) => {
    // With three tasks the middle one has a neighbour on either side, so the last check can tell
    // which of them takes the focus once Two is gone.
    for (const name of ['One', 'Two', 'Three']) await send(app, `/scenario hello ${name}`)

    await tabTo(app, 'Collapse panel')
    await app.press('Enter')
    await expectAt(app, 'Expand panel')
    await app.press('Enter')
    await expectAt(app, 'Collapse panel')

    await tabTo(app, 'View all →')
    await app.press('Enter')
    await app.see('Search tasks')
    await tabTo(app, 'Actions for /scenario hello Two')
    await app.press('Enter')
    await expectAt(app, 'Move to project…')
    await app.press('End')
    await app.press('Enter')
    await app.see('.modal')
    await app.press('Enter')
    await app.notSee('Actions for /scenario hello Two')
    await expectAt(app, '/scenario hello One')
  }))

/** A screen reader's press: the events of a mouse, which count no clicks. */
const PRESS = `(() => {
  const button = document.activeElement
  for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']) {
    button.dispatchEvent(new MouseEvent(type, { bubbles: true, detail: 0 }))
  }
})()`

test('whoever hears the page learns which screen came, and stays where they pressed', () =>
  journey('by screen reader', { isSetUp: true }, async (app) => {
    await tabTo(app, 'Memories')
    await app.evaluate(PRESS)
    const heard = `[...document.querySelectorAll('output')].map((output) => output.textContent)`
    await expect.poll(() => app.evaluate(heard)).toContain('Memories')
    await expectAt(app, 'Memories')
  }))
