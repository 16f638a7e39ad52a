/*
 * Follows a refused task from the browser's field to the toast that tells of it.
 */
import { expect, test } from 'vitest'
import { selectedProject } from '../store/projects'
import { selection } from '../store/selection'
import { connectToasts } from '../store/toasts'
import { startTaskFromBrowser } from './home-browser'

test('whoever asks for a task beside a colleague’s project hears that it cannot begin there', async () => {
  const told: unknown[] = []
  connectToasts({ add: ({ title }) => void told.push(title), close: () => {} })
  selection.set({ ...selection.get(), route: 'projects' })
  selectedProject.set({ id: 'p', name: 'Bakery', shared: true })
  startTaskFromBrowser('Compare these prices')
  // The start runs on after startTaskFromBrowser has returned, with no promise to await, so the
  // titles are polled.
  await expect.poll(() => told).toEqual(['Only the owner can run tasks in this shared project.'])
})
