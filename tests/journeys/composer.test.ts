import { expect, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'

/** What needs a real caret, a real undo history and real line breaks. */

const FIELD = `document.querySelector('.composer-textarea')`

/** The text with its caret as a bar. */
const written = (app: JourneyApp) =>
  app.evaluate<string>(
    `(({ value, selectionStart: at }) => value.slice(0, at) + '|' + value.slice(at))(${FIELD})`,
  )
/** Whether the browser does with what is dragged there what it always does. */
const isLeftToBrowser = (app: JourneyApp, target: string, dragged: string) =>
  app.evaluate(`(() => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(${dragged})
    const event = { dataTransfer, bubbles: true, cancelable: true }
    return ${target}.dispatchEvent(new DragEvent('dragover', event))
  })()`)
const undo = (app: JourneyApp) => app.evaluate(`document.execCommand('undo')`)
const keys = async (app: JourneyApp, ...pressed: readonly string[]) => {
  for (const key of pressed) await app.press(key)
}

test('the composer knows code, and takes back what it wrote', () =>
  journey('composer', { isSetUp: true }, async (app) => {
    await expect.poll(() => app.evaluate(`document.activeElement === ${FIELD}`)).toBe(true)

    // A field takes words. A page would be replaced by what misses its place.
    expect(await isLeftToBrowser(app, FIELD, `'words', 'text/plain'`)).toBe(true)
    expect(await isLeftToBrowser(app, 'document.body', `'https://a.test', 'text/uri-list'`)).toBe(
      false,
    )
    expect(await isLeftToBrowser(app, FIELD, `new File([], 'a.txt')`)).toBe(false)

    await keys(app, '`', '`', '`', 'j', 's', 'Enter')
    expect(await written(app)).toBe('```js\n|\n```')
    await undo(app)
    expect(await written(app)).toBe('```js|')
    await keys(app, 'Enter', 'a', 'Enter', 'b')
    expect(await written(app)).toBe('```js\na\nb|\n```')
    await keys(app, 'Escape', 'c', 'ArrowUp')
    expect(await written(app)).toMatch(/^```js\na\nb\|\n```\nc$/)

    await app.press('Escape')
    await app.evaluate(`${FIELD}.setSelectionRange(99, 99)`)
    const line =
      'Check `the totals` against\tthe list and_a_name_that_has_no_place_to_break_in_it. 合計を確認。 '
    await app.type(`\n${Array.from({ length: 30 }, () => line).join('')}`)
    const marks = await app.evaluate<readonly unknown[]>(`(() => {
      const field = ${FIELD}, copy = document.querySelector('.composer-textarea-overlay')
      field.scrollTop = 120
      return new Promise(requestAnimationFrame).then(() => [
        field.offsetHeight, copy.scrollTop,
        copy.scrollHeight - field.scrollHeight, copy.clientWidth - field.clientWidth,
      ])
    })()`)
    expect(marks).toEqual([220, 120, 0, 0])

    const before = await app.evaluate<string>(`${FIELD}.value`)
    await expect
      .poll(() => app.evaluate(`localStorage.getItem('vekko.composerDrafts') ?? ''`))
      .toContain('the totals')
    await app.reload()
    await app.see('.composer-textarea')
    expect(await app.evaluate(`${FIELD}.value`)).toBe(before)

    // Below a block, the arrow keys lead through all lines of a long sentence.
    await app.evaluate(`${FIELD}.select()`)
    await app.type(`\`\`\`\na\n\`\`\`\n${line.repeat(3)}`)
    await app.press('ArrowUp')
    expect(await app.evaluate(`${FIELD}.selectionStart`)).toBeGreaterThan(line.length)

    // A log of thousands of lines can be sent, and taken up again, without a wait.
    const log = Array.from({ length: 4000 }, (_, line) => `${line} <ok> & done`).join('\n')
    await app.evaluate(`${FIELD}.select()`)
    await app.evaluate(
      `document.execCommand('insertHTML', false, ${JSON.stringify(log)}.replace(/</g, '&lt;'))`,
    )
    await app.press('Enter')
    await app.see('practice agent')
    await app.click('Edit and resend this message')
    await expect.poll(() => app.evaluate(`${FIELD}.value`)).toBe(log)
    await undo(app)
    expect(await app.evaluate(`${FIELD}.value`)).toBe('')
  }))
