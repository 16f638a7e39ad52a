// Somebody writes in a page while other versions of it come: no letter is lost, or lands elsewhere.
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { servePage, type ServedPage } from '../benchmarks/tools/page'
import { compose } from './tools/compose'

let served: ServedPage
beforeAll(async () => {
  served = await servePage('live-edit-page')
})
afterAll(() => served?.close())

/**
 * The agent's versions replace this line, and the tests put it back before they compare.
 */
const HEADING = '<h1>Old</h1>'
const PAGE = `<!doctype html>
${HEADING}
<p>Buy now</p>
<table><tr><td>0</td><td>0</td></tr></table>`

/** Longer than a pause in which another version may take the page's place. */
const PAUSE_MS = 1500

/**
 * Opens a page of its own with the text in it and gives the hands of both writers: the person's
 * keys and presses, and the agent's versions. The tests that run several at once depend on sharing
 * nothing but the server.
 */
async function openPage() {
  const page = await served.open('open')
  const method = await page.context().newCDPSession(page)
  await page.evaluate(`open(${JSON.stringify(PAGE)})`)
  await page.getByText('Click any text').waitFor()
  // Measured once, before any version comes. pressBehind goes on using this place, so it suits
  // versions that leave the paragraph where it was.
  const box = await page.frameLocator('iframe').locator('p').boundingBox()
  let heading = HEADING
  return {
    page,
    // Looked up anew at every call, because a new version may bring another frame; one marked as
    // hidden is not the one people write in.
    frame: () => page.frameLocator('iframe:not([aria-hidden])'),
    /** Beside the last word. */
    pressBehind: () => box && page.mouse.click(box.x + box.width - 1, box.y + box.height / 2),
    keys: async (...pressed: readonly string[]) => {
      for (const key of pressed) await page.keyboard.press(key)
    },
    type: (text: string) => page.keyboard.type(text, { delay: 20 }),
    /** The agent's next version has another heading. Nobody waits for it. */
    agentWrites: async (next: string) => {
      // With void the page answers at once and does not hand back the promise, so the test can
      // type while the version is still coming. The heading is remembered because the next version
      // has to name the text it replaces.
      await page.evaluate(`void agentWrites(${JSON.stringify(heading)}, ${JSON.stringify(next)})`)
      heading = next
    },
    compose: (text: string) => compose(method, text),
    take: (text: string) => method.send('Input.insertText', { text }),
    draft: () => page.evaluate<string>('draft()'),
  }
}
type Hands = Awaited<ReturnType<typeof openPage>>

const NEW = '<h1>New</h1>'
/**
 * Goes through frame() and so finds the words in whichever frame is shown at that moment.
 */
const click = ({ frame }: Hands, text: string) => frame().getByText(text).last().click()

/** From when the caret stands behind "Buy now" to when it stands behind all that is written there then. */
const MOMENTS: Readonly<Record<string, (hands: Hands) => Promise<string>>> = {
  'between two keys': async ({ type, agentWrites }) => {
    await type(' or')
    await agentWrites(NEW)
    await type(' soon')
    return 'Buy now or soon'
  },
  'while a word is composed': async ({ compose, take, agentWrites }) => {
    // The first letters are still being composed when the version comes. The pause gives it time
    // to take the page's place, yet the word must be finished where it was begun.
    await compose('に')
    await agentWrites(NEW)
    await wait(PAUSE_MS)
    await compose('にほん')
    await take('日本')
    return 'Buy now日本'
  },
  'while a word is selected': async ({ keys, type, agentWrites }) => {
    // Selects "now", so that "later" has to replace it. If the selection were lost on the way, the
    // result would be "Buy nowlater".
    await keys('Control+Shift+ArrowLeft')
    await agentWrites(NEW)
    await wait(PAUSE_MS)
    await type('later')
    return 'Buy later'
  },
  'while all is gone, to be written anew': async ({ keys, type, agentWrites }) => {
    await keys('Control+a', 'Delete')
    await agentWrites(NEW)
    await wait(PAUSE_MS)
    await type('Come again')
    return 'Come again'
  },
  'before and after something is pasted': async ({ keys, agentWrites }) => {
    // The paragraph is copied whole, and End drops the selection. Two pastes around two versions
    // must then give its words three times.
    await keys('Control+a', 'Control+c', 'End')
    await agentWrites(NEW)
    await keys('Control+v')
    await wait(PAUSE_MS)
    await agentWrites('<h1>Newer</h1>')
    await keys('Control+v')
    return 'Buy nowBuy nowBuy now'
  },
  'twice in a row': async ({ type, agentWrites }) => {
    await agentWrites(NEW)
    await agentWrites('<h1>Newer</h1>')
    await type(' or')
    await wait(PAUSE_MS)
    await type(' soon')
    return 'Buy now or soon'
  },
  'with more above': async ({ type, agentWrites }) => {
    // The paragraph is now the third one, and a "0" like those in the table stands above it, so
    // neither its number nor a similar text is enough to find the place again.
    await agentWrites(`${NEW}<p>Bread</p><p>0</p>`)
    await wait(PAUSE_MS)
    await type(' or soon')
    return 'Buy now or soon'
  },
}

