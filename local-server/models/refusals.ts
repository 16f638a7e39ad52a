import { asList, asText, isRecord, type JsonRecord, parseJson, trimmed } from '../../shared/json'
import { whoIs } from './connections'
import type { Connection } from './connections'
import { ProviderError } from './model'

/** What a provider said of its refusal. Each has a shape of its own for it. */
interface Told {
  /** The sentence for people. */
  readonly message: string
  /** Its names for the kind of fault, such as `rate_limit_exceeded`. */
  readonly names: string
  readonly status: number
}

/** An event of an answer that is none: some providers begin with success, and refuse then. */
export const isRefusal = (event: JsonRecord) =>
  Boolean(event.error) ||
  event.type === 'error' ||
  event.object === 'error' ||
  (asText(event.message) !== '' && event.choices === undefined)

/** Nobody waits for a month: more is a point in time, or nonsense that no date can hold. */
const LONGEST_WAIT_S = 30 * 24 * 60 * 60

export async function refusalOf(connection: Connection, response: Response) {
  const { status } = response
  const told = readRefusal(await response.text().catch(() => ''))
  const message = told.message || `${whoIs(connection)} answered with HTTP ${status}.`
  const code = codeOf({ ...told, status })
  const seconds = Number(response.headers.get('retry-after')) || secondsIn(message)
  const wait =
    code === 'rate_limited' && seconds > 0 && seconds < LONGEST_WAIT_S
      ? { retry_after: seconds, retry_at: inSeconds(seconds) }
      : {}
  return new ProviderError(connection, code, message, { ...wait, ...named(told) })
}

const SECONDS: Readonly<Record<string, number>> = { h: 3600, m: 60, s: 1, ms: 0.001 }

/** Some say it in their sentence alone: "Please try again in 1m2.5s." */
function secondsIn(message: string): number {
  const time = /(?:retry|try again) in ((?:[\d.]+(?:ms|[hms]))+)/i.exec(message)?.[1] ?? ''
  const parts = time.matchAll(/([\d.]+)(ms|[hms])/g)
  const seconds = Array.from(parts, ([, count, unit]) => Number(count) * (SECONDS[unit ?? ''] ?? 0))
  return Math.ceil(seconds.reduce((sum, part) => sum + part, 0))
}

/** @param event what the provider said of it, where it did */
export function brokenOff(connection: Connection, event: JsonRecord = {}) {
  const told = readRefusal(JSON.stringify(event))
  const message = told.message || `${whoIs(connection)} broke off in the middle of its answer.`
  const code = told.message ? codeOf(told) : codeOf({ ...told, status: told.status || 500 })
  return new ProviderError(connection, code, message, named(told))
}

const named = ({ names }: Told): JsonRecord => (names === '' ? {} : { provider_code: names })

const LONGEST_PLAIN_TEXT = 500

export function readRefusal(body: string): Told {
  const value = parseJson(body)
  // Some wrap the object in a list.
  const first = Array.isArray(value) ? asList(value)[0] : value
  if (isRecord(first)) return readFields(first)
  const plain = typeof first === 'string' ? first : body.trim()
  const isSentence = !plain.startsWith('<') && plain.length <= LONGEST_PLAIN_TEXT
  return { message: isSentence ? plain : '', names: '', status: 0 }
}

function readFields(fields: JsonRecord): Told {
  const { error, detail, errors } = fields
  const inner = [error, detail].find(isRecord) ?? {}
  const sentences = [
    // A gateway repeats what the model's own server said to it.
    isRecord(inner.metadata) ? inner.metadata.raw : '',
    inner.message,
    fields.message,
    error,
    detail,
    ...[...asList(detail), ...asList(errors)].map((one) =>
      isRecord(one) ? withPlace(asText(one.msg) || asText(one.message), one.loc) : one,
    ),
  ]
    .map((sentence) => unwrapped(trimmed(sentence)))
    .filter((sentence) => sentence !== '')
  const marks = [inner.code, inner.status, inner.type, fields.code, fields.status, fields.type]
  return {
    // A bare name such as "SyntaxError" tells less than the sentence beside it.
    message: sentences.find((sentence) => /\s/.test(sentence)) ?? sentences[0] ?? '',
    names: [...marks, error].filter((mark) => /^[a-z]\w*$/i.test(asText(mark))).join(' '),
    status: marks.map(Number).find((mark) => mark >= 400 && mark < 600) ?? 0,
  }
}

