import { expect, test } from 'vitest'
import { dropStrayPresses } from './double-press'

test('a double press counts once where its button goes, and single ones always', () => {
  dropStrayPresses()
  const heard: string[] = []
  /** Each takes the place of the one before. */
  const show = (names: readonly string[]) => {
    const [name = '', ...next] = names
    document.body.innerHTML = `<button><span>${name}</span></button>`
    document.querySelector('button')?.addEventListener('click', () => {
      heard.push(name)
      if (next.length > 0) show(next)
    })
  }
  const press = (detail: number) => {
    const event = new MouseEvent('click', { bubbles: true, cancelable: true, detail })
    document.querySelector('span')?.dispatchEvent(event)
  }
  show(['first', 'second', 'third'])
  for (const detail of [1, 2, 3]) press(detail)
  expect(heard).toEqual(['first'])
  press(1)
  expect(heard).toEqual(['first', 'second'])
  press(1)
  // What stays is meant both times.
  press(2)
  expect(heard).toEqual(['first', 'second', 'third', 'third'])
})
