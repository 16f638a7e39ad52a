import { expect, test } from 'vitest'
import { tryApi } from '../../api/testing'

const server = tryApi()

test('what a task made is found in the project to which it was moved', async () => {
  const { artifacts } = await import('../data/artifacts')
  const { moveTaskToProjectAndRefresh } = await import('./move-task')
  server.answerJson([{ title: 'Bread', path: '/bakery/bread.md', projectName: 'bakery' }])
  const task = { id: 'one', title: 'Bread', status: 'idle', messages: [] } as const
  await moveTaskToProjectAndRefresh(task, 'bakery', { isNew: false, moveEverything: true })
  expect(artifacts.get()).toMatchObject([{ title: 'Bread', projectName: 'bakery' }])
})
