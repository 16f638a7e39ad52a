import { Refusal } from '../../workbench/refusal'
import { createTerminal } from './terminal'
import type { Terminal } from './terminal'

/** The terminals of all tasks. They live as long as this server does. */
export interface Terminals {
  readonly of: (taskId: string) => readonly Terminal[]
  readonly get: (taskId: string, id: string) => Terminal
  /** @param label none for the next free number */
  readonly add: (taskId: string, label?: string) => Terminal
  readonly remove: (taskId: string, id: string) => Promise<void>
  /** Ends and forgets all terminals of a task. */
  readonly clear: (taskId: string) => Promise<void>
  readonly close: () => Promise<void>
}

const MOST = 12

export function openTerminals(): Terminals {
  const byTask = new Map<string, readonly Terminal[]>()
  const of = (taskId: string) => byTask.get(taskId) ?? []

  function get(taskId: string, id: string) {
    const terminal = of(taskId).find((one) => one.id === id)
    if (!terminal) throw new Refusal(404, 'This terminal is not there any more.')
    return terminal
  }

  async function clear(taskId: string) {
    const all = of(taskId)
    byTask.delete(taskId)
    await Promise.all(all.map((terminal) => terminal.stop()))
  }

  return {
    of,
    get,
    clear,
    add(taskId, label) {
      const all = of(taskId)
      if (all.length >= MOST) throw new Refusal(409, `A task has ${MOST} terminals at most.`)
      const terminal = createTerminal(label || freeLabel(all.map((one) => one.record().label)))
      byTask.set(taskId, [...all, terminal])
      return terminal
    },
    async remove(taskId, id) {
      const terminal = get(taskId, id)
      await terminal.stop()
      byTask.set(
        taskId,
        of(taskId).filter((one) => one !== terminal),
      )
    },
    async close() {
      await Promise.all([...byTask.keys()].map(clear))
    },
  }
}

function freeLabel(taken: readonly string[]): string {
  let number = 1
  while (taken.includes(`Terminal ${number}`)) number += 1
  return `Terminal ${number}`
}
