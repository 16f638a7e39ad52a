import { expect, test, vi } from 'vitest'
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
  setTasks(['bread', 'cakes'].map((name) => ({ ...task, id: name, projectId: name })))
  const capabilities = { canDelete: true }
  await requestDeleteProject({ id: 'bread', name: 'Bread', path: '/bakery', capabilities })
  expect(tasks.get().map(({ id }) => id)).toEqual(['cakes'])
})
