/*
 * Runs the settings client against a loopback server and checks both what it answers and which
 * requests it sends. Each test sets the server's answers through `trial`, calls the client, then
 * often compares `writes()` with the requests it expects. The client keeps its snapshot of loaded
 * settings from one test to the next, so a test that depends on it loads or saves first.
 */
import { expect, test, vi } from 'vitest'
import { tryApi } from './testing'

const trial = tryApi()

const ROWS = [
  { key: 'decision_model_url', value: 'http://a', is_set: true },
  { key: 'tone', value: 'balanced', is_set: true },
]
/**
 * Setting a new answer empties `trial.asked`, so this lists only what was sent since then. The
 * `trim` removes the space left by a request without a body, as in `DELETE
 * /settings/decision_model_url`.
 */
const writes = () =>
  trial.asked
    .filter(({ method, path }) => method !== 'GET' && !path.endsWith('/validate'))
    .map(({ method, path, body }) => `${method} ${path.replace('/api/v1', '')} ${body}`.trim())

test('without a server there are settings that say so', async () => {
  trial.answerJson({}, 503)
  expect(await trial.api.fetchSettings()).toMatchObject({
    configReady: false,
    configError: 'Backend is offline.',
    providers: [],
  })
  // Null means unknown here, which a caller can tell from a person who does not want to be asked.
  expect(await trial.api.readBrowserApproveSteps()).toBeNull()
})

test('a setting without a value is cleared, and what a server lacks counts as cleared', async () => {
  trial.answer(({ method }, response) => {
    if (method === 'DELETE') response.writeHead(404)
    response.end(JSON.stringify(method === 'GET' ? ROWS : {}))
  })
  // Clearing skips settings that the loaded snapshot lacks. `ROWS` has the decision model's URL
  // but no publish URL, so one DELETE goes out for two nulls, and its 404 still counts as cleared.
  await trial.api.fetchSettings()
  const saved = await trial.api.updateSettings({ decisionModelUrl: null, publishUrl: null })
  expect(writes()).toEqual(['DELETE /settings/decision_model_url'])
  expect(saved).toMatchObject({ updated: [], committedPatch: { decisionModelUrl: null } })
})

test('saves wait for each other, and a failed one holds nothing up', async () => {
  let tone = 'balanced'
  trial.answer(({ method, body }, response) => {
    if (method === 'PUT' && body.includes('rude')) response.writeHead(422)
    else if (method === 'PUT') tone = JSON.parse(body).values.tone
    response.end(JSON.stringify(method === 'GET' ? [{ key: 'tone', value: tone }] : {}))
  })
  // All three are called before any has finished. The first stores `dry`, the second is refused
  // with 422 and leaves the snapshot alone, so the third finds no difference and has nothing to
  // write.
  const results = await Promise.allSettled([
    trial.api.updateSettings({ tone: 'dry' }),
    trial.api.updateSettings({ tone: 'rude' }),
    trial.api.updateSettings({ tone: 'dry' }),
  ])
  expect(results).toMatchObject([
    { status: 'fulfilled' },
    { reason: { message: expect.stringMatching(/^Failed to save settings: /), failed: ['tone'] } },
    { value: { updated: [], settings: { tone: 'dry' } } },
  ])
})

test('the hosted key goes to the desktop, and to the server only where nobody else keeps it', async () => {
  trial.answerJson({})
  const { host } = await import('../../platform/host')
  const keep = vi.spyOn(host, 'verdileSetUserKey')
  const providers = [
    { type: 'quorl-cloud', apiKey: 'key' },
    { type: 'openai', apiKey: 'sk' },
  ]
  keep.mockResolvedValueOnce({ ok: true, supported: true, reason: undefined })
  const { committedPatch } = await trial.api.updateSettings({ quorlApiKey: 'key', providers })
  // Only the hosted provider's entry is masked; the other one keeps its key `sk`.
  const masked = [{ type: 'quorl-cloud', apiKey: '***' }, providers[1]]
  expect(writes()).toEqual([
    `PUT /settings/ ${JSON.stringify({ values: { providers_json: JSON.stringify(masked) } })}`,
  ])
  expect(committedPatch).toMatchObject({ quorlApiKey: '***' })

  trial.answerJson({})
  keep.mockResolvedValueOnce({ ok: false, supported: true, reason: 'locked' })
  await expect(trial.api.updateSettings({ quorlApiKey: 'a', tone: 'x' })).rejects.toMatchObject({
    message: 'Failed to save settings: locked',
    failed: ['quorlApiKey'],
  })
  // The key is handed over before anything is written, so a refusal by the desktop also holds back
  // `tone`, although `failed` names the key alone.
  expect(writes()).toEqual([])

  // Without support on the desktop, the key stays among the values for the server.
  keep.mockResolvedValueOnce({ ok: false, supported: false, reason: undefined })
  await trial.api.updateSettings({ quorlApiKey: 'b' })
  expect(writes()).toEqual(['PUT /settings/ {"values":{"quorl_api_key":"b"}}'])
})

test('an older server reveals the hosted key as one of its settings', async () => {
  trial.answer(({ path }, response) => {
    // The newer path gets a 404 here, which sends the client on to this one.
    const isOld = path.endsWith('/reveal-key/quorl')
    response.writeHead(isOld ? 200 : 404).end(JSON.stringify({ value: 'key' }))
  })
  expect(await trial.api.revealInferenceKey()).toBe('key')
  // A 409 is passed on with the server's words, while the 500 below ends as an empty string.
  trial.answerJson({ detail: 'Sign in first' }, 409)
  await expect(trial.api.revealInferenceKey()).rejects.toThrow('Sign in first')
  trial.answerJson({}, 500)
  expect(await trial.api.revealInferenceKey()).toBe('')
})
