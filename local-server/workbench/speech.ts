import { randomUUID } from 'node:crypto'
import type { NewEvent } from './records'

/** Something that is written piece by piece: an answer, or a thought. */
export interface Speech {
  readonly add: (text: string) => void
  readonly end: () => void
}

export function openSpeech(
  tell: (event: NewEvent) => void,
  type: 'agent_message' | 'reasoning',
): Speech {
  let item: string | null = null
  return {
    add(text) {
      if (text === '') return
      item ??= randomUUID()
      tell({ type, text, phase: 'progress', item_id: item })
    },
    end() {
      if (item !== null) tell({ type, phase: 'completed', item_id: item })
      item = null
    },
  }
}
