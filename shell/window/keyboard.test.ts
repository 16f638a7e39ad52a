import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestWindow, type TestWindow } from '../test-window'
import type { ProtocolSession, View, ViewInput } from '../types'

const FIELD = `data:text/html,<input id=field autofocus><select id=list><option>a<option>b</select>`

let opened: TestWindow
let app: View
let tab: View

beforeAll(async () => {
  opened = await openTestWindow({
    pages: { '/': '<textarea id=composer autofocus></textarea><button id=send>Send</button>' },
    source: '',
    values: () => null,
  })
  app = opened.window.main
  await app.load('http://app.localhost/')
  await opened.window.focus()
  const partition = opened.shell.partition('tab', { persistent: false })
  tab = await opened.window.addView({ partition }, null)
  await tab.load(FIELD)
})
afterAll(() => opened.end())

const describe = (key: string) => ({
  key,
  code: `Key${key.toUpperCase()}`,
  windowsVirtualKeyCode: key.toUpperCase().charCodeAt(0),
})

/** Without an announcement a key goes where the focus is, as one of the person's does. */
async function typeAsPerson(text: string) {
  const keyboard = app.protocol()
  for (const key of text) {
    const event = describe(key)
    // The answer gets lost where the focus moves at that moment.
    void keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', ...event, text: key })
    void keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...event })
    await sleep(35)
  }
}

async function typeAsProgram(view: View, text: string) {
  const input = await view.openInput()
  if (!input) throw new Error('Somebody else has the input')
  expect(await view.openInput()).toBeNull()
  const frame = await view.frameOf('document.activeElement')
  if (frame) await input.admit(frame.frameId)
  for (const key of text) {
    await input.send('Input.dispatchKeyEvent', { type: 'keyDown', ...describe(key), text: key })
    await input.send('Input.dispatchKeyEvent', { type: 'keyUp', ...describe(key) })
  }
  await input.end()
}

test('What the person and a program type at once goes to each one’s own page, in order', async () => {
  const person = 'abcdefghijklmnop'.repeat(3)
  const program = 'zyxwvu'.repeat(3)
  await tab.evaluate(`seen = ''; addEventListener('keydown', ({ key }) => { seen += key }, true)`)
  await Promise.all([typeAsPerson(person), typeAsProgram(tab, program)])
  await expect.poll(() => app.evaluate('composer.value')).toBe(person)
  expect(await tab.evaluate('[field.value, seen]')).toEqual([program, program])
  expect(await app.openInput()).toBeNull()
})

test('A program’s press opens no list above the app, and leaves the keyboard where it was', async () => {
  await app.evaluate(`composer.value = ''`)
  const input = await tab.openInput()
  const { x, y } = await tab.evaluate<{ x: number; y: number }>(
    `(({ x, y }) => ({ x: x + 5, y: y + 5 }))(list.getBoundingClientRect())`,
  )
  const press = { x, y, button: 'left', clickCount: 1 }
  await input?.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press, buttons: 1 })
  await input?.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press, buttons: 0 })
  await input?.end()
  // With its list open the page would not get the key.
  await typeAsProgram(tab, 'b')
  expect(await tab.evaluate('[document.activeElement.id, list.value]')).toEqual(['list', 'b'])
  await typeAsPerson('me')
  await expect.poll(() => app.evaluate('composer.value')).toBe('me')
})

test('A menu’s command acts in the page that has the keyboard, and writes nothing there', async () => {
  await tab.evaluate(`field.value = 'text'; field.focus(); field.setSelectionRange(0, 0)`)
  await tab.focus()
  const all = { kind: 'item', label: 'Select All', role: 'selectAll' } as const
  const picked = opened.window.popupMenu([all], { x: 10, y: 10 })
  // Nobody reads a menu faster, and a page takes the person's keys for as long as they go on.
  await sleep(700)
  const enter = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13 }
  void app.protocol().send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...enter })
  await picked
  await expect.poll(() => tab.evaluate('field.selectionEnd')).toBe(4)
  expect(await tab.evaluate('field.value')).toBe('text')
})

