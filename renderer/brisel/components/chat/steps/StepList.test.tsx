/*
 * Renders the log and follows its `aria-expanded` while an answer starts and stops, once with tool
 * steps alone and once with a remark among them.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { TurnStep } from '../../../lib/turn/types'
import { StepList } from './StepList'

// Without this the first button found could belong to the list of the test before.
afterEach(cleanup)

const tool = { id: 't', badge: 'ToolProgress', label: 'Read', status: 'completed' } as TurnStep
/**
 * The Note badge is what makes the log stay folded after the answer.
 */
const remark = { id: 'n', badge: 'Note', label: 'Now the mill', status: 'completed' } as TurnStep

test.each([
  ['opens again for an agent that goes on', [tool], 'true'],
  ['stays folded where the agent speaks between its steps', [tool, remark], 'false'],
])('the log folds for the answer, and %s', (_, steps, afterwards) => {
  const list = (isAnswering: boolean) => (
    <StepList steps={steps} isActive isAnswering={isAnswering} />
  )
  const { rerender } = render(list(false))
  const head = () => screen.getAllByRole('button')[0]
  const isOpen = () => head()?.getAttribute('aria-expanded')
  expect(isOpen()).toBe('true')
  rerender(list(true))
  expect(isOpen()).toBe('false')
  rerender(list(false))
  expect(isOpen()).toBe(afterwards)
  // Whoever opens it keeps it open.
  if (afterwards === 'false') fireEvent.click(head() ?? document.body)
  // Drawing again with the same props must not undo the click.
  rerender(list(false))
  expect(isOpen()).toBe('true')
})
