/** Begins a task when what came before it has ended, however it did. */
function follow<T>(last: Promise<void> | undefined, task: () => Promise<T>) {
  const run = (last ?? Promise.resolve()).then(task)
  const leave = () => undefined
  return { run, ended: run.then(leave, leave) }
}

/** Runs tasks one after the other. One that fails does not hold up the next. */
export function oneAtATime() {
  let last: Promise<void> | undefined
  return <T>(task: () => Promise<T>): Promise<T> => {
    const { run, ended } = follow(last, task)
    last = ended
    return run
  }
}

/** The same for each name by itself. */
export interface Queues {
  readonly take: <T>(name: string, task: () => Promise<T>) => Promise<T>
  /** Resolves when what waits under the name now has ended. */
  readonly ended: (name: string) => Promise<void>
}

export function openQueues(): Queues {
  const last = new Map<string, Promise<void>>()
  return {
    take(name, task) {
      const { run, ended } = follow(last.get(name), task)
      last.set(name, ended)
      void ended.then(() => {
        if (last.get(name) === ended) last.delete(name)
      })
      return run
    },
    async ended(name) {
      await last.get(name)
    },
  }
}
