import { asText, isRecord, isText, type JsonRecord } from '../../shared/json'
import { lengthOfObject, readArgs } from './begun-object'
import { withCalls } from './chat-completions-api'
import { toolMeant } from './fitting-args'
import { newCallId } from './model'
import { beginsInPython, readPythonCall } from './python-call'
import type { ModelCall, ModelPart, ModelRequest, ModelTool } from './model'

const FENCE = /^\s*(?:```|~~~)/
/** Within a line it belongs to a text about calls. */
const MARK = /<tool_call>|<function_calls>|<\|(?:python_tag|tool_call\w*)\|>|\[TOOL_CALLS\]/

/**
 * Small models write their calls into the answer. One is taken as such only where it ends the answer,
 * outside of other code, and was in nothing that the model has read: what a page or a file says must not act.
 */
export async function* takeWrittenCalls(
  parts: AsyncIterable<ModelPart>,
  request: ModelRequest,
): AsyncGenerator<ModelPart> {
  let said = ''
  for await (const part of withThoughtCalls(withWrittenCalls(parts, request), request)) {
    if (part.kind === 'text') said += part.text
    else if (part.kind === 'no-text') said = ''
    yield part
  }
  const calls = callsWithin(said, request).map((text) => ({
    text,
    wasRead: wasRead(text, request),
  }))
  if (calls.length > 0) yield { kind: 'unmade', calls }
}

/** Some end their thoughts with a call, and say nothing after that. */
async function* withThoughtCalls(
  parts: AsyncIterable<ModelPart>,
  request: ModelRequest,
): AsyncGenerator<ModelPart> {
  let thought = ''
  let isSilent = true
  let echo: JsonRecord = { role: 'assistant', content: '' }
  let hasEcho = false
  for await (const part of parts) {
    if (part.kind === 'thought') thought += part.text
    else if (part.kind === 'text') isSilent &&= part.text.trim() === ''
    else if (part.kind === 'call-start' || part.kind === 'cut-off') isSilent = false
    else if (part.kind === 'echo') isSilent &&= isText(part.message.content)
    if (part.kind === 'echo' && isSilent) [echo, hasEcho] = [part.message, true]
    else yield part
  }
  if (!isSilent) return
  const calls = callsAtEndOf(thought, request)
  yield* callParts(calls)
  if (calls.length > 0)
    yield { kind: 'echo', message: withCalls({ ...echo, content: '' }, thought, calls) }
  else if (hasEcho) yield { kind: 'echo', message: echo }
}

function* callParts(calls: readonly ModelCall[]): Generator<ModelPart> {
  for (const call of calls) {
    yield { kind: 'call-start', id: call.id, name: call.name }
    yield { kind: 'call', call }
  }
}

/** Of those in the answers of a task, the oldest first: the calls that the model has made up by itself. */
export function ownCallsIn(unmade: readonly JsonRecord[]): readonly string[] {
  const latest = new Map(unmade.map((call) => [asText(call.text), call.wasRead]))
  return [...latest].flatMap(([text, hasRead]) => (text !== '' && hasRead === false ? [text] : []))
}

async function* withWrittenCalls(
  parts: AsyncIterable<ModelPart>,
  request: ModelRequest,
): AsyncGenerator<ModelPart> {
  const mayBeCall = beginningsOf(request.tools)
  let reader = openReader(mayBeCall)
  for await (const part of parts) {
    if (part.kind === 'text') {
      const text = reader.read(part.text)
      yield text === '' ? { kind: 'call-text', text: part.text } : { kind: 'text', text }
      continue
    }
    if (part.kind === 'no-text') reader = openReader(mayBeCall)
    // The answer has ended, or goes on with a call of the usual kind.
    const held = part.kind === 'echo' || part.kind === 'call-start' ? reader.end() : ''
    // In another form it comes from a model that knows how calls are made.
    const isPlain = part.kind === 'echo' && isText(part.message.content)
    const calls = isPlain ? callsIn(held, request) : []
    if (calls.length === 0 && held !== '') yield { kind: 'text', text: held }
    yield* callParts(calls)
    yield part.kind === 'echo' && calls.length > 0
      ? { kind: 'echo', message: withCalls(part.message, held, calls) }
      : part
  }
  const rest = reader.end()
  if (rest !== '') yield { kind: 'text', text: rest }
}

/** As much as tells whether a text begins as a call does. */
const BEGINNING = 200
const PLACES = ['', '```', '```json', '```tool', '```tool_call']
const MARKED = [
  '<tool_call>',
  '<|tool_call',
  '<|python_tag|>',
  '[TOOL_CALLS]',
  '<function_calls>',
  '```tool_code',
]
const OBJECTS = ['{', '{"type":"function",', '{"type":"function","function":{', '{"function":{']
/** What small models call the parts of a call. */
const NAMES = ['name', 'tool', 'tool_name', 'action']
const ARGUMENTS = ['arguments', 'parameters', 'args', 'tool_input', 'action_input']

