import { expect, test } from 'vitest'
import { calls, says, startTestProvider } from '../../models/test-provider'
import { startTestServer } from '../../testing'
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

test('several notes that come at once are lines of their own', async () => {
  const written = ['- Writes in German\n- Wants no jokes', 'Bakes rye bread\nand cake. ']
  const answers = written.flatMap((note) => [
    calls('remember', { category: 'rules', note }),
    says(''),
  ])
  const provider = await startTestProvider(answers)
  const { json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  for (const note of written) await say(note)
  expect((await json('GET', '/memory')).list).toMatchObject([
    { content: '- Writes in German\n- Wants no jokes\n- Bakes rye bread and cake.' },
  ])
})
