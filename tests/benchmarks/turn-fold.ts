import { applyTurnEvent, createTurnActivity } from '../../renderer/brisel/lib/turn/turn-activity'
import type { TurnStreamEvent } from '../../renderer/brisel/lib/turn/types'

const EVENTS = 10_000
const ROUNDS = 60

const AT = 1_767_000_000_000
const progress = (role: string, fields: object) => ({
  type: 'response.in_progress',
  thought_role: `thought.${role}`,
  ...fields,
})

/** An answer in pieces of a few characters, as long as the longest ones are. */
function* writing() {
  yield { type: 'response.created', response: { id: 'resp_1' }, conversation_id: 'c' }
  while (true) {
    for (let word = 0; word < 120; word += 1) {
      yield { type: 'response.output_text.delta', delta: ` word ${word}` }
    }
    yield { type: 'response.output_text.delta', delta: '\n\n' }
  }
}

/** A task of a hundred tools. Before each it thinks, and says what it will do. */
function* working() {
  yield { type: 'response.created', response: { id: 'resp_1' }, conversation_id: 'c' }
  for (let tool = 0; ; tool += 1) {
    const id = { tool_use_id: `tool_${tool}` }
    for (let piece = 0; piece < 60; piece += 1) {
      yield progress('progress', { subtype: 'reasoning', content: ' a few words' })
    }
    for (let piece = 0; piece < 25; piece += 1) {
      yield { type: 'response.output_text.delta', delta: ' I will look' }
    }
    const args = { path: `notes/${tool}.md` }
    yield progress('tool_call.start', { ...id, content: 'Read file', args })
    for (const content of ['Opening', 'Reading'])
      yield progress('tool_call.progress', { ...id, content })
    yield progress('tool_call.end', { ...id, content: 'a line of output\n'.repeat(40), ok: true })
  }
}

function linesOf(events: Iterable<object>): readonly string[] {
  const lines: string[] = []
  for (const event of events) {
    if (lines.length === EVENTS) break
    lines.push(JSON.stringify({ ...event, seq: lines.length, at_ms: AT + lines.length }))
  }
  return lines
}

function timeOf(work: () => void): number {
  const start = performance.now()
  work()
  return performance.now() - start
}

function compare(source: Iterable<object>): number {
  const lines = linesOf(source)
  let events: readonly TurnStreamEvent[] = []
  const parse = (): void => {
    events = lines.map((line) => JSON.parse(line))
  }
  const fold = (): void => {
    const { status } = events.reduce(
      (activity, event) => applyTurnEvent(activity, event),
      createTurnActivity(),
    )
    if (status !== 'streaming') throw new Error('The turn was not folded')
  }
  // In turns, so that a busy moment of the machine meets both. The quickest round says what the work
  // costs: the slower ones were disturbed.
  const rounds = Array.from({ length: ROUNDS }, () => [timeOf(parse), timeOf(fold)] as const)
  const [parsing, folding] = [0, 1].map((side) =>
    Math.min(...rounds.map((round) => round[side] ?? 0)),
  )
  return (folding ?? 0) / (parsing ?? 0)
}

/** What a turn's events cost the page, against parsing the lines that they came in. */
export async function run(): Promise<
  readonly { readonly name: string; readonly ratio: number; readonly atMost: number }[]
> {
  return [
    { name: 'folding 10,000 events of an answer', ratio: compare(writing()), atMost: 3 },
    { name: 'folding 10,000 events of a long task', ratio: compare(working()), atMost: 3 },
  ]
}
