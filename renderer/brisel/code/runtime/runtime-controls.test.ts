/*
 * Checks how one changed setting draws others along: the network with web search and full access,
 * and the effort with the model. The cases share one starting set, which stays intact because the
 * helpers return new objects.
 */
import { expect, test } from 'vitest'
import { readSession } from '../../api/coding/records/session'
import { changeControls, changeModel, controlsOf } from './runtime-controls'

const controls = controlsOf(readSession({ model: 'gpt', reasoning_effort: 'high' }))

test('access to the network and the search of the web go together', () => {
  const searching = changeControls(controls, { web_search: true })
  expect(searching).toMatchObject({ network_access: true, web_search: true })
  expect(changeControls(searching, { network_access: false })).toMatchObject({ web_search: false })
  const free = changeControls(controls, { permission_mode: 'full_access' })
  expect(free.network_access).toBe(true)
  // Leaving full access does not take the network away again.
  expect(changeControls(free, { permission_mode: 'supervised' }).network_access).toBe(true)
})

// All rows start from "high": it stays where the model knows it, gives way to the model's default,
// or to null without one, and is left alone when there are no efforts.
test.each([
  ['high', { levels: ['low', 'high'], modelDefault: 'low' }],
  ['low', { levels: ['low', 'max'], modelDefault: 'low' }],
  [null, { levels: ['max'], modelDefault: null }],
  ['high', null],
])('another model works with the effort %s', (effort, efforts) => {
  expect(changeModel(controls, 'other', efforts).reasoning_effort).toBe(effort)
})