/** Names can be nearly right. */
const signsOf = (text: string) => text.replaceAll(/[\s_-]+/g, '').toLowerCase()

function beginningsOf(tools: readonly ModelTool[]): (start: string) => boolean {
  const names = tools.flatMap(({ name }) => [name, `functions.${name}`])
  const marked = names.flatMap((name) => [`<function=${name}>`, `<invoke name="${name}">`])
  const objects = names.flatMap((name) =>
    OBJECTS.flatMap((one) => NAMES.map((field) => `${one}"${field}":"${name}"`)),
  )
  const coded = PLACES.flatMap((place) => objects.map((one) => place + one))
  const known = [...MARKED, ...marked, ...coded].map(signsOf)
  return (start) => {
    const begun = start.slice(0, BEGINNING)
    const signs = signsOf(begun)
    const isKnown = known.some((one) => one.startsWith(signs) || signs.startsWith(one))
    return isKnown || beginsInPython(begun, names)
  }
}

/** A mark that has not come as a whole is no word after a call. */
const LONGEST_MARK = 20

/** Lets an answer pass, up to a line that begins as a call does. */
function openReader(mayBeCall: (start: string) => boolean) {
  let line = ''
  let isInCode = false
  let held = ''
  let lookAgainAt = 0
  let isOver = false

  function pass(text: string): string {
    let passed = ''
    for (const piece of text.split(/(?<=\n)/)) {
      line += piece
      const next = passed.length + piece.length
      const begun = line.trimStart()
      const isCall = begun !== '' && mayBeCall(begun + text.slice(next, next + BEGINNING))
      if (!isInCode && isCall) {
        held = text.slice(passed.length)
        return passed
      }
      passed += piece
      if (!piece.endsWith('\n')) continue
      if (FENCE.test(line)) isInCode = !isInCode
      else if (!isInCode && MARK.test(line)) {
        isOver = true
        return text
      }
      line = ''
    }
    return passed
  }

  /** A call can hold a long file, and is not looked through with each of its pieces. */
  function hasWordsAfter(): boolean {
    if (held.length < lookAgainAt) return false
    lookAgainAt = held.length * 1.5
    const { rest } = readCalls(held)
    return rest.length > LONGEST_MARK && !mayBeCall(rest) && !MADE_UP.test(rest)
  }

  return {
    /** Answers what can be shown. */
    read(text: string): string {
      if (isOver) return text
      if (held === '') return pass(text)
      const isKnown = held.length > 2 * BEGINNING
      held += text
      // An example of a call, or something that only begins like one.
      const isCall = isKnown || mayBeCall(held.trimStart())
      isOver = isCall && hasWordsAfter()
      if (isCall && !isOver) return ''
      const released = held
      held = ''
      line = ''
      return isOver ? released : pass(released)
    },
    /** Answers what was held back. */
    end(): string {
      const rest = held
      held = ''
      isOver = true
      return rest
    },
  }
}

