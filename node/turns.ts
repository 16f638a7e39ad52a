/** Lets work wait for other work under the same name. One that fails does not hold up the next. */
export interface Turns {
  readonly take: <T>(name: string, step: () => Promise<T>) => Promise<T>
  /** Resolves when what waits under the name now has ended. */
  readonly ended: (name: string) => Promise<void>
}

export function openTurns(): Turns {
  const last = new Map<string, Promise<unknown>>()
  return {
    take(name, step) {
      const mine = (last.get(name) ?? Promise.resolve()).then(step, step)
      last.set(name, mine)
      const leave = () => {
        if (last.get(name) === mine) last.delete(name)
      }
      mine.then(leave, leave)
      return mine
    },
    async ended(name) {
      await last.get(name)?.catch(() => {})
    },
  }
}
