/*
 * Tests the picker's rows first as plain data, then the whole picker through clicks and keys as a
 * person would use it. The tests of the picker share the options below and open it through one
 * helper, which hands back the mock that records choices. Much of what they check appears or goes
 * away with a delay, so they wait for it before they go on.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { host } from '../../../platform/host'
import { normalizeModelChoice, withCurrentModel } from '../../lib/models/model-choice'
import type { ModelOption } from '../../lib/models/model-options'
import { buildModelPickerOptions } from './model-picker-options'
import { ModelPicker, type ModelPickerProps } from './ModelPicker'

afterEach(cleanup)

test('families stand together, and a locked model says what it needs', () => {
  // The null entry yields no row, and a model without a name shows its id. The family is led by
  // `b2`, to which both members point, though `b1` comes first in the list.
  const models = [{ id: 'b1', name: 'Old' }, { id: 'x' }, null, { id: 'b2', name: 'New' }]
  const rows = buildModelPickerOptions(models, {
    modelFamilies: { b1: 'b2', b2: 'b2', x: 'x' },
    modelEnabled: { x: false },
  })
  expect(rows.map(({ label, note, tag }) => [label, note, tag])).toEqual([
    ['x', undefined, 'Needs credits'],
    ['New', 'latest', undefined],
    ['Old', undefined, undefined],
  ])
  // A current model that the list lacks is put in front of it. As a choice, an unknown id falls
  // back to the router, and an empty one to null.
  expect(withCurrentModel(models, 'gone').map(({ id }) => id)).toEqual(['gone', 'b1', 'x', 'b2'])
  expect(['b1', 'gone', ''].map((id) => normalizeModelChoice(id, models))).toEqual([
    'b1',
    'model-router',
    null,
  ])
})

const options: readonly ModelOption[] = [
  { value: 'gpt-5', label: 'GPT-5' },
  { value: 'claude-opus-4-1', label: 'Claude Opus 4.1' },
  { value: 'kimi-k2', label: 'Kimi K2', disabled: true, locked: true, tag: 'Needs credits' },
  { value: '__custom__', label: 'Other…', pin: 'bottom' },
]
/**
 * Only one model has efforts, so the effort row depends on which model is chosen.
 */
const modelEfforts = { 'gpt-5': { efforts: ['low', 'high'], default: 'high' } }

/**
 * The picker does not keep its own value, so an owner stands around it and feeds each choice back.
 * Without that, a pick would be reported but the picker would go on with the old model. The props
 * of a test come last and override the defaults.
 */
function open(props: Partial<ModelPickerProps> = {}) {
  const onValueChange = vi.fn()
  function Owner() {
    const [value, setValue] = useState('claude-opus-4-1')
    const choose = (next: string) => {
      onValueChange(next)
      setValue(next)
    }
    return (
      <ModelPicker
        ariaLabel="Model"
        options={options}
        value={value}
        onValueChange={choose}
        {...props}
      />
    )
  }
  render(<Owner />)
  return onValueChange
}
/**
 * Gives an empty list when nothing is found, which is how the tests see that the picker has
 * closed.
 */
const rows = () => screen.queryAllByRole('gridcell').map(({ textContent }) => textContent)

test('the phone app says of a locked model only that it is not available', async () => {
  Object.assign(host, { isMobileShell: true })
  // The host is one object for all tests here, so the flag is set back even if this test fails.
  onTestFinished(() => void Object.assign(host, { isMobileShell: false }))
  open()
  await userEvent.click(screen.getByLabelText('Model'))
  expect(await screen.findByText('Unavailable')).toBeTruthy()
  expect(screen.queryByText('Needs credits')).toBeNull()
  expect(screen.queryByRole('button', { name: 'Add credits' })).toBeNull()
})

test('a search by name or id leaves the pinned rows, and Enter takes the first', async () => {
  const onValueChange = open()
  await userEvent.click(screen.getByLabelText('Model'))
  expect(await screen.findByText('Open Weight')).toBeTruthy()
  expect(rows()).toHaveLength(4)
  expect(screen.getByRole('button', { name: 'Add credits' })).toBeTruthy()
  await userEvent.keyboard('gpt-')
  // 'Other…' does not match the search but stays because it is pinned. Enter still takes the match
  // above it.
  await waitFor(() => expect(rows()).toEqual(['GPT-5', 'Other…']))
  await userEvent.keyboard('{Enter}')
  expect(onValueChange).toHaveBeenCalledWith('gpt-5')
  await waitFor(() => expect(rows()).toEqual([]))
})

test('Tab leads to the buttons of the highlighted row, and typing back to the search', async () => {
  const onValueChange = open()
  await userEvent.click(screen.getByLabelText('Model'))
  await screen.findByText('Open Weight')
  await userEvent.keyboard('kimi')
  await waitFor(() => expect(rows()).toHaveLength(2))
  await userEvent.tab()
  expect(document.activeElement?.textContent).toBe('Add credits')
  // Replaced by a mock, so that the button opens nothing outside the test.
  const opened = vi.spyOn(host, 'openExternal').mockResolvedValue(undefined)
  await userEvent.keyboard('{Enter}')
  expect(opened).toHaveBeenCalledOnce()
  // Enter on the button must not also pick the row in which it stands.
  expect(onValueChange).not.toHaveBeenCalled()
  await userEvent.keyboard('x')
  expect(document.activeElement).toBe(screen.getByPlaceholderText('Search'))
})

test('the list stays for the effort of a model that has some, and closes with its choice', async () => {
  const onEffortChange = vi.fn()
  open({ modelEfforts, onEffortChange })
  await userEvent.click(screen.getByLabelText('Model'))
  // The model chosen at first has no efforts, so the row is missing until GPT-5 is picked.
  expect(screen.queryByText('Effort')).toBeNull()
  await userEvent.click(await screen.findByRole('gridcell', { name: /GPT-5/ }))
  await userEvent.hover(await screen.findByText('Effort'))
  // No effort is passed in, so the model's default, 'high', shows as the pressed one. Its text
  // runs together with that of the badge.
  const level = await screen.findByRole('button', { name: /High/, pressed: true })
  expect(level.textContent).toBe('HighDefault')
  await userEvent.click(screen.getByRole('button', { name: 'Low' }))
  expect(onEffortChange).toHaveBeenCalledWith('low')
  await waitFor(() => expect(rows()).toEqual([]))
})