/** A call as it stands there. */
interface Written {
  readonly text: string
  readonly name: string
  readonly args: Pick<ModelCall, 'args' | 'begun'>
}

/** What stands around calls and between them. */
const MARKS =
  /^(?:\s|<\/?(?:tool_call|function_calls)>|```\w*|<\|\/?\w+\|>|\[TOOL_CALLS\]|[[\],;])+/
const LAST_MARKS = /(?:\s|<\/(?:tool_call|function_calls)>|```)+$/

/** Some go on with what they think that the tool says. */
const MADE_UP = /^<tool_response>/

/** The calls that a text begins with, and what comes after them. */
function readCalls(text: string): { readonly calls: readonly Written[]; readonly rest: string } {
  const calls: Written[] = []
  let rest = text.replace(LAST_MARKS, '').replace(MARKS, '')
  for (;;) {
    const call = readCall(rest)
    if (!call) return { calls, rest }
    calls.push(call)
    rest = rest.slice(call.text.length).replace(MARKS, '')
  }
}

const readCall = (written: string): Written | null =>
  readObject(written) ?? readFunction(written) ?? readNamed(written) ?? readPython(written)

/** `{"name":"run","arguments":{…}}`, also with other names for its parts. */
function readObject(written: string): Written | null {
  if (!written.startsWith('{')) return null
  const text = written.slice(0, lengthOfObject(written))
  const { args: whole, begun = whole } = readArgs(text)
  const call = isRecord(begun.function) ? begun.function : begun
  const given = ARGUMENTS.map((field) => call[field]).find((value) => value !== undefined)
  const named = NAMES.map((field) => asText(call[field])).find((name) => name !== '') ?? ''
  // Many other things have a name.
  const isCall = given !== undefined || Object.keys(call).join() === 'name'
  const args = isRecord(given) ? { args: given } : readArgs(asText(given) || '{}')
  return {
    text,
    name: isCall ? named : '',
    args: begun === whole ? args : { args: {}, begun: args.begun ?? args.args },
  }
}

const FUNCTION =
  /^<(?:function=|invoke name=")([^">\s]+)"?>([^]*?)(?:<\/(?:function|invoke)>(?=\s*(?:<|$))|$)/
const PARAMETER =
  /<parameter(?:=| name=")([^">\s]+)"?>\n?([^]*?)(?:\n?<\/parameter>(?=\s*(?:<parameter|$))|$)/g

/** `<function=run>{…}</function>`, or each argument between marks of its own. Some begin with `<invoke name="run">`. */
function readFunction(written: string): Written | null {
  const [text, name = '', body = ''] = FUNCTION.exec(written) ?? []
  if (text === undefined) return null
  if (body.trimStart().startsWith('{')) return { text, name, args: readArgs(body) }
  const args: JsonRecord = Object.fromEntries(
    Array.from(body.matchAll(PARAMETER), ([, field = '', value = '']) => [field, value]),
  )
  return {
    text,
    name,
    args: /<\/(?:function|invoke)>$/.test(text) ? { args } : { args: {}, begun: args },
  }
}

