import { expect, test } from 'vitest'
import { tryApi } from '../../api/testing'

const server = tryApi()

test('a list that could not be had is no empty one, and one that was had once stays', async () => {
  const { artifactsStatus, reloadArtifacts } = await import('./artifacts')
  const { reloadProjects } = await import('./projects')
  const { reloadSchedules, schedulesStatus } = await import('./schedules')
  const { projectsStatus } = await import('../store/projects')
  const look = async () => {
    await Promise.all([reloadArtifacts(), reloadProjects(), reloadSchedules()])
    return [artifactsStatus, projectsStatus, schedulesStatus].map((status) => status.get())
  }
  server.answerJson({ detail: 'No' }, 500)
  expect(await look()).toEqual(['failed', 'failed', 'failed'])
  server.answerJson({ projects: [], schedules: [] })
  expect(await look()).toEqual(['ready', 'ready', 'ready'])
  server.answerJson({ detail: 'No' }, 500)
  expect(await look()).toEqual(['ready', 'ready', 'ready'])
})
