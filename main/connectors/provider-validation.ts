/*
 * Sends a one-word chat message to a model provider and turns the answer into a verdict on the
 * key. validateProvider chooses the provider's rules, and each of those gives probe an address,
 * headers, a body and a function that judges the answer. What counts as success differs between
 * them, so the judging stays with the provider while sending and connection errors are shared. The
 * request function is handed in by the caller.
 */
import type { ProviderValidation } from '../../shared/ipc-records'
import { MODEL_PROVIDERS } from '../../shared/model-providers'
import {
  isQuorlHost,
  QUORL_API_HOST,
  QUORL_PROBE_MODEL,
  QUORL_REQUEST_KIND_HEADER,
  QUORL_REQUEST_KIND_PROBE,
} from '../home/quorl-urls'
import { messageOf } from '../../node/fetch-error'
import { errorCode } from '../../node/fs-retry'
import type { HttpAnswer, HttpRequest } from '../system/http-request'
import { askForModels, withOfferedModels } from './offered-models'
import { classifyOpenAICompatibleResult, refusal } from './provider-error'

/**
 * Asks a provider whether a key works, with the smallest possible message. The local server has the
 * same rules for the web build: the two must agree.
 */
const ANTHROPIC_API = process.env.BRISEL_ANTHROPIC_URL || MODEL_PROVIDERS.anthropic.address
/**
 * An environment variable that is set but empty also falls back to the usual address.
 */
const OPENAI_API = process.env.BRISEL_OPENAI_URL || MODEL_PROVIDERS.openai.address
/** The hosted service's first API domain, where the gateway has another path. */
const LEGACY_API_DOMAIN = process.env.QUORL_LEGACY_API_DOMAIN ?? ''

/**
 * Sent to the hosted service alone. validateOpenAICompatible leaves it out for other hosts.
 */
const PROBE_HEADERS = { [QUORL_REQUEST_KIND_HEADER]: QUORL_REQUEST_KIND_PROBE }
const PING = [{ role: 'user', content: 'ping' }]

export interface ProviderQuestion {
  readonly provider: string
  readonly apiKey: string
  readonly baseUrl?: string
  readonly model?: string
}

export async function validateProvider(
  { provider, apiKey, baseUrl, model }: ProviderQuestion,
  request: HttpRequest,
): Promise<ProviderValidation> {
  // Empty text for a model or an address counts as not given, hence || and not ??.
  switch (provider) {
    case 'anthropic':
      return validateAnthropic(apiKey, model || 'claude-sonnet-4-6', request)
    case 'quorl':
      return validateQuorl(apiKey, baseUrl || QUORL_API_HOST, request)
    case 'openai-compatible':
      // The model may stay empty here, because its default depends on the host, which is looked at
      // later.
      return validateOpenAICompatible(apiKey, baseUrl || OPENAI_API, model ?? '', request)
    default:
      return { ok: false, error: 'Unknown provider' }
  }
}

/**
 * Success is 200 or 201 and nothing else: a 204 is refused as 'HTTP 204'.
 */
export const validateAnthropic = (
  apiKey: string,
  model: string,
  request: HttpRequest,
): Promise<ProviderValidation> =>
  probe(
    request,
    `${withoutSlash(ANTHROPIC_API)}/v1/messages`,
    { 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' },
    { model, max_tokens: 1, messages: PING },
    ({ status, body }) => (status === 200 || status === 201 ? { ok: true } : refusal(status, body)),
  )

export const validateQuorl = (
  apiKey: string,
  baseUrl: string,
  request: HttpRequest,
): Promise<ProviderValidation> =>
  probe(
    request,
    `${gatewayBase(withoutSlash(baseUrl))}/chat/completions`,
    { Authorization: `Bearer ${apiKey}`, ...PROBE_HEADERS },
    // Some models refuse a budget of one token.
    { model: QUORL_PROBE_MODEL, max_tokens: 20, messages: PING },
    ({ status, body }) => {
      // Replaces the server's own message, so a refused key reads the same whatever the body says.
      if (status === 401 || status === 403) return { ok: false, error: 'Invalid API key' }
      return status >= 200 && status <= 299 ? { ok: true } : refusal(status, body)
    },
  )

/**
 * Sends no token limit, unlike the other two probes. A hosted address entered here is treated as
 * the hosted service: it gets the probe header and, if no model is named, the probe model.
 */
export function validateOpenAICompatible(
  apiKey: string,
  baseUrl: string,
  model: string,
  request: HttpRequest,
): Promise<ProviderValidation> {
  const base = withoutSlash(baseUrl)
  // Judged by the host, so the hosted domain in another server's path doesn't count.
  const hosted = isQuorlHost(base)
  return probe(
    request,
    `${versioned(base)}/chat/completions`,
    { Authorization: `Bearer ${apiKey}`, ...(hosted ? PROBE_HEADERS : {}) },
    { model: model || (hosted ? QUORL_PROBE_MODEL : 'gpt-5.5'), messages: PING },
    ({ status, body }) => classifyOpenAICompatibleResult(status, body),
  )
}

/** What a person's own server has, before they have picked any of it. */
export const listServerModels = (
  baseUrl: string,
  apiKey: string,
  request: HttpRequest,
): Promise<readonly string[]> =>
  askForModels(request, `${versioned(withoutSlash(baseUrl))}/models`, {
    Authorization: `Bearer ${apiKey}`,
  })

async function probe(
  request: HttpRequest,
  url: string,
  headers: Readonly<Record<string, string>>,
  body: object,
  judge: (answer: HttpAnswer) => ProviderValidation,
): Promise<ProviderValidation> {
  try {
    const answer = await request(url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...headers },
      body: JSON.stringify(body),
    })
    // The list of models lies beside the probed path: '/v1/chat/completions' and '/v1/messages'
    // both become '/v1/models'.
    const models = url.replace(/\/(chat\/completions|messages)$/, '/models')
    // Awaited inside the try, so that a failure while asking for the models is also turned into a
    // verdict.
    return await withOfferedModels(judge(answer), request, models, headers)
  } catch (error) {
    return { ok: false, error: `Cannot connect: ${whyNobodyAnswers(error, new URL(url))}` }
  }
}

/**
 * Turns common network codes into advice. Other errors keep their own message.
 */
function whyNobodyAnswers(error: unknown, { host, hostname }: URL): string {
  switch (errorCode(error) ?? '') {
    case 'ECONNREFUSED':
      // Names the port too, since a wrong port is a likely cause. The cases below leave it out, as
      // it plays no part in finding or reaching a machine.
      return `nothing answers at ${host}. Is the server running?`
    case 'ENOTFOUND':
    case 'EAI_AGAIN':
      return `${hostname} can’t be found. Is the address right, and are you online?`
    case 'EHOSTUNREACH':
    case 'ENETUNREACH':
      return `there is no route to ${hostname}. Are you on its network?`
    default:
      return messageOf(error)
  }
}

/**
 * Takes off any number of slashes at the end. It has to run before a path is added, or the address
 * would hold a double slash.
 */
const withoutSlash = (base: string) => base.replace(/\/+$/, '')

const versioned = (base: string) => (/\/v\d/.test(base) ? base : `${base}/v1`)

function gatewayBase(base: string): string {
  if (base.endsWith('/v1')) return base
  // The test for empty text is needed: every string includes the empty one, so without it each
  // address would count as legacy when no domain is set.
  const legacy = LEGACY_API_DOMAIN !== '' && base.includes(LEGACY_API_DOMAIN)
  return legacy ? `${base}/api/v1` : `${base}/v1`
}
