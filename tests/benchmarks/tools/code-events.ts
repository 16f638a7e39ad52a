/*
 * Makes a repeatable list of coding events of a wanted length. turn() yields the fields that
 * matter for one exchange, and codeEvents() adds the common ones, numbers the events and starts
 * further turns until there are enough.
 */
import type { CodingEvent } from '../../../renderer/brisel/api/coding/records/events'

const PATCH = `@@ -31,2 +31,2 @@\n context\n${'-const old = 1\n+const next = 2\n'.repeat(6)}`
const OUTPUT = 'a line of output\n'.repeat(20)

type Fields = Partial<CodingEvent> & Pick<CodingEvent, 'type'>

/** What an agent does between two messages of the person: it speaks in pieces, looks, edits and runs. */
function* turn(number: number): Generator<Fields> {
  yield { type: 'user_message', text: `Now do number ${number}, please` }
  for (let round = 0; round < 8; round += 1) {
    // Events with the same id belong to one item: the twenty pieces of a message share
    // 'words-0-3', and the start and end of a run share 'run-0-3'.
    const id = (name: string) => ({ item_id: `${name}-${number}-${round}` })
    for (let piece = 0; piece < 20; piece += 1) {
      yield { type: 'agent_message', text: 'a few words ', ...id('words') }
    }
    const commandActions = [{ type: 'read', path: `src/file-${round}.ts` }]
    yield { type: 'command', data: { commandActions, aggregatedOutput: OUTPUT }, ...id('read') }
    const changes = [{ path: `src/file-${round}.ts`, kind: 'update', diff: PATCH }]
    yield { type: 'file_change', data: { changes }, ...id('edit') }
    const command = "/bin/sh -c 'npm test'"
    yield { type: 'command', phase: 'started', data: { command }, ...id('run') }
    yield {
      type: 'command',
      data: { command, exitCode: 0, aggregatedOutput: OUTPUT },
      ...id('run'),
    }
  }
}

/** The events of a code task that went on for a day. */
export function codeEvents(count: number): readonly CodingEvent[] {
  const events: CodingEvent[] = []
  for (let number = 0; events.length < count; number += 1) {
    for (const fields of turn(number)) {
      // Numbers start at 1 without gaps, and the time moves on one second with each.
      const seq = events.length + 1
      const timestamp = new Date(1_767_000_000_000 + seq * 1000).toISOString()
      const rest = {
        title: '',
        text: '',
        phase: 'completed',
        turn_id: `t${number}`,
        data: {},
      } as const
      // The fields come last so that they win, as 'started' does over the default 'completed'.
      events.push({ schema_version: 1, seq, timestamp, ...rest, ...fields })
    }
  }
  // A turn has 1 + 8 × 24 = 193 events and is added whole, so a count of 200 makes 386 and cuts
  // them here.
  return events.slice(0, count)
}
