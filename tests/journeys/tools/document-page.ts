import type { CDPSession, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect } from 'vitest'
import { servePage, type ServedPage } from '../../benchmarks/tools/page'
import { compose } from './compose'

type Place = readonly [text: string, offset: number]

/** A document in a real browser for each test of a file, and the hands of a person on it. */
export function documentPage() {
  let served: ServedPage
  let page: Page
  let method: CDPSession

  beforeAll(async () => {
    served = await servePage('document-page')
  })
  afterAll(() => served?.close())
  beforeEach(async () => {
    page = await served.open('blocksOf')
    method = await page.context().newCDPSession(page)
  })
  afterEach(() => page.close())

  const evaluate = <Result>(source: string) => page.evaluate<Result>(source)
  const locator = (...wanted: Parameters<Page['locator']>) => page.locator(...wanted)

  /** What the server has of the document, a line a block. */
  const saved = () =>
    evaluate<
      readonly string[]
    >(`server.doc.tabs[0].blocks.map(({ type, text = '', level, indent }) =>
      [type, level ?? (indent || ''), ' ', text].join(''))`)

  /** Where a text stands in the window, so many characters into it. */
  const placeOf = (...[text, offset]: Place) =>
    evaluate<readonly [number, number]>(`(() => {
      const walker = document.createTreeWalker(document.querySelector('.doc-page'), NodeFilter.SHOW_TEXT)
      while (walker.nextNode()) {
        const at = walker.currentNode.data.indexOf(${JSON.stringify(text)})
        if (at < 0) continue
        const range = document.createRange()
        range.setStart(walker.currentNode, at + ${offset})
        const { x, y, height } = range.getBoundingClientRect()
        return [x, y + height / 2]
      }
    })()`)

  return {
    evaluate,
    locator,
    saved,
    expectSaved: (...lines: readonly string[]) => expect.poll(saved).toEqual(lines),
    open: async (markdown: string) => {
      await evaluate(`open(${JSON.stringify(markdown)})`)
      await locator('.doc-page').waitFor()
    },
    keys: async (...pressed: readonly string[]) => {
      for (const key of pressed) await page.keyboard.press(key)
    },
    /** As keyboards of phones send it: what it does, and not which key it is. */
    phoneKey: (does: 'insertNewline' | 'deleteBackward') =>
      method.send('Input.dispatchKeyEvent', {
        type: 'rawKeyDown',
        key: 'Unidentified',
        windowsVirtualKeyCode: 229,
        commands: [does],
      }),
    /** @param delay between two keys, as a person needs it */
    type: (text: string, delay = 0) => page.keyboard.type(text, { delay }),
    click: async (text: string, offset = 0, clickCount = 1) =>
      page.mouse.click(...(await placeOf(text, offset)), { clickCount }),
    openMenu: async (...at: Place) =>
      page.mouse.click(...(await placeOf(...at)), { button: 'right' }),
    drag: async (from: Place, to: Place) => {
      await page.mouse.move(...(await placeOf(...from)))
      await page.mouse.down()
      await page.mouse.move(...(await placeOf(...to)), { steps: 6 })
      await page.mouse.up()
    },
    /** What somebody hears who cannot see where the focus is. */
    focusedName: () => evaluate<string | null>('document.activeElement.ariaLabel'),
    selected: () => evaluate<string>('getSelection().toString()'),
    compose: (text: string) => compose(method, text),
    /** Ends a composition with these words. */
    take: (text: string) => method.send('Input.insertText', { text }),
    paste: (html: string, text = '') =>
      evaluate(`(() => {
        const data = new DataTransfer()
        data.setData('text/html', ${JSON.stringify(html)})
        data.setData('text/plain', ${JSON.stringify(text)})
        const event = new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true })
        document.activeElement.dispatchEvent(event)
      })()`),
    agentWrites: (block: number, text: string) =>
      evaluate(`server.change([{ op: 'update', id: server.doc.tabs[0].blocks[${block}].id,
        set: { text: ${JSON.stringify(text)} } }], 'agent')`),
  }
}
