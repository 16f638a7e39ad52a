/*
 * Checks that the menu offers to move a task to another project for one agent and not for the
 * other.
 */
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { putTaskFirst } from '../../../state/store/tasks'
import { TaskMenu } from './TaskMenu'

test.each([
  ['vekko', 1],
  // Its work and its talk would stay in the project that it leaves.
  ['claude-code', 0],
])('a task of the agent %s is offered other projects: %i', (harness, count) => {
  const task = { id: harness, title: 'Bake', messages: [], harness }
  // The menu looks the task up in the store by its id. Without this step the first case would find
  // no entry to move it.
  putTaskFirst(task)
  const anchorRect = { x: 0, y: 0, width: 9, height: 9 }
  render(
    <TaskMenu task={task} open anchorRect={anchorRect} onClose={() => {}} onRename={() => {}} />,
  )
  // Shows that the menu is open, so that a count of 0 below means a missing entry and not a
  // missing menu.
  expect(screen.getByText('Rename')).toBeTruthy()
  expect(screen.queryAllByText('Move to project…')).toHaveLength(count)
})
