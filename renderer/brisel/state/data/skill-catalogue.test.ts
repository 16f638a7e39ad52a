/*
 * Drives the catalogue through its hooks with a stubbed `fetch` that hands out queued answers in
 * the order of the requests. Once the queue is empty, each further request gets an error response.
 * Modules are reset after each test, so every import starts with an empty catalogue.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

const answers: (() => Response | Promise<Response>)[] = []
const server = vi.fn<typeof fetch>(async () => answers.shift()?.() ?? Response.error())
vi.stubGlobal('fetch', server)
// On a busy machine the first reading of it takes longer than a test may.
await import('./skill-catalogue')

afterEach(() => {
  vi.resetModules()
  server.mockClear()
})

const skill = (enabledForMe: boolean) => ({ label: 'report', enabledForMe })
const list = (enabledForMe = false) => Response.json({ skills: [skill(enabledForMe)] })

test('is asked for once by all that show it, and again after a failure', async () => {
  const { useSkillCatalogue, useSkillLabels } = await import('./skill-catalogue')
  answers.push(() => new Response('', { status: 500 }))
  const first = renderHook(() => [useSkillCatalogue(), useSkillLabels()] as const)
  await waitFor(() => expect(first.result.current[0].catalogueStatus).toBe('error'))
  expect(server).toHaveBeenCalledTimes(1)
  expect(first.result.current[0].skills).toEqual([])

  // Queued before the second hook mounts: its subscription finds the status `error` and loads
  // again, which also brings the first hook its labels.
  answers.push(() => list())
  renderHook(() => useSkillLabels())
  await waitFor(() => expect(first.result.current[1]).toEqual(new Set(['report'])))
})

test('keeps the latest of two changes that are answered in reverse', async () => {
  const { enableSkillForMeAndRefresh, loadSkillCatalogue, useSkillCatalogue } =
    await import('./skill-catalogue')
  answers.push(() => list())
  await loadSkillCatalogue()
  const { result } = renderHook(() => useSkillCatalogue())
  // Holds back the answer to the first change until the second is through.
  let answerLate: (response: Response) => void = () => undefined
  // In order: the first change, the second, and the reload after it. The reload after the first
  // change finds the queue empty, so both reloads fail and only the patched list can show the
  // result.
  answers.push(
    () => new Promise((resolve) => (answerLate = resolve)),
    () => Response.json({ enabledForMe: false }),
    () => new Response('', { status: 500 }),
  )
  const first = enableSkillForMeAndRefresh('report', true)
  await enableSkillForMeAndRefresh('report', false)
  answerLate(Response.json({ enabledForMe: true }))
  await first
  await waitFor(() => expect(result.current.skills).toMatchObject([skill(false)]))
})