test('The Tab key goes around in the app’s page both ways, and leads there out of another', async () => {
  const press = async (
    modifiers: number,
    keyboard: ViewInput | ProtocolSession = app.protocol(),
  ) => {
    const key = { key: 'Tab', code: 'Tab', windowsVirtualKeyCode: 9, modifiers }
    await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key })
    await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
  }
  const focused = (view: View) =>
    view.evaluate('document.hasFocus() ? document.activeElement.id : null')
  await app.evaluate('composer.focus()')
  await app.focus()
  for (const id of ['send', 'composer', 'send', 'composer', 'send']) {
    await press(0)
    await expect.poll(() => focused(app)).toBe(id)
  }
  for (const id of ['composer', 'send', 'composer', 'send']) {
    await press(8)
    await expect.poll(() => focused(app)).toBe(id)
  }
  await tab.evaluate('list.focus()')
  await tab.focus()
  await press(0)
  await expect.poll(() => focused(app)).toBe('composer')
  await typeAsPerson('back')
  await expect.poll(() => app.evaluate('composer.value')).toContain('back')
  // A program that leaves its page so takes nobody along.
  await tab.evaluate('list.focus()')
  const input = await tab.openInput()
  if (!input) throw new Error('Somebody else has the input')
  await press(0, input)
  await input.end()
  await sleep(200)
  expect(await focused(app)).toBe('composer')
})

test('Nothing is pressed elsewhere while the person composes a word in a page', async () => {
  const partition = opened.shell.partition('other', { persistent: false })
  const other = await opened.window.addView({ partition }, null)
  await other.load(FIELD)
  const hands = tab.protocol()
  const press = { x: 20, y: 20, button: 'left', clickCount: 1 } as const
  await hands.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press })
  await hands.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press })
  // The keyboard follows the press.
  await sleep(300)
  await tab.evaluate(`field.value = ''; field.focus(); seen = []
    for (const type of ['blur', 'compositionend']) field.addEventListener(type, () => seen.push(type))`)
  await hands.send('Input.imeSetComposition', { text: 'に', selectionStart: 1, selectionEnd: 1 })
  // Longer than the pause after which the keyboard is lent.
  await sleep(800)
  const program = typeAsProgram(other, 'ab')
  await sleep(800)
  expect(await tab.evaluate('seen')).toEqual([])
  await hands.send('Input.insertText', { text: '日本' })
  await program
  expect(await tab.evaluate('field.value')).toBe('日本')
  expect(await other.evaluate('field.value')).toBe('ab')
})

test('Keys go on to the frame of a page that was pressed last, whoever presses them', async () => {
  const field = `<input style='position:fixed;inset:0'>`
  // Banks ask for a code in a frame within a shop's, and letters are shown without their scripts.
  await tab.load(
    `data:text/html,<style>iframe{position:fixed;left:0;height:90px}</style><iframe id=one srcdoc="<iframe srcdoc=&quot;${field}&quot; style='position:fixed;inset:0'>"></iframe><iframe id=two style=top:200px sandbox=allow-same-origin srcdoc="${field}">`,
  )
  const typed = () =>
    tab.evaluate(
      `[one.contentDocument.querySelector('iframe'), two].map((of) => of.contentDocument.querySelector('input').value)`,
    )
  const hands = tab.protocol()
  const pressAt = async (y: number) => {
    await app.focus()
    const press = { x: 60, y, button: 'left', clickCount: 1 } as const
    await hands.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press })
    await hands.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press })
    // The keyboard follows the press.
    await sleep(400)
  }
  await pressAt(50)
  await typeAsPerson('me')
  await expect.poll(typed).toEqual(['me', ''])
  await pressAt(250)
  await typeAsPerson('too')
  await expect.poll(typed).toEqual(['me', 'too'])
  await app.focus()
  await typeAsProgram(tab, 's')
  expect(await typed()).toEqual(['me', 'toos'])
})
