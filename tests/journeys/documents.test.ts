// A document as people live with it: written with the agent, taken back, restored, and never lost.
import { rm } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { accessFaults } from './tools/accessibility'
import { journey, type JourneyApp, startApp } from './tools/app'

/** By then the desktop has what the page keeps. */
const TYPED_MS = 700

const CARD = 'Open doc: Why Team customers left in July'
const FIRST = 'Team is the one plan where more customers left'

async function openWrittenDoc(app: JourneyApp): Promise<void> {
  await app.type('/scenario doc')
  await app.press('Enter')
  // It opens by itself while the agent writes it.
  await app.see('.doc')
  await app.see('What we could change')
}

const textOf = (app: JourneyApp, selector: string) =>
  app.evaluate<string>(`document.querySelector('${selector}')?.textContent ?? ''`)

/** A picture, dragged onto the page from a folder. */
const DROP_PICTURE = `(async () => {
  const canvas = new OffscreenCanvas(40, 20)
  canvas.getContext('2d').fillRect(0, 0, 40, 20)
  const file = new File([await canvas.convertToBlob()], 'Seats.png', { type: 'image/png' })
  const dataTransfer = new DataTransfer()
  dataTransfer.items.add(file)
  const page = document.querySelector('.doc-page')
  page.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }))
})()`

const PICTURE_IS_SHOWN = `document.querySelector('.doc-image img')?.naturalWidth === 40`

test('a report is written together with the agent, and every change can be taken back', async () => {
  await journey('a report', { isSetUp: true, size: { width: 1200, height: 900 } }, async (app) => {
    await openWrittenDoc(app)
    await app.see('The note is open beside the chat.')

    // What a table says, its chart draws.
    await app.see('.chart-drawing')
    await app.click('.doc-table td.is-number .doc-editable')
    await app.press('Control+a')
    await app.type('44')
    await app.press('Enter')
    await expect.poll(() => textOf(app, '.chart-drawing')).toContain('44')

    await app.click(FIRST)
    await app.press('End')
    await app.press('Enter')
    await app.type('## What they say')
    await app.press('Enter')
    await app.type('Most are **small** teams.')
    await app.see('.doc-text--heading')
    await app.evaluate(DROP_PICTURE)
    await expect.poll(() => app.evaluate(PICTURE_IS_SHOWN)).toBe(true)

    await app.click('Most are')
    for (let at = 0; at < 12; at += 1) {
      await app.press('Control+z')
      await wait(60)
    }
    await app.notSee('Most are')
    await app.see(FIRST)
    for (let at = 0; at < 12; at += 1) {
      await app.press('Control+Shift+z')
      await wait(60)
    }
    await app.see('What they say')

    // The agent hears what it is asked about, and the chat shows it.
    await app.click('Most are')
    await app.press('Home')
    await app.press('Shift+End')
    await app.click('Edit with agent')
    await app.type('Say how many')
    await app.press('Enter')
    await app.see('.chat-main blockquote')

    await app.click('Add tab')
    await app.type('Interviews')
    await app.press('Enter')
    await app.click('Expand')
    await app.see('.doc-tabs')
    expect(await accessFaults(app)).toEqual([])

    await app.click('Export')
    await app.click('Copy as Markdown')
    await app.see('Copied as Markdown')
  })
})

test('a document is closed, opened and written in by key', async () => {
  await journey('by key', { isSetUp: true, size: { width: 1200, height: 800 } }, async (app) => {
    await openWrittenDoc(app)
    const press = async (name: string) => {
      await app.evaluate(`document.querySelector('[aria-label="${name}"]').focus()`)
      await app.press('Enter')
    }
    await press('Close doc')
    await app.notSee('.doc')
    await app.type('Thanks')
    expect(await app.evaluate(`document.querySelector('.composer-textarea').value`)).toBe('Thanks')
    await press(CARD)
    await app.see('.doc-editable:focus')
    await press(CARD)
    await app.see('.doc-editable:focus')
    await app.type('By key: ')
    await app.see('By key: ')
  })
})

test('an earlier version can be looked at, brought back, and left again', async () => {
  await journey('versions', { isSetUp: true, size: { width: 1200, height: 800 } }, async (app) => {
    await openWrittenDoc(app)
    await app.click(FIRST)
    await app.press('End')
    await app.type(' Mostly small ones.')
    await wait(700)
    await app.click('Version history')
    await app.see('Pick a version to look at it before restoring.')
    await app.press('ArrowDown')
    await app.press('ArrowDown')
    await app.press('Enter')
    await app.see('Changed since this version')
    await app.notSee('Mostly small ones.')
    await app.click('Restore this version')
    await app.see('Restore this version?')
    await app.press('Enter')
    await app.see('Restored the version from')
    await app.notSee('Mostly small ones.')
    await app.click('Undo')
    await app.see('Mostly small ones.')
  })
})

test('from the library a document fills the window, with what people say about it', async () => {
  await journey(
    'a commented document',
    { isSetUp: true, size: { width: 1200, height: 800 } },
    async (app) => {
      await openWrittenDoc(app)
      await app.click('Live Artifacts')
      await app.click('Why Team customers left in July')
      await app.click('Comments')
      await app.click(FIRST)
      await app.type('Is that from the notes?')
      await app.press('Enter')
      await app.see('.doc-block.is-commented')
      await app.click('Address with agent')
      await app.see('Sent to the chat.')
      await app.click('Ask for a change')
      await app.type('/scenario hello')
      await app.press('Enter')
      // What is asked here is answered here.
      await expect.poll(() => textOf(app, '.quick .reply')).toContain('Hello!')

      await app.click('Edit')
      await app.click(FIRST)
      await app.press('End')
      await app.press('Enter')
      await app.type('/')
      await app.see('[role="listbox"]')
      // Escape closes what is on top alone.
      await app.press('Escape')
      await app.notSee('[role="listbox"]')
      await app.type('quote')
      await app.see('/quote')
      expect(await accessFaults(app)).toEqual([])
      // It closes the menu that the name of a block has opened, and then the document.
      await app.press('Escape')
      await app.press('Escape')
      await app.notSee('.doc')
    },
  )
})

test('what was typed last is there after a power cut', async () => {
  const size = { width: 1200, height: 800 }
  const first = await startApp({ isSetUp: true, size })
  onTestFinished(() => rm(first.home, { recursive: true, force: true, maxRetries: 5 }))
  await openWrittenDoc(first)
  await first.click(FIRST)
  await first.press('End')
  await first.type(' Half a wor')
  await wait(TYPED_MS)
  await first.crash()
  await journey('after a power cut', { size, home: first.home }, async (app) => {
    await app.click('/scenario doc')
    await app.click(CARD)
    await app.see('Half a wor')
  })
})
