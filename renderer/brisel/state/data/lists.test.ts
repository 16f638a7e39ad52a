import { expect, test } from 'vitest'
import { tryApi } from '../../api/testing'
import type { Answering } from '../../api/testing/loopback'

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

test('a slow answer takes the place of no newer one, and who waited for it has the newer', async () => {
  const { reloadProjects } = await import('./projects')
  const { projects } = await import('../store/projects')
  const held: Answering[] = []
  server.answer((_, response) => held.push(response))
  const tell = (response: Answering | undefined, ...names: readonly string[]) =>
    response?.writeHead(200).end(JSON.stringify({ projects: names.map((name) => ({ name })) }))
  const first = reloadProjects()
  await expect.poll(() => held.length).toBe(1)
  const second = reloadProjects()
  await expect.poll(() => held.length).toBe(2)
  tell(held[0], 'old')
  tell(held[1], 'old', 'new')
  await first
  expect(projects.get().map(({ name }) => name)).toEqual(['old', 'new'])
  await second
})
