import type { TurnEvent } from './agent'

/**
 * The events as the history keeps them: runs of text are one event each, since a replay has no use
 * for their rhythm. A long answer takes a tenth of the room so.
 */
export function compactEvents(events: readonly TurnEvent[]): readonly TurnEvent[] {
  const kept: TurnEvent[] = []
  let run: {
    readonly first: TurnEvent
    readonly field: TextField
    readonly texts: string[]
  } | null = null
  const close = () => {
    if (run) kept.push({ ...run.first, [run.field]: run.texts.join('') })
    run = null
  }
  for (const event of events) {
    const field = textFieldOf(event)
    if (!field) {
      close()
      kept.push(event)
      continue
    }
    if (run && run.first.type !== event.type) close()
    run ??= { first: event, field, texts: [] }
    run.texts.push(String(event[field]))
  }
  close()
  return kept
}

type TextField = 'delta' | 'content'

function textFieldOf(event: TurnEvent): TextField | null {
  if (event.type === 'response.output_text.delta') return 'delta'
  if (event.type === 'response.first_take.delta') return 'delta'
  return event.thought_role === 'thought.progress' && event.subtype === 'reasoning'
    ? 'content'
    : null
}
