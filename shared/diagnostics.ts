/**
 * The one logging call of both halves. A line holds an event's name and values that pass a fixed
 * rule each, never free text: what people type, tokens and error messages stay out of the output.
 */
const LEVELS = { DEBUG: 10, INFO: 20, WARNING: 30, ERROR: 40 } as const
export type DiagnosticLevel = keyof typeof LEVELS

interface Frame {
  readonly file: string
  readonly line: number
  readonly column: number
}
type Field = string | number | readonly Frame[]
type Line = Record<string, Field>
type Rule = (value: unknown) => value is string | number

const MAX_FRAMES = 32

const matching =
  (pattern: RegExp): Rule =>
  (value): value is string =>
    typeof value === 'string' && pattern.test(value)
const oneOf =
  (...texts: readonly string[]): Rule =>
  (value): value is string =>
    typeof value === 'string' && texts.includes(value)
const wholeFrom =
  (lowest: number): Rule =>
  (value): value is number =>
    Number.isSafeInteger(value) && Number(value) >= lowest

const version = matching(/^\d+(?:\.\d+)*(?:(?:rc|a|b|dev)\d+)?$/)

/** In the order in which a line shows them. */
const FIELDS: readonly (readonly [field: string, rule: Rule])[] = [
  ['server_version', version],
  ['agent_version', version],
  ['target_version', version],
  ['build_channel', oneOf('prod', 'dev', 'staging', 'unknown')],
  [
    'outcome',
    oneOf(
      'repair',
      'not-prod',
      'unknown-installed-version',
      'on-stream',
      'no-latest-version',
      'latest-not-stable',
    ),
  ],
  ['device_key_id', matching(/^hub:vekko:[0-9a-f]{16,64}$/)],
  ['count', wholeFrom(0)],
  ['exit_code', wholeFrom(Number.MIN_SAFE_INTEGER)],
  ['exit_signal', matching(/^SIG[A-Z0-9]{1,12}$/)],
  [
    'config_field',
    oneOf('productName', 'skin', 'theme', 'logoUrl', 'iconUrl', 'appleTouchIconUrl', 'skinLocked'),
  ],
  ['config_source', oneOf('/brand/brand.js')],
  [
    'setting_key',
    oneOf('planning_model', 'coding_model', 'image_model', 'conversation_model', 'intent_model'),
  ],
]

const isFailureStatus: Rule = (value): value is number =>
  Number.isInteger(value) && Number(value) >= 400 && Number(value) <= 599
const isRequestId = matching(/^[0-9a-fA-F-]{32,36}$/)

/** Writes one line, or nothing below the threshold. Takes any values and never throws. */
export function diagnostic(
  logger: string,
  level: DiagnosticLevel,
  event: string,
  ...values: readonly unknown[]
): void {
  if (LEVELS[level] < threshold()) return
  const line: Line = {
    logged_at: new Date().toISOString(),
    logger,
    log_level: level,
    event,
    message: event.replaceAll('_', ' '),
  }
  for (const value of values) {
    try {
      addValue(line, value)
    } catch {
      // A value that refuses to be read costs only itself.
    }
  }
  const text = JSON.stringify(line)
  if (level === 'ERROR') console.error(text)
  else if (level === 'WARNING') console.warn(text)
  else console.log(text)
}

/** What the two halves offer to set the level with. Each has only its own. */
interface Surroundings {
  readonly process?: { readonly env?: Readonly<Record<string, string | undefined>> }
  readonly window?: { readonly localStorage?: { getItem(key: string): string | null } }
}

function threshold(): number {
  try {
    const { process, window } = globalThis as Surroundings
    const name =
      process?.env?.['LOG_LEVEL'] || window?.localStorage?.getItem('diagnostic_log_level') || ''
    const level = name.toUpperCase()
    return Object.hasOwn(LEVELS, level) ? LEVELS[level as DiagnosticLevel] : LEVELS.WARNING
  } catch {
    return LEVELS.WARNING
  }
}

function addValue(line: Line, value: unknown): void {
  if (typeof value !== 'object' || value === null) return
  if (value instanceof Error) {
    line['error_type'] = className(value)
    const stack = stackOf(value)
    if (typeof stack === 'string') line['exception_frames'] = framesOf(stack)
  }
  for (const [field, rule] of FIELDS) {
    const found = stored(value, field)
    if (rule(found)) line[field] = found
  }
  const status = stored(value, 'status')
  if (isFailureStatus(status)) line['status_code'] = status
  const requestId = stored(value, 'request_id')
  if (isRequestId(requestId)) line['request_id'] = requestId
}

/** An own plain value. Computed properties are never read: that would run the caller's code. */
function stored(value: object, key: string): unknown {
  return Object.getOwnPropertyDescriptor(value, key)?.value
}

function className(error: Error): string {
  try {
    const made: unknown = stored(Object.getPrototypeOf(error), 'constructor')
    const name = typeof made === 'function' ? stored(made, 'name') : undefined
    if (typeof name === 'string' && /^[A-Za-z][A-Za-z0-9_]{0,63}$/.test(name)) return name
  } catch {
    // Nothing to read: the plain name serves.
  }
  return 'Error'
}

// Some engines keep the stack behind a getter of their own. It is taken here, once, because an
// error can put its own getter in that place.
const nativeStack =
  Object.getOwnPropertyDescriptor(new Error('sample'), 'stack') ??
  Object.getOwnPropertyDescriptor(Error.prototype, 'stack')

function stackOf(error: Error): unknown {
  const read = () => {
    const own = Object.getOwnPropertyDescriptor(error, 'stack')
    return own && 'value' in own ? own.value : nativeStack?.get?.call(error)
  }
  return isComputed(error, 'name') || isComputed(error, 'message') ? withPlainHeader(read) : read()
}

function isComputed(error: Error, key: string): boolean {
  for (let at: object | null = error; at; at = Object.getPrototypeOf(at)) {
    const found = Object.getOwnPropertyDescriptor(at, key)
    if (found) return found.get !== undefined
  }
  return false
}

/**
 * The engine writes the stack's text when it is first read, and asks the error for its name and
 * message for the first line. Where those are computed, the text is written without them.
 */
function withPlainHeader(read: () => unknown): unknown {
  const engine = Error as { prepareStackTrace?: unknown }
  const before = Object.getOwnPropertyDescriptor(engine, 'prepareStackTrace')
  engine.prepareStackTrace = (_: unknown, sites: readonly unknown[]) =>
    ['Error', ...sites.map((site) => `    at ${site}`)].join('\n')
  try {
    return read()
  } finally {
    if (before) Object.defineProperty(engine, 'prepareStackTrace', before)
    else delete engine.prepareStackTrace
  }
}

// Starts only where a name starts, so that a long run of letters is read once.
const SOURCE_LOCATION = /(?<![\w.-])([\w.-]+\.(?:[cm]?[jt]s|[jt]sx))(?:\?[^)]*)?:(\d+):(\d+)/

function framesOf(stack: string): readonly Frame[] {
  return stack
    .split('\n', MAX_FRAMES + 1)
    .slice(1)
    .flatMap((text) => {
      const [, file, line, column] = SOURCE_LOCATION.exec(text) ?? []
      return file ? [{ file, line: Number(line), column: Number(column) }] : []
    })
}
