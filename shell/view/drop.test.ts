/*
 * Plays a drag through a program's input and reads from the page's own `seen` list how it ended:
 * cut short, released over the page, or released over a frame. The list is never emptied, so later
 * checks skip the entries of earlier steps. The steps therefore depend on their order.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { openTestWindow } from '../test-window'

/**
 * Without a body margin the card covers y 0 to 60 and the place begins below it. A press at y 20
 * picks up the card, and a release at y 90 is over the place.
 */
const CARD = `data:text/html,<style>body{margin:0}div{height:60px}</style><div draggable=true id=card>Card</div><div id=place>Place</div><script>
  seen = []
  for (const type of ['dragstart', 'drop', 'dragend', 'click']) addEventListener(type, () => seen.push(type))
  addEventListener('dragover', (event) => event.preventDefault())</script>`

test('a program’s drag ends in every page, and leaves it to the person’s mouse', async () => {
  const opened = await openTestWindow({ pages: { '/': 'App' }, source: '', values: () => null })
  onTestFinished(() => opened.end())
  const partition = opened.shell.partition('tab', { persistent: false })
  const tab = await opened.window.addView({ partition }, null)
  await tab.load(CARD)
  const begin = async () => {
    const input = await tab.openInput()
    const held = { button: 'left', buttons: 1, clickCount: 1 }
    await input?.send('Input.dispatchMouseEvent', { type: 'mousePressed', x: 20, y: 20, ...held })
    for (const y of [30, 50, 70, 90]) {
      await input?.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x: 20, y, ...held })
      await sleep(30)
    }
    return input
  }
  // Ends the input while the button is still held: the page must see `dragend`, but no `drop`.
  await (await begin())?.end()
  await expect.poll(() => tab.evaluate('seen')).toEqual(['dragstart', 'dragend'])
  // A press and release through another session must make an ordinary click, which a drag still
  // under way would swallow.
  const hands = tab.protocol()
  const press = { x: 20, y: 90, button: 'left', clickCount: 1 } as const
  await hands.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press })
  await hands.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press })
  await expect.poll(() => tab.evaluate('seen')).toEqual(['dragstart', 'dragend', 'click'])
  // Many a page has much to do first.
  await tab.evaluate(`addEventListener('dragstart', () => {
    for (const end = performance.now() + 400; performance.now() < end;);
  })`)
  // The pauses in `begin` come to 120 ms, well below the 400 ms for which the `dragstart` listener
  // now blocks the page.
  const drag = async () => {
    const input = await begin()
    const release = { type: 'mouseReleased', x: 20, y: 90, button: 'left', clickCount: 1 }
    await input?.send('Input.dispatchMouseEvent', release)
    await input?.end()
  }
  await drag()
  await expect.poll(() => tab.evaluate('seen.slice(3)')).toEqual(['dragstart', 'drop', 'dragend'])
  // Where people build pages, what they build is a frame.
  await tab.evaluate(`new Promise((done) => {
    const frame = document.createElement('iframe')
    frame.srcdoc = '<body ondragover="event.preventDefault()" ondrop="parent.seen.push(1)" style="height:90px">'
    frame.onload = done
    place.replaceChildren(frame)
  }).then(() => 0)`)
  // The frame now fills the place, so y 90 lies inside it. Its `ondrop` adds 1, and the outer
  // page's own listener adds no 'drop', since events don't bubble out of a frame.
  await drag()
  await expect.poll(() => tab.evaluate('seen.slice(6)')).toEqual(['dragstart', 1, 'dragend'])
})
