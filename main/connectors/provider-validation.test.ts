/*
 * Checks how provider answers turn into verdicts and which address each question goes to. A fake
 * request function records what is sent and gives back a fixed answer or throws, so no provider is
 * reached. The tables cover one question per row; the offer of other model names has a test of its
 * own.
 */
import { expect, test } from 'vitest'
import { BUILD_HOSTED_DOMAIN } from '../../shared/build-channel.gen'
import type { HttpAnswer, HttpRequestOptions } from '../system/http-request'
import { type ProviderQuestion, validateProvider } from './provider-validation'

const hosted = `https://api.${BUILD_HOSTED_DOMAIN}`

/**
 * Fills in a provider and key that a row can overwrite. An Error given as the answer is thrown, as
 * a failed connection would be.
 */
async function ask(question: Partial<ProviderQuestion>, answer: HttpAnswer | Error) {
  const sent: { url: string; options: HttpRequestOptions }[] = []
  const result = await validateProvider(
    { provider: 'openai-compatible', apiKey: 'key', ...question },
    async (url, options = {}) => {
      sent.push({ url, options })
      if (answer instanceof Error) throw answer
      return answer
    },
  )
  // Takes the first request, which is the probe itself; a later one may ask for the list of
  // models.
  return { result, url: sent[0]?.url, headers: sent[0]?.options.headers ?? {} }
}

const message = (text: string) => JSON.stringify({ error: { message: text } })

// The last column is the expected error, and null stands for success. The two rows with 204 differ
// on purpose: validateAnthropic accepts 200 and 201, validateQuorl any status from 200 to 299.
test.each<[string, Partial<ProviderQuestion>, HttpAnswer | Error, string | null]>([
  ['a good key', { provider: 'anthropic' }, { status: 200, body: '' }, null],
  ['a message', { provider: 'anthropic' }, { status: 400, body: message(' No. ') }, 'No.'],
  ['no message', { provider: 'anthropic' }, { status: 400, body: '<html>' }, 'HTTP 400'],
  ['an odd success', { provider: 'anthropic' }, { status: 204, body: '' }, 'HTTP 204'],
  ['an empty success', { provider: 'quorl' }, { status: 204, body: '' }, null],
  ['a refused key', { provider: 'quorl' }, { status: 403, body: message('x') }, 'Invalid API key'],
  ['a success', {}, { status: 201, body: '' }, null],
  [
    'a bad key told as a bad request',
    {},
    { status: 400, body: `[${message('API key not valid. Please pass a valid API key.')}]` },
    'Invalid API key',
  ],
  ['a wrapped error', {}, { status: 404, body: `[${message('No model.')}]` }, 'No model.'],
  [
    'a quota',
    {},
    { status: 429, body: message('The quota of this API key is used up.') },
    'The quota of this API key is used up.',
  ],
  ['no answer', {}, new Error('refused'), 'Cannot connect: refused'],
  ['no answer at any address', {}, new AggregateError([new Error('a')]), 'Cannot connect: a'],
  [
    'a server that is off',
    { baseUrl: 'http://127.0.0.1:11434/v1' },
    Object.assign(new Error('connect ECONNREFUSED'), { code: 'ECONNREFUSED' }),
    'Cannot connect: nothing answers at 127.0.0.1:11434. Is the server running?',
  ],
  ['another provider', { provider: 'other' }, { status: 200, body: '' }, 'Unknown provider'],
])('%s', async (_name, question, answer, error) => {
  const { result } = await ask(question, answer)
  expect(result).toEqual(error === null ? { ok: true } : { ok: false, error })
})

test('a refused model brings the names that the server has', async () => {
  // Nine models, one more than the message names, so the rest must show up as '(+1)'.
  const data = Array.from({ length: 9 }, (_, at) => ({ id: `m${at + 1}` }))
  // Answers by address: the list exists, and anything else gets the refusal of the model.
  const result = await validateProvider(
    { provider: 'openai-compatible', apiKey: '', baseUrl: 'http://a.test/v1', model: 'x' },
    async (url) =>
      url === 'http://a.test/v1/models'
        ? { status: 200, body: JSON.stringify({ data }) }
        : { status: 404, body: message("model 'x' not found") },
  )
  expect(result).toEqual({
    ok: false,
    error: "model 'x' not found – this server has m1, m2, m3, m4, m5, m6, m7, m8 (+1).",
  })
})

// The columns are the question, the address it must reach and whether the probe header goes along.
// Trailing slashes vanish, and a version already in the path isn't added twice. In the last row
// the hosted domain stands in the path of another host, which must not get the header.
test.each<[Partial<ProviderQuestion>, string, boolean]>([
  [{ provider: 'quorl', baseUrl: `${hosted}/v1/` }, `${hosted}/v1/chat/completions`, true],
  [{ provider: 'quorl', baseUrl: hosted }, `${hosted}/v1/chat/completions`, true],
  [{ baseUrl: `${hosted}//` }, `${hosted}/v1/chat/completions`, true],
  [
    { baseUrl: 'https://a.example/v1beta/openai/' },
    'https://a.example/v1beta/openai/chat/completions',
    false,
  ],
  [
    { baseUrl: `https://a.example/${BUILD_HOSTED_DOMAIN}` },
    `https://a.example/${BUILD_HOSTED_DOMAIN}/v1/chat/completions`,
    false,
  ],
])('%j is asked at %s', async (question, expected, marked) => {
  const { url, headers } = await ask(question, { status: 200, body: '' })
  expect(url).toBe(expected)
  // Looks for the header's name alone, whatever its value is.
  expect('X-Quorl-Request-Kind' in headers).toBe(marked)
})