test('whoever writes in a page goes on with it when another version comes', async () => {
  const written: Record<string, string> = {}
  const wanted: Record<string, string> = {}
  const tryMoment = async (moment: string) => {
    const hands = await openPage()
    await click(hands, 'now')
    await hands.keys('End')
    // For "between two keys" this expects the paragraph "Buy now or soon!" with all the rest
    // unchanged. The last sign is typed after a pause and shows where the caret stands in the end.
    wanted[moment] = PAGE.replace('Buy now', `${await MOMENTS[moment]?.(hands)}!`)
    await wait(PAUSE_MS)
    await hands.type('!')
    await hands.frame().getByText('New').waitFor()
    // The heading differs from moment to moment, so its whole line is put back to the first one.
    // That also takes away the paragraphs which "with more above" adds in the same line.
    written[moment] = (await hands.draft()).replace(/<h1>New.*/, HEADING)
    await hands.page.close()
  }
  await Promise.all(Object.keys(MOMENTS).map(tryMoment))
  // Compared all together, so a failure shows by name every moment that went wrong.
  expect(written).toEqual(wanted)
})

const LETTERS = 'a b c d e f g h i j k l'.split(' ')
/** A version takes the page's place so soon after it has come, or a little earlier. */
const LONGEST_MS = 60
/** Nobody's hand is there sooner. */
const TO_KEYS_MS = 100

test('and when it comes in the very moment of a press or of a key', async () => {
  const write = async (isPressed: boolean) => {
    const hands = await openPage()
    await click(hands, 'now')
    await hands.keys('End')
    for (const [round, letter] of LETTERS.entries()) {
      // Lets the version of the round before settle, so that a letter meets one change at a time.
      await wait(PAUSE_MS)
      await hands.agentWrites(`<h1>New ${round}</h1>`)
      // The wait grows by 5 ms a round, from 0 to 55 ms, so the letters fall at twelve different
      // points around the change.
      await wait((round * LONGEST_MS) / LETTERS.length)
      if (isPressed) {
        await hands.pressBehind()
        await wait(TO_KEYS_MS)
      }
      await hands.type(letter)
    }
    // The letters must stand there complete and in order; a lost or misplaced one breaks the row.
    expect(await hands.draft()).toContain(`<p>Buy now${LETTERS.join('')}</p>`)
    await hands.page.close()
  }
  await Promise.all([write(true), write(false)])
})

test('in the source, both hands write around the caret, and an undo takes back nothing else', async () => {
  const hands = await openPage()
  const { page, type, agentWrites, draft } = hands
  const source = page.getByLabel('Edit index.html')
  const caretBehind = (word: string) =>
    source.evaluate((field: HTMLTextAreaElement, text) => {
      // Puts the caret straight behind the first place where the word is found; for "<td>0" that
      // is the first cell.
      const at = field.value.indexOf(text) + text.length
      field.focus()
      field.setSelectionRange(at, at)
    }, word)
  await click(hands, 'now')
  await hands.keys('End')
  // This is the change that the undo further down has to take back, made in the page before the
  // source is opened.
  await type('!')
  await page.getByText('Source code').click()
  await caretBehind('<td>0')
  await type('1')
  await agentWrites('<h1>Newer</h1>')
  await expect.poll(() => source.inputValue()).toContain('Newer')
  await hands.compose('に')
  // This version comes in the middle of composing, so the text before the caret changes its length
  // while the word is unfinished.
  await agentWrites('<h1>Newest of all</h1>')
  await hands.compose('にほ')
  await hands.take('日本')
  await type('2')
  await page.getByRole('button', { name: /^Undo the change/ }).click()
  // The "!" is gone, while the agent's last heading and the cell written by hand, "01日本2", have
  // both outlived the undo. Field and draft must agree on it.
  const both = PAGE.replace(HEADING, '<h1>Newest of all</h1>').replace('<td>0', '<td>01日本2')
  await expect.poll(() => source.inputValue()).toBe(both)
  expect(await draft()).toBe(both)
  await page.close()
})