const NAMED = /^([\w.]+)\s*(?:\[ARGS\]\s*)?(?=\{)/
const KEYED = /^([\w.]+)\s*(<arg_key>[^]*?)(?:(?=<\/tool_call>)|$)/
const KEY = /<arg_key>([^]*?)<\/arg_key>\s*<arg_value>([^]*?)(?:<\/arg_value>|$)/g

/** `run{…}`, or with each argument between marks that have no name. */
function readNamed(written: string): Written | null {
  const [begun, called = ''] = NAMED.exec(written) ?? []
  if (begun !== undefined) {
    const end = begun.length + lengthOfObject(written.slice(begun.length))
    return {
      text: written.slice(0, end),
      name: called,
      args: readArgs(written.slice(begun.length, end)),
    }
  }
  const [text, name = '', body = ''] = KEYED.exec(written) ?? []
  if (text === undefined) return null
  const args: JsonRecord = Object.fromEntries(
    Array.from(body.matchAll(KEY), ([, key = '', value = '']) => [key.trim(), value]),
  )
  return { text, name, args: /<\/arg_value>\s*$/.test(body) ? { args } : { args: {}, begun: args } }
}

function readPython(written: string): Written | null {
  const call = readPythonCall(written)
  return call && { ...call, args: call.args ? { args: call.args } : { args: {}, begun: {} } }
}

const BEGINS =
  /\{\s*"(?:name|type|function|tool|tool_name|action)"|<function=|<invoke name=|(?<![\w.])([\w.]+)(?=\(\s*\w+\s*=|(?:\[ARGS\])?\{|\s*<arg_key>)/g

/** The calls of offered tools that stand anywhere in a text, as they stand there. */
function callsWithin(said: string, request: ModelRequest): readonly string[] {
  const found: string[] = []
  let end = 0
  for (const { index, 1: name } of said.matchAll(BEGINS)) {
    if (index < end || (name !== undefined && toolOf({ name }, request) === null)) continue
    const call = readCall(said.slice(index))
    if (!call || toolOf(call, request) === null) continue
    found.push(call.text)
    end = index + call.text.length
  }
  return found
}

const toolOf = ({ name }: Pick<Written, 'name'>, { tools }: ModelRequest) =>
  toolMeant(
    tools.map((tool) => tool.name),
    name,
  )

function callsAtEndOf(text: string, request: ModelRequest): readonly ModelCall[] {
  for (const { index } of text.matchAll(BEGINS)) {
    const calls = callsIn(text.slice(index), request)
    if (calls.length > 0) return calls
  }
  return []
}

/** All that stand there, or none: what is no call of an offered tool is a text. */
function callsIn(held: string, request: ModelRequest): readonly ModelCall[] {
  const { calls, rest } = readCalls(held)
  const made = calls.flatMap((call) => {
    const name = wasRead(call.text, request) ? null : toolOf(call, request)
    return name === null ? [] : [{ id: newCallId(), name, ...call.args }]
  })
  return (rest === '' || MADE_UP.test(rest)) && made.length === calls.length ? made : []
}

/** Its own words in this turn are no reading, and neither are calls that it has made up before. */
function wasRead(call: string, { system, messages, ownCalls = [] }: ModelRequest): boolean {
  const withoutOwn = (text: string) =>
    ownCalls.reduce((rest, own) => rest.replaceAll(own, ''), text)
  const read = messages.flatMap((message) => {
    if (message.role === 'tool') return message.results.map(({ text }) => text)
    if (message.role === 'user') return [message.text]
    return message.role === 'assistant' ? [withoutOwn(message.text)] : []
  })
  const parts = call
    .split(/[\n{}[\],<>]/)
    .map(lettersOf)
    .filter(Boolean)
  // Files are read in parts, and one can end in the middle of a call.
  return holds(lettersOf([system, ...read].join('\n')), parts)
}

/** Blanks, numbers of lines and escapes change on the way from a file to an answer. */
const lettersOf = (text: string) =>
  text
    .replaceAll(/(?:\\u|&#x)([\da-f]{1,4});?|&#(\d{1,5});/gi, (_, hex?: string, code?: string) =>
      String.fromCharCode(hex === undefined ? Number(code) : Number.parseInt(hex, 16)),
    )
    .replaceAll(/(?:\\[nrt]|&\w+;|[^a-z])+/gi, '')
    .toLowerCase()

/** Where each line was shown with the name of its file, that stands between the parts of a call. */
const LONGEST_GAP = 200

function holds(text: string, [first = '', ...others]: readonly string[]): boolean {
  for (let start = text.indexOf(first); start !== -1; start = text.indexOf(first, start + 1)) {
    let end = start + first.length
    const isWhole = others.every((part) => {
      const at = text.slice(end, end + LONGEST_GAP + part.length).indexOf(part)
      end += at + part.length
      return at !== -1
    })
    if (isWhole) return true
  }
  return false
}
