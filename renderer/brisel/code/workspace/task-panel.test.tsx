/*
 * Presses Escape outside an open task panel and checks when that closes it. Each case puts another
 * element into the body and sends the keys from there.
 */
import { cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { readSession } from '../../api/coding/records/session'
import { openPanel, openPanels } from '../places/open-panels'
import { TaskPanel } from './TaskPanel'

const session = readSession({ id: 'ferry', task_capabilities: { project_actions: true } })

// The store outlives a test, so a case that closed the panel would leave it closed for the next.
beforeEach(() => openPanel('preview'))
afterEach(() => {
  cleanup()
  // Cleanup knows only what render made, not the element inserted by hand.
  document.body.replaceChildren()
})

test.each([
  ['closes the open panel', 'a button elsewhere', '<button></button>', true],
  ['closes the open panel', 'the message', '<textarea></textarea>', true],
  ['empties', 'a search', '<input type="search" placeholder="Find" value="a">', false],
  ['is for', 'a dialog', '<div role="dialog"></div>', false],
  ['is for', 'a terminal', '<aside class="code-panel" data-side="top"></aside>', false],
])('Escape %s: %s', (_does, _where, html, closes) => {
  render(<TaskPanel name="preview" session={session} />)
  document.body.insertAdjacentHTML('beforeend', html)
  const place = document.body.lastElementChild ?? document.body
  const press = (more: object = {}) => fireEvent.keyDown(place, { key: 'Escape', ...more })
  // Neither a held key nor a press that the element itself has handled may close the panel. The
  // listener goes after one press, so the third is a plain one.
  press({ repeat: true })
  place.addEventListener('keydown', (event) => event.preventDefault(), { once: true })
  press()
  expect(openPanels.get().side?.name).toBe('preview')
  press()
  expect(openPanels.get().side === null).toBe(closes)
})
