import { expect, test } from 'vitest'
import { startTestServer, textOf } from '../testing'
import { ProviderError } from './model'
import { excessesIn, refusalOf } from './refusals'
import { startTestProvider } from './test-provider'

const gateway = { raw: '{"error":{"message":"The context is full","type":"exceeded"}}' }

/** Providers say yes first, and refuse in the stream. */
test.each([
  [{ error: { code: 'invalid_api_key', message: 'No such key' } }, 'provider_auth', 'No such key'],
  [{ error: { type: 'rate_limit_exceeded', message: 'Too fast' } }, 'rate_limited', 'Too fast'],
  [{ error: { code: 'insufficient_quota', message: 'No money' } }, 'provider_error', 'No money'],
  [{ error: { type: 'overloaded_error', message: 'Busy' } }, 'provider_overloaded', 'Busy'],
  [
    { error: { code: 'tool_use_failed', message: 'This tool was not in request.tools' } },
    'provider_overloaded',
    'This tool was not in request.tools',
  ],
  [{ object: 'error', code: 401, message: 'Who are you?' }, 'provider_auth', 'Who are you?'],
  [{ error: 'SyntaxError', message: 'Nothing ends here' }, 'provider_error', 'Nothing ends here'],
  [
    { error: { code: 502, message: 'Failed', metadata: gateway } },
    'provider_overloaded',
    'The context is full',
  ],
  [
    { detail: [{ msg: 'Field required' }], message: '', error: 'x' },
    'provider_error',
    'Field required',
  ],
])('%j in a stream is told as %s', async (event, code, error) => {
  const provider = await startTestProvider([
    [event],
    { says: JSON.stringify(event), ends: 'early' },
  ])
  const { json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  expect((await say('Hello')).at(-1)).toMatchObject({ type: 'response.failed', code, error })
  expect((await say('Hello')).at(-1)).toMatchObject({ type: 'response.failed', code, error })
})

test('a server that cannot stream says all at once', async () => {
  const message = { role: 'assistant', content: 'Good morning' }
  const says = JSON.stringify({ choices: [{ message, finish_reason: 'stop' }] }, null, 2)
  const provider = await startTestProvider([{ says, ends: 'early' }])
  const { json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  expect(textOf(await say('Hello'))).toBe('Good morning')
})

const connection = {
  type: 'openai',
  label: 'OpenAI',
  protocol: 'chat-completions',
  baseUrl: '',
  key: '',
} as const

test.each([
  ['The prompt exceeds the context window', ['room']],
  ['context deadline exceeded', []],
  ['small-vision is at capacity', []],
])('"%s" is about %j', (message, excesses) => {
  const refusal = new ProviderError(connection, 'provider_error', message)
  expect(excessesIn(refusal, 'acme/small-vision:7b').excesses).toEqual(excesses)
})

test.each([
  ['Please try again in 1m2.5s. Visit the console', 63],
  ['Please retry in 41.2s.', 42],
  ['Please try again in 860ms.', 1],
  ['Too many requests', undefined],
])('"%s" tells how long to wait', async (message, seconds) => {
  const refusal = new Response(JSON.stringify({ error: { message } }), { status: 429 })
  expect((await refusalOf(connection, refusal)).more.retry_after).toBe(seconds)
})
