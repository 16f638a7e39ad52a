import { expect, test } from 'vitest'
import { startTestServer, textOf } from '../../testing'
import { startTestProvider } from './test-provider'

const FILE = JSON.stringify({ title: 'A list', filename: 'list.md', content: '- milk' })

/** The same exchange in both protocols: a thought, some text, a file, and a closing word. */
const messagesProtocol = [
  [
    { type: 'message_start', message: { id: 'm1' } },
    { type: 'content_block_start', index: 0, content_block: { type: 'thinking' } },
    { type: 'content_block_delta', delta: { type: 'thinking_delta', thinking: 'A list, then.' } },
    { type: 'content_block_stop' },
    { type: 'content_block_start', index: 1, content_block: { type: 'text', text: '' } },
    { type: 'content_block_delta', delta: { type: 'text_delta', text: 'I write it ' } },
    { type: 'content_block_delta', delta: { type: 'text_delta', text: 'down.' } },
    { type: 'content_block_stop' },
    {
      type: 'content_block_start',
      index: 2,
      content_block: { type: 'tool_use', id: 'call-1', name: 'create_file' },
    },
    {
      type: 'content_block_delta',
      delta: { type: 'input_json_delta', partial_json: FILE.slice(0, 20) },
    },
    {
      type: 'content_block_delta',
      delta: { type: 'input_json_delta', partial_json: FILE.slice(20) },
    },
    { type: 'content_block_stop' },
    { type: 'message_delta', delta: { stop_reason: 'tool_use' } },
    { type: 'message_stop' },
  ],
  [
    { type: 'content_block_delta', delta: { type: 'text_delta', text: 'Here is your **list**.' } },
    { type: 'message_stop' },
  ],
]

const piece = (delta: object) => ({ choices: [{ index: 0, delta }] })
const call = (fields: object, id = {}) =>
  piece({ tool_calls: [{ index: 0, ...id, function: fields }] })
const completionsProtocol = [
  [
    piece({ role: 'assistant', content: '', reasoning_content: 'A list, then.' }),
    piece({ content: 'I write it ' }),
    piece({ content: 'down.' }),
    call({ name: 'create_file', arguments: FILE.slice(0, 20) }, { id: 'call-1' }),
    call({ arguments: FILE.slice(20) }),
    { choices: [{ index: 0, delta: {}, finish_reason: 'tool_calls' }] },
  ],
  [
    piece({ content: 'Here is your **list**.' }),
    { choices: [{ index: 0, delta: {}, finish_reason: 'stop' }] },
  ],
]

test.each([
  {
    provider: 'anthropic',
    answers: messagesProtocol,
    address: 'anthropic_base_url',
    key: 'anthropic_api_key',
    path: '/v1/messages',
    header: { 'x-api-key': 'secret' },
  },
  {
    provider: 'openai_compatible',
    answers: completionsProtocol,
    address: 'openai_base_url',
    key: 'openai_compatible_api_key',
    path: '/v1/chat/completions',
    header: { authorization: 'Bearer secret' },
  },
])(
  '$provider answers with the conversation in mind, and its file becomes an artifact',
  async (given) => {
    const provider = await startTestProvider([...given.answers, ...given.answers.slice(1)])
    const { json, say } = await startTestServer()
    const values = {
      [given.address]: provider.url,
      [given.key]: 'secret',
      planning_provider: given.provider,
      planning_model: 'test-model',
    }
    await json('PUT', '/settings/', { values })

    await json('PUT', '/memory/', { scope: 'global', category: 'rules', content: 'Metric units' })

    const events = await say('A shopping list, please', { conversation: 'task-1' })
    expect(events.at(-1)).toMatchObject({ type: 'response.completed' })
    expect(textOf(events)).toBe('I write it down.Here is your **list**.')
    expect(events.filter((event) => event.subtype === 'reasoning')).toMatchObject([
      { content: 'A list, then.' },
    ])
    expect(events.find(({ type }) => type === 'response.artifact_created')).toMatchObject({
      artifact: { title: 'A list', ext: '.md' },
    })
    expect(provider.seen[0]).toMatchObject({ path: given.path, headers: given.header })

    await say('Thank you', { conversation: 'task-1' })
    const asked = JSON.stringify(provider.seen.at(-1)?.body)
    expect(asked).toContain('test-model')
    expect(asked).toContain('Metric units')
    expect(asked.indexOf('A shopping list')).toBeGreaterThan(0)
    expect(asked.indexOf('Here is your')).toBeGreaterThan(asked.indexOf('A shopping list'))
    expect(asked.indexOf('Thank you')).toBeGreaterThan(asked.indexOf('Here is your'))
  },
)

test.each([
  [401, { error: { message: 'invalid x-api-key' } }, 'provider_auth'],
  [429, [{ error: { message: 'Slow down' } }], 'rate_limited'],
  [529, {}, 'provider_overloaded'],
  [400, { error: { message: 'No such model' } }, 'provider_error'],
])('tells what a refusal with status %i means', async (status, body, code) => {
  const provider = await startTestProvider([{ status, body }])
  const { json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const last = (await say('Hello')).at(-1)
  expect(last).toMatchObject({ type: 'response.failed', code, provider_label: 'OpenAI-compatible' })
  if (code === 'rate_limited') expect(last).toMatchObject({ retry_after: 7, error: 'Slow down' })
})

test('an answer that stops without an end was broken off, and keeps what it said', async () => {
  const provider = await startTestProvider([[piece({ content: 'The first half, and' })]])
  const { json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const events = await say('Hello')
  expect(textOf(events)).toBe('The first half, and')
  expect(events.at(-1)).toMatchObject({ type: 'response.failed', code: 'provider_overloaded' })
})

test('a provider that is not there fails the turn and not the server', async () => {
  const { json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: 'http://127.0.0.1:9' })
  expect((await say('Hello')).at(-1)).toMatchObject({ code: 'provider_unreachable' })
  const tested = await json('POST', '/settings/test-providers', {
    providers: [
      { type: 'openai-compatible', apiKey: '' },
      { type: 'anthropic', apiKey: '' },
    ],
  })
  expect(tested).toMatchObject({
    providerStatus: { 'openai-compatible': 'fail', anthropic: 'fail' },
    providerStatusDetails: { anthropic: 'missing API key' },
  })
})
