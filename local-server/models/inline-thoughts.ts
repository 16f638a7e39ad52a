import type { ModelPart, ModelRequest } from './model'

const OPEN = '<think>'
const CLOSE = '</think>'
/** With those of models that choose their own. */
const MARKS = [
  [OPEN, CLOSE],
  ['<thinking>', '</thinking>'],
  ['<thought>', '</thought>'],
  ['[THINK]', '[/THINK]'],
] as const

/** Models that leave out the first mark, as they were heard to do. */
const unmarked = new Set<string>()
const nameOf = ({ connection, model }: ModelRequest) => `${connection.baseUrl} ${model}`

/** Many model servers leave a model's thoughts at the head of its answer, between two marks. */
export async function* sortOutThoughts(
  parts: AsyncIterable<ModelPart>,
  request: ModelRequest,
): AsyncGenerator<ModelPart> {
  let place: 'head' | 'thought' | 'answer' = 'head'
  let held = ''
  /** What passes for thoughts until their last mark comes. Without one, it was the answer. */
  let supposed = unmarked.has(nameOf(request)) ? '' : null
  let isMarked = false
  let close: string = CLOSE
  for await (const part of parts) {
    // Thoughts that come by themselves have no marks. Who has no room left, or calls a tool, was still thinking.
    const isThought = part.kind === 'thought' || part.kind === 'cut-off'
    if (isThought || (isMarked && part.kind === 'call-start')) supposed = null
    const isOver = part.kind === 'echo' || part.kind === 'call-start'
    if (isOver && supposed !== null && place === 'thought') {
      unmarked.delete(nameOf(request))
      yield { kind: 'text', text: supposed + held }
      place = 'answer'
      held = ''
    }
    if (place === 'answer' || part.kind !== 'text') {
      yield part
      continue
    }
    held += part.text
    if (place === 'head') {
      const start = held.trimStart()
      // A mark can arrive in pieces.
      if (MARKS.some(([open]) => open.startsWith(start))) continue
      const marks = MARKS.find(([open]) => start.startsWith(open))
      isMarked = marks !== undefined
      if (isMarked) supposed = ''
      place = isMarked || supposed !== null ? 'thought' : 'answer'
      if (place === 'answer') {
        yield { kind: 'text', text: held }
        held = ''
        continue
      }
      if (marks) close = marks[1]
      held = marks ? start.slice(marks[0].length) : start
    }
    const end = held.indexOf(close)
    const known = end === -1 ? Math.max(0, held.length - close.length + 1) : end
    if (supposed !== null) supposed += held.slice(0, known)
    yield { kind: 'thought', text: held.slice(0, known) }
    held = held.slice(known)
    if (end === -1) continue
    place = 'answer'
    yield { kind: 'text', text: held.slice(close.length).trimStart() }
    held = ''
  }
  if (held.trim() !== '') yield { kind: place === 'thought' ? 'thought' : 'text', text: held }
}

/** The mark ends a line or begins one: within a line, an answer speaks of it. */
const END = /<\/think>[^\S\n]*\n|\n<\/think>\S/
/** As much as may have come of an end before its last piece. */
const LONGEST_END = 20

/** Some servers leave out the first mark. Then the thoughts have passed as the answer when the second one comes. */
export async function* sortOutUnmarked(
  parts: AsyncIterable<ModelPart>,
  request: ModelRequest,
): AsyncGenerator<ModelPart> {
  let said = ''
  let last = ''
  let isSure = false
  for await (const part of parts) {
    if (part.kind === 'thought') isSure = true
    // A call can follow right after the mark.
    const more = part.kind === 'text' ? part.text : part.kind === 'call-start' ? '\n' : ''
    if (isSure || more === '') {
      yield part
      continue
    }
    const newest = last + more
    said += more
    last = newest.slice(-LONGEST_END)
    const end = newest.search(END)
    // An answer about such marks has both.
    if (end !== -1) isSure = true
    if (end === -1 || said.includes(OPEN)) {
      yield part
      continue
    }
    unmarked.add(nameOf(request))
    const close = said.indexOf(CLOSE, said.length - newest.length + end)
    yield { kind: 'no-text' }
    yield { kind: 'thought', text: said.slice(0, close) }
    yield { kind: 'text', text: said.slice(close + CLOSE.length).trimStart() }
    if (part.kind !== 'text') yield part
  }
}
