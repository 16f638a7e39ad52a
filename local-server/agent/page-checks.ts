import { randomUUID } from 'node:crypto'
import type { TurnEvent } from './agent'

/** Asks the page that a person has open how something that was just made behaves there. */
export interface PageChecks {
  /** What went wrong on their screen. Nothing where it is not shown. */
  readonly ask: (slug: string, emit: (event: TurnEvent) => void) => Promise<readonly string[]>
  /** Answers false for a check that nobody waits for. */
  readonly answer: (id: string, faults: readonly string[]) => boolean
}

const TIMEOUT_S = 12
/** A page that shows nothing of it says so at once. One that never answered may know no checks. */
const FIRST_ANSWER_MS = 1000

export function openPageChecks(): PageChecks {
  const waiting = new Map<string, (faults: readonly string[]) => void>()
  let hasAnswered = false
  return {
    ask(slug, emit) {
      const id = randomUUID()
      return new Promise((resolve) => {
        const settle = (faults: readonly string[]) => {
          clearTimeout(timer)
          waiting.delete(id)
          resolve(faults)
        }
        const patience = hasAnswered ? TIMEOUT_S * 1000 : FIRST_ANSWER_MS
        const timer = setTimeout(() => settle([]), patience)
        waiting.set(id, settle)
        emit({
          type: 'response.artifact_check',
          check_id: id,
          artifact_slug: slug,
          timeout_s: TIMEOUT_S,
        })
      })
    },
    answer(id, faults) {
      hasAnswered = true
      const settle = waiting.get(id)
      settle?.(faults)
      return settle !== undefined
    },
  }
}
