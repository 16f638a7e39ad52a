/*
 * Checks the request layer: how answers, refusals and time-outs reach the caller, which locale is
 * sent, when requests are shared and what the health probe stores. Each test that makes requests
 * sets the server's answer before it calls trial.api, and a later answer replaces the earlier one.
 */
import { expect, test, vi } from 'vitest'
import { installId } from '../lib/install-id'
import { tryApi } from './testing'

const trial = tryApi()

test('an answer without a body counts as done, one that is no record fails like a refusal', async () => {
  trial.answer((_, response) => response.writeHead(204).end())
  expect(await trial.api.apiJson('/projects/1', { method: 'DELETE' })).toEqual({ ok: true })
  trial.answerJson(['a'])
  await expect(trial.api.apiRecord('/projects/1')).rejects.toBeInstanceOf(trial.api.ApiError)
})

test('a refusal says what the server said, or which request it was', async () => {
  trial.answerJson({ detail: 'Name taken', code: 'taken' }, 409)
  await expect(trial.api.apiJson('/projects/')).rejects.toMatchObject({
    message: 'Name taken',
    status: 409,
    code: 'taken',
    body: { detail: 'Name taken' },
  })
  // The body is no JSON, so the message is built from the path and the status, and code is null.
  trial.answer((_, response) => response.writeHead(500).end('<html>Bad gateway</html>'))
  await expect(trial.api.apiJson('/projects/')).rejects.toMatchObject({
    message: 'API /projects/ returned 500',
    code: null,
  })
})

test('a time-out covers the whole exchange, and gives way to a signal of the caller', async () => {
  // The body is begun but never ended, so the time-out has to strike while it is still being read.
  trial.answer((_, response) => response.write('{'))
  await expect(trial.api.apiJson('/slow', { timeoutMs: 20 })).rejects.toMatchObject({
    name: 'AbortError',
  })
  trial.answer((_, response) => setTimeout(() => response.end('{}'), 60))
  // This signal is never aborted. The answer after 60 ms still arrives despite the limit of 20,
  // because the signal takes the place of the time-out.
  const { signal } = new AbortController()
  expect(await trial.api.apiJson('/slow', { timeoutMs: 20, signal })).toEqual({})
})

test('the caller may name the language of an answer', async () => {
  trial.answerJson({})
  await trial.api.apiJson('/a', { headers: { 'x-brisel-ui-locale': 'ja' } })
  await trial.api.apiJson('/a')
  const locales = trial.asked.map(({ headers }) => headers['x-brisel-ui-locale'])
  expect(locales).toEqual(['ja', 'en'])
})

test('who asks for the same thing at the same time shares one request', async () => {
  const start = vi.fn(async () => start.mock.calls.length)
  const ask = (options = {}) => trial.api.dedupeRequest('projects', start, options)
  // The first two share run 1. forceFresh starts run 2 although the first is still open, and the
  // last caller joins the newer run.
  expect(await Promise.all([ask(), ask(), ask({ forceFresh: true }), ask()])).toEqual([1, 1, 2, 2])
  expect(start).toHaveBeenCalledTimes(2)
  // Both runs have settled by now and no result is kept, so this starts a third.
  await ask()
  expect(start).toHaveBeenCalledTimes(3)
})

test('the health probe never fails, and tells the id of the installation', async () => {
  trial.answerJson({}, 503)
  expect(await trial.api.fetchHealth()).toEqual({ status: 'offline', vekko_available: false })
  // The offline answer carries no aid, so nothing is stored until a probe succeeds.
  expect(installId.get()).toBeNull()
  trial.answerJson({ status: 'ok', aid: 'i1' })
  expect(await trial.api.fetchHealth()).toEqual({ status: 'ok', aid: 'i1' })
  expect(installId.get()).toBe('i1')
})
