import { expect, test } from 'vitest'
import { recordsOf } from '../../shared/json'
import { startTestServer } from '../testing'

test('only who has no model of their own may ask for the sources of figures: a model tells none', async () => {
  const { json } = await startTestServer()
  const idle = async () =>
    recordsOf((await json('GET', '/settings')).list)
      .filter((row) => row.is_idle === true)
      .map(({ key }) => key)
  expect(await idle()).not.toContain('show_figure_sources')
  await json('PUT', '/settings/openai_base_url', { value: 'http://127.0.0.1:9' })
  expect(await idle()).toContain('show_figure_sources')
})
