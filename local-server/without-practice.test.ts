import { expect, test } from 'vitest'
import { startTestServer } from './testing'

test('a server for a product offers only what it really does', async () => {
  const { json, call, say } = await startTestServer({ withoutPractice: true })
  expect(await json('GET', '/connectors/specs')).toEqual({ list: [] })
  expect((await call('GET', '/voice/status')).status).toBe(404)
  expect((await call('GET', '/channels/plugins')).status).toBe(404)
  expect(await json('GET', '/coding/engines')).toMatchObject({ list: [{ id: 'codex' }] })
  expect(await json('POST', '/settings/validate')).toMatchObject({ configReady: false })
  for (const asked of ['A page for my bakery', '/scenario page']) {
    expect((await say(asked)).at(-1)).toMatchObject({ code: 'provider_required' })
  }
})
