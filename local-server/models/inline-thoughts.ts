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
