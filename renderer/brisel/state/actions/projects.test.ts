/*
 * Checks which tasks `requestDeleteProject` forgets and which coding terminals it ends, with the
 * dialog, the reloads and the server calls replaced. Since `reloadTasks` does nothing here, what
 * remains in the store is the work of the local removal alone.
 */
import { expect, test, vi } from 'vitest'
import { host } from '../../../platform/host'
import { setTasks, tasks } from '../store/tasks'
import { requestDeleteProject } from './projects'

vi.mock('../dialogs', () => ({ confirm: async () => true }))
vi.mock('../data/refresh', () => ({ reloadTasks: async () => {} }))
vi.mock('../../api/projects', async (load) => ({
  ...(await load<object>()),
  deleteProject: async () => {},
  listProjects: async () => [],
}))

test('a deleted project takes no task along of another that works in the same folder', async () => {
  const task = { title: '', messages: [], projectPath: '/bakery' }
  // Both tasks have a project id, so the ids decide and the shared path is not consulted.
  setTasks(['bread', 'cakes'].map((name) => ({ ...task, id: name, projectId: name })))
  const capabilities = { canDelete: true }
  await requestDeleteProject({ id: 'bread', name: 'Bread', path: '/bakery', capabilities })
  expect(tasks.get().map(({ id }) => id)).toEqual(['cakes'])
})

test('the coding tool works no longer in a project that is deleted', async () => {
  const end = vi.spyOn(host, 'killCodingTerminal').mockResolvedValue(undefined)
  const task = { title: '', messages: [], projectId: 'bread' }
  setTasks([
    { ...task, id: 'oven', harness: 'claude-code' },
    { ...task, id: 'dough' },
    { ...task, id: 'icing', harness: 'claude-code', projectId: 'cakes' },
  ])
  await requestDeleteProject({ id: 'bread', name: 'Bread', capabilities: { canDelete: true } })
  // 'dough' has no harness and 'icing' belongs to another project, so neither is ended.
  expect(end.mock.calls).toEqual([['oven']])
})
