/*
 * Runs the real navigation with the place watcher attached, and checks what a step closes and what
 * it keeps. The stores are shared between the tests, so each begins by going to the same task.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { codeNavigation, openCodeRoute, selectCodeTask } from '../data/navigation'
import { taskActionError } from '../data/task-actions'
import { connectorsReturn, goBack, visitConnectors } from '../places/connectors-return'
import { openPanel, openPanels } from '../places/open-panels'
import { openProjectSettings, projectDialog } from '../places/project-dialog'
import { watchCodePlace } from './watch-place'

let endWatch: () => void
beforeEach(() => {
  // Watching starts before the selection, so that arriving at the task clears what an earlier test
  // left open.
  endWatch = watchCodePlace()
  selectCodeTask('ferry')
})
afterEach(() => endWatch())

test('a step closes what belonged to the place before, and nothing else', () => {
  openPanel('files')
  // Takes the side from the files, as both stand there.
  openPanel('review')
  openPanel('terminal', 'first')
  openPanel('controls')
  taskActionError.set('Refused')
  // The same place once more is no step, so nothing closes.
  selectCodeTask('ferry')
  expect(openPanels.get().side?.name).toBe('review')
  expect(taskActionError.get()).toBe('Refused')
  selectCodeTask('harbour')
  // The terminal stays, but forgets that it was to show "first".
  expect(openPanels.get()).toEqual({ side: null, over: null, below: { name: 'terminal' } })
  expect(taskActionError.get()).toBe('')
})

test.each([
  ['an open task', () => selectCodeTask('ferry'), { selectedId: 'ferry', route: null }],
  ['a new task', () => selectCodeTask(null), { isNewTask: true, route: null }],
  ['the projects', () => openCodeRoute('projects'), { route: 'projects' }],
])('from the connectors people go back to %s, and to the settings of a project', (_, go, place) => {
  // Comes before the settings open, since a step would close them.
  go()
  openProjectSettings('shop')
  visitConnectors('shop')
  expect(codeNavigation.get().route).toBe('connectors')
  goBack()
  expect(codeNavigation.get()).toMatchObject(place)
  expect(projectDialog.get()).toMatchObject({ kind: 'settings', projectId: 'shop' })
  expect(connectorsReturn.get()).toBeNull()
  openCodeRoute('tasks')
  expect(projectDialog.get()).toBeNull()
})
