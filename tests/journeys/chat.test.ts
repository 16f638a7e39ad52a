// A conversation as it is lived in: by keyboard, by ear, and while reading on in what came before.
import { expect, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'

const COMPOSER = '.composer-frame textarea'

async function write(app: JourneyApp, message: string): Promise<void> {
  await app.see(COMPOSER)
  await app.type(message)
  await app.press('Enter')
}

/** What a screen reader was told of the turn, in its order. */
const LISTEN = `(() => {
  const said = (window.said = [])
  const hear = () => {
    for (const region of document.querySelectorAll('.chat-main output, .chat-main [aria-live=polite]')) {
      const text = region.textContent.trim()
      if (text && !said.includes(text)) said.push(text)
    }
  }
  new MutationObserver(hear).observe(document.body, { subtree: true, childList: true, characterData: true })
})()`

test('by keyboard alone, and told as it goes', async () => {
  await journey(
    'chat by keyboard',
    { isSetUp: true, size: { width: 1000, height: 700 } },
    async (app) => {
      await app.click(COMPOSER)
      await app.evaluate(LISTEN)
      await write(app, '/scenario question')
      await app.see('By team')
      await app.see('.sidebar .is-asking')
      const heard = () => app.evaluate<readonly string[]>('window.said')
      // What it asks, and until when it waits.
      const question = expect.stringMatching(/^The agent is asking a question. How should I order/)
      await expect.poll(heard).toContainEqual(question)
      for (const key of ['Shift+Tab', 'Shift+Tab', '2']) await app.press(key)
      await app.see('Answered:')
      await app.notSee('.sidebar .is-asking')
      await app.see('Here is the report.')
      const said = await heard()
      expect(said.slice(0, 2)).toEqual(['Vekko is working on this task', question])
      await expect.poll(async () => (await heard()).at(-1)).toMatch(/^Worked for /)
    },
  )
})

/** What an office program gets of a whole answer. */
async function pasteAnswer(app: JourneyApp): Promise<{ text: string; colours: readonly string[] }> {
  await app.evaluate(`(() => {
    const answer = document.querySelector('.answer-turn .markdown-content')
    getSelection().selectAllChildren(answer)
    const keep = (event) => {
      event.preventDefault()
      const [html, text] = ['text/html', 'text/plain'].map((type) => event.clipboardData.getData(type))
      const colours = [...html.matchAll(/[" ](?:background-)?color: (.*?\\))/g)].map(([, colour]) => colour)
      window.pasted = { text, colours: [...new Set(colours)] }
    }
    addEventListener('paste', keep, { once: true })
  })()`)
  await app.press('Control+c')
  await app.click(COMPOSER)
  await app.press('Control+v')
  return app.evaluate('window.pasted')
}

test('who reads on is left in peace', async () => {
  await journey(
    'chat scrolling',
    { isSetUp: true, size: { width: 1200, height: 600 } },
    async (app) => {
      await app.click(COMPOSER)
      await write(app, '/scenario markdown')
      await app.see('Copy response')
      // White letters would be lost on white paper, and the names of buttons are no part of a text.
      const { text, colours } = await pasteAnswer(app)
      expect(colours).toEqual(['rgb(0, 0, 0)'])
      expect(text).not.toContain('Copy')
      const top = () => app.evaluate<number>(`document.querySelector('[data-scroll]').scrollTop`)
      const place = `[...document.querySelectorAll('.user-turn')].at(-1).getBoundingClientRect().top`
      const comesToTop = () =>
        expect.poll(() => app.evaluate<number>(`Math.round(${place})`)).toBe(72)

      // The next message goes to the top, with the answer below it.
      await write(app, '/scenario long')
      await app.see('Stop generation')
      await app.see('Working for')
      await comesToTop()

      await app.evaluate(`document.querySelector('[data-scroll]').dispatchEvent(
      new WheelEvent('wheel', { deltaY: -400, bubbles: true }))`)
      await app.evaluate(`document.querySelector('[data-scroll]').scrollTop = 100`)
      const isAnswered = `document.body.textContent.includes('All labels are checked.')`
      await expect.poll(() => app.evaluate(isAnswered)).toBe(true)
      expect(await top()).toBe(100)
      await app.click('Scroll to latest')
      await app.see('All labels are checked.')

      // One that waited goes there too, though the log above it folds meanwhile.
      await app.click(COMPOSER)
      await write(app, '/scenario long')
      await app.see('Working for')
      await write(app, 'Check the salt, too')
      await app.see('practice agent')
      await comesToTop()

      // The picture of what was made needs more room than there is, and takes none above it.
      await write(app, '/scenario page')
      const picture = `document.querySelector('.artifact-still-view')?.dataset.seen`
      await expect.poll(() => app.evaluate(picture)).toBe('true')
      await comesToTop()

      // The map leads to a turn, and keeps nobody there. It stands where the rail leaves room for it.
      await app.click('Collapse panel')
      await app.see('.chat-minimap__tick')
      const toFirst = `document.querySelector('.chat-minimap__tick').click()`
      await app.evaluate(toFirst)
      await expect.poll(top).toBeLessThan(50)
      await app.evaluate(toFirst)
      await app.evaluate(`{
        const box = document.querySelector('[data-scroll]')
        box.dispatchEvent(new WheelEvent('wheel', { deltaY: 400, bubbles: true }))
        box.scrollTo({ top: 500, behavior: 'smooth' })
      }`)
      await expect.poll(top).toBe(500)
    },
  )
})

test('a long file opens above the chat, which is where it was afterwards', async () => {
  await journey('chat file', { isSetUp: true, size: { width: 1200, height: 700 } }, async (app) => {
    await app.click(COMPOSER)
    await write(app, '/scenario table')
    await app.see('Worked for')
    await app.click('.chat-artifact-title')
    await app.see('2026-01-01')
    const scrollToEnd = `(() => {
      const file = document.querySelector('.viewer-text')
      file.scrollTop = file.scrollHeight
      const last = [...file.querySelectorAll('tr')].at(-1)
      return last.getBoundingClientRect().bottom < innerHeight && last.textContent
    })()`
    expect(await app.evaluate(scrollToEnd)).toMatch(/^2026-04-10/)
    await app.press('Escape')
    await app.notSee('.viewer-text')
    // The focus is back at what opened it.
    await app.click(COMPOSER)
    await write(app, 'Thanks')
    await app.see('without a model')
  })
})