/** Where a fault lies says more than that there is one. */
const withPlace = (message: string, place: unknown) =>
  [message, asList(place).join('.')].filter((part) => part !== '').join(': ')

/** Some put the other's whole answer where the sentence belongs. */
const unwrapped = (sentence: string): string =>
  sentence.startsWith('{') ? readRefusal(sentence).message || sentence : sentence

/** A bare mention of the key does not count: a new one would not help then. */
const BAD_KEY =
  /api[ _]?key( is)? (not valid|invalid)|(invalid|incorrect|pass a valid) api[ _]?key/i
const UNKNOWN_MODEL = /(invalid|unknown|not a valid) model|model\b.*\bnot (found|exist)/i

/** How a provider names a call that its own model wrote wrongly. */
const WRONG_CALL = 'tool_use_failed'

/** By the providers' names for them. The first that fits counts. */
const KINDS = [
  [/invalid_(api_)?key|authenti|unauthori[sz]ed|permission/i, 'provider_auth'],
  [/model_?not_?(found|exist)|(unknown|invalid)_model/i, 'model_not_found'],
  // Waiting brings no money.
  [/quota|billing|credit|payment/i, 'provider_error'],
  [/rate_?limit|too_?many_?requests|resource_?exhausted|throttl/i, 'rate_limited'],
  // The model does better the next time.
  [new RegExp(WRONG_CALL), 'provider_overloaded'],
  [/overload|unavailable|server_?error|api_error|timeout/i, 'provider_overloaded'],
] as const

function codeOf({ status, message, names }: Told): string {
  if (status === 401 || status === 403 || BAD_KEY.test(message)) return 'provider_auth'
  const isUnknown = status === 404 ? /model/i.test(message) : UNKNOWN_MODEL.test(message)
  if (isUnknown) return 'model_not_found'
  const named = KINDS.find(([kind]) => kind.test(names))?.[1]
  if (named) return named
  if (status === 429) return 'rate_limited'
  return status >= 500 ? 'provider_overloaded' : 'provider_error'
}

const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString()

/** What a request can hold that is too much for a provider or its model. */
export type Excess = 'older pictures' | 'a picture' | 'room' | 'tools' | 'pictures'

type Kinds = readonly (readonly [Excess, RegExp])[]

const ABOUT_PICTURES = /image|vision|multimodal/i
/** Said of certain pictures, and not of all that a model could be shown. */
const ABOUT_SOME_PICTURES: Kinds = [
  ['older pictures', /too many|up to \d+ images|at most/i],
  [
    'a picture',
    /too (large|big|many|small)|exceed|dimension|pixel|\bbytes\b|\d ?MB\b|format|decod|corrupt|process image|invalid image/i,
  ],
]
const ABOUT_ALL: Kinds = [
  // It is counted in tokens, in bytes, and by the minute. Some servers call the time for an answer a context.
  [
    'room',
    /context(?!=| cancell?ed| deadline)|too[ _]?(long|large|many tokens)|token count|exceeds the maximum|HTTP 413/i,
  ],
  ['tools', /\btools?\b|function calling is not/i],
]
const IS_BUSY = /overloaded|\bbusy\b|at capacity|temporarily/i

export interface Refused {
  readonly refusal: string
  /** The likeliest first. What a request doesn't hold isn't meant. */
  readonly excesses: readonly Excess[]
}

/** What to leave out of a request that was refused. Empty where asking for less is of no use. */
export function excessesIn({ code, message, more }: ProviderError, model: string): Refused {
  // The name of a model can speak of vision, whatever its server refuses.
  const name = model.replaceAll(/^.*\/|:.*$/g, '')
  const refusal = `${message.replaceAll(name, '')} ${asText(more.provider_code)}`
  // A call that a model wrote wrongly says nothing of what it knows.
  if (refusal.includes(WRONG_CALL)) return { refusal: '', excesses: [] }
  const isPassing = code === 'rate_limited' || IS_BUSY.test(refusal)
  const isAboutPictures = !isPassing && ABOUT_PICTURES.test(refusal)
  const isAboutSome = isAboutPictures && !/context|token/i.test(refusal)
  const kinds: Kinds = [
    ...(isAboutSome ? ABOUT_SOME_PICTURES : []),
    ...ABOUT_ALL,
    ...(isAboutPictures ? [['pictures', ABOUT_PICTURES] as const] : []),
  ]
  return {
    refusal,
    excesses: kinds.filter(([, words]) => words.test(refusal)).map(([excess]) => excess),
  }
}
