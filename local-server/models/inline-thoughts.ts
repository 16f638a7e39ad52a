import type { ModelPart } from './model'

const OPEN = '<think>'
const CLOSE = '</think>'

/** Many model servers leave a model's thoughts at the head of its answer, between two marks. */
export async function* sortOutThoughts(parts: AsyncIterable<ModelPart>): AsyncGenerator<ModelPart> {
  let place: 'head' | 'thought' | 'answer' = 'head'
  let held = ''
  for await (const part of parts) {
    if (place === 'answer' || part.kind !== 'text') {
      yield part
      continue
    }
    held += part.text
    if (place === 'head') {
      const start = held.trimStart()
      // A mark can arrive in pieces.
      if (OPEN.startsWith(start)) continue
      place = start.startsWith(OPEN) ? 'thought' : 'answer'
      if (place === 'answer') {
        yield { kind: 'text', text: held }
        held = ''
        continue
      }
      held = start.slice(OPEN.length)
    }
    const end = held.indexOf(CLOSE)
    const known = end === -1 ? Math.max(0, held.length - CLOSE.length + 1) : end
    yield { kind: 'thought', text: held.slice(0, known) }
    held = held.slice(known)
    if (end === -1) continue
    place = 'answer'
    yield { kind: 'text', text: held.slice(CLOSE.length).trimStart() }
    held = ''
  }
  if (held.trim() !== '') yield { kind: place === 'thought' ? 'thought' : 'text', text: held }
}

const END = /<\/think>[^\S\n]*\n/
/** As much as may have come of an end before its last piece. */
const LONGEST_END = 20

/** Some servers leave out the first mark. Then the thoughts have passed as the answer when the second one comes. */
export async function* sortOutUnmarked(parts: AsyncIterable<ModelPart>): AsyncGenerator<ModelPart> {
  let said = ''
  let isSure = false
  for await (const part of parts) {
    if (part.kind === 'thought') isSure = true
    if (isSure || part.kind !== 'text') {
      yield part
      continue
    }
    const from = Math.max(0, said.length - LONGEST_END)
    said += part.text
    const end = said.slice(from).search(END)
    if (end === -1) {
      yield part
      continue
    }
    isSure = true
    // An answer about such marks has both.
    if (said.includes(OPEN)) {
      yield part
      continue
    }
    yield { kind: 'no-text' }
    yield { kind: 'thought', text: said.slice(0, from + end) }
    yield { kind: 'text', text: said.slice(from + end + CLOSE.length).trimStart() }
  }
}
