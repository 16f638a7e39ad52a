import { expect, test } from 'vitest'
import type { Answer } from '../agent'
import { remember } from './remember'
import type { Workplace } from './tool'

test.each([
  ['timeout', 'has not answered'],
  ['answered', 'does not want this'],
] as const)('a memory that is asked about is not kept: %s', async (status, told) => {
  const ask = async (): Promise<Answer> => ({ status, values: [], text: '' })
  const place = {
    stores: {
      settings: { value: (name: string) => (name === 'memory_mode' ? 'copilot' : 'true') },
      memory: { all: () => [] },
      projects: { of: () => ({ id: 'general' }) },
      conversations: { get: () => undefined },
    },
    task: { locale: 'en', isCompared: false },
    stage: { ask },
  } as unknown as Workplace
  const [tool] = await remember(place)
  const result = await tool?.run(
    { note: 'Likes tea' },
    { id: '', progress: () => {}, end: () => {} },
  )
  expect(result).toMatchObject({ ok: false, text: expect.stringContaining(told) })
})
