import { expect, test } from 'vitest'
import { asRecord, asText, recordsOf } from '../../../shared/json'
import { startTestServer } from '../../testing'

const claims = Buffer.from(JSON.stringify({ sub: 'u1', email: 'ida@a.test' })).toString('base64url')

test('what somebody says stays theirs, before and after they sign in, and without a network', async () => {
  const { root, json, call, say, kill } = await startTestServer()
  const made = await say('/scenario page')
  const artifact = asRecord(made.find(({ type }) => type === 'response.artifact_created')?.artifact)
  const at = `/artifact-comments/artifact/${asText(artifact.id)}/threads`
  const { id } = await json('POST', at, { text: 'Larger' })
  const signIn = { value: `a.${claims}.b` }
  expect((await call('PUT', '/runtime-credential/quorl', signIn)).status).toBe(200)
  const { threads, viewer } = await json('GET', at)
  expect(recordsOf(threads)[0]?.payload).toMatchObject({ author: { email: 'ida@a.test' } })
  expect(viewer).toMatchObject({ user_id: 'u1' })

  // The next start has no credential yet.
  kill()
  const next = await startTestServer({ root })
  expect((await next.call('PATCH', `${at}/${asText(id)}`, { text: 'Smaller' })).status).toBe(200)
  expect((await next.json('GET', at)).viewer).toMatchObject({ email: 'ida@a.test' })
})
