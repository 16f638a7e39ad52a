import { whoIs } from './connections'
import type { Connection } from './connections'
import { defaultModel, knownModels } from './models'
import type { Settings } from '../store/settings'
import { ONLY_RESPONSES } from './objections'
import { readRefusal } from './refusals'
import { noAnswerOf, send } from './wire'

const PROBE_TIMEOUT_MS = 15_000
const MOST_NAMED = 8

export interface ProbeResult {
  readonly status: 'ok' | 'fail'
  readonly detail: string
}

/** One tiny question: the only thing that tells a working key from one that merely looks right. */
export async function probe(
  connection: Connection,
  model: string,
  settings: Settings,
): Promise<ProbeResult> {
  const { type, key, baseUrl, protocol } = connection
  if (key === '' && type !== 'openai_compatible') return fail('missing API key')
  if (baseUrl === '') return fail('missing base URL')
  const asked = model || (await defaultModel(connection, settings)) || 'gpt-5.5'
  const question = { model: asked, messages: [{ role: 'user', content: 'ping' }] }
  const [path, body] =
    protocol === 'messages'
      ? ['/messages', { ...question, max_tokens: 1 }]
      : ['/chat/completions', question]
  try {
    const response = await send(connection, path, body, AbortSignal.timeout(PROBE_TIMEOUT_MS))
    const answer = await response.text()
    if (response.ok && answer.trimStart().startsWith('<')) return fail(noAnswerOf(connection))
    if (response.ok) return { status: 'ok', detail: '' }
    const { message } = readRefusal(answer)
    // Known there, and asked in that protocol from the first message on.
    if (ONLY_RESPONSES.test(message)) return { status: 'ok', detail: '' }
    const isAboutModel = response.status === 404 && /model/i.test(message)
    const names = isAboutModel ? (await knownModels(connection, settings)).slice(0, MOST_NAMED) : []
    // The page has its own words for a bare number.
    if (names.length > 0) return fail(`${message} – ${whoIs(connection)} has ${names.join(', ')}.`)
    return fail(`HTTP ${response.status}${message ? `: ${message}` : ''}`)
  } catch (error) {
    const timedOut = error instanceof Error && error.name === 'TimeoutError'
    return fail(timedOut ? 'ReadTimeout' : error instanceof Error ? error.message : String(error))
  }
}

const fail = (detail: string): ProbeResult => ({ status: 'fail', detail })
