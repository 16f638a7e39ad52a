import { isText } from '../../shared/json'
import type { ModelPart } from './model'

/** A mark, or what has come of one. */
const BEGINS = /<(?:\||end_)|<(?:e|en|end)?$/
const START = /^(?:<\|(?:im_start|start_header_id)\|>|<start_of_turn>)/
const END = /^(?:<\|(?:im_end|eot_id)\|>|<end_of_turn>)\s*/
/** The model can go on with a turn of its own. */
const IS_ITS_OWN = /^\s*(?:assistant|model)/
/** As much as tells what a mark is, and what follows it. */
const LONGEST = 60
const FENCE = /^\s*(?:```|~~~)/

function openTurn() {
  let held = ''
  let line = ''
  let isInCode = false
  let hasStart = false
  let isOver = false

  function pass(length: number): string {
    const text = held.slice(0, length)
    held = held.slice(length)
    for (const piece of text.split(/(?<=\n)/)) {
      line += piece
      if (!piece.endsWith('\n')) continue
      if (FENCE.test(line)) isInCode = !isInCode
      line = ''
    }
    return text
  }

  function isEnd(isLast: boolean): boolean {
    const next = held.replace(END, '')
    if (next === held || isInCode || hasStart) return false
    const [start] = START.exec(next) ?? []
    return start === undefined ? isLast && next === '' : !IS_ITS_OWN.test(next.slice(start.length))
  }

  return {
    /** Answers what can be shown. */
    read(text: string, isLast: boolean): string {
      held += text
      const shown: string[] = []
      while (held !== '' && !isOver) {
        const at = held.search(BEGINS)
        shown.push(pass(at === -1 ? held.length : at))
        if (held.length < LONGEST && !isLast) break
        isOver = isEnd(isLast)
        hasStart ||= START.test(held)
        if (!isOver) shown.push(pass(1))
      }
      return shown.join('')
    },
    /** How much of all that came belongs to no answer. */
    dropped: () => (isOver ? held.length : 0),
  }
}

/**
 * A server that doesn't know where a model's turn ends lets it go on: with the mark of its end, what the person may
 * say next, and an answer to that. Marks in code, and those that other words follow, belong to a text about them.
 */
export async function* untilTurnEnds(parts: AsyncIterable<ModelPart>): AsyncGenerator<ModelPart> {
  let turn = openTurn()
  for await (const part of parts) {
    if (part.kind === 'no-text') turn = openTurn()
    const isLast = part.kind === 'echo' || part.kind === 'call-start'
    const text =
      part.kind === 'text' || isLast ? turn.read(part.kind === 'text' ? part.text : '', isLast) : ''
    if (text !== '') yield { kind: 'text', text }
    const dropped = turn.dropped()
    if (part.kind === 'echo' && dropped > 0 && isText(part.message.content)) {
      const content = part.message.content.slice(0, -dropped)
      yield { kind: 'echo', message: { ...part.message, content } }
    } else if (part.kind !== 'text') yield part
  }
  const rest = turn.read('', true)
  if (rest !== '') yield { kind: 'text', text: rest }
}
