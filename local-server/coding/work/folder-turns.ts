/** Lets one task at a time work in a folder of the person's own. */
export function openFolderTurns() {
  const busy = new Map<string, Promise<void>>()

  /** @returns how to give the folder free again */
  return async (folder: string, signal: AbortSignal, onBusy: () => void): Promise<() => void> => {
    if (busy.has(folder)) onBusy()
    while (busy.has(folder)) {
      await Promise.race([busy.get(folder), aborted(signal)])
      signal.throwIfAborted()
    }
    let free = () => {}
    busy.set(folder, new Promise((resolve) => (free = resolve)))
    return () => {
      busy.delete(folder)
      free()
    }
  }
}

const aborted = (signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    if (signal.aborted) resolve()
    else signal.addEventListener('abort', () => resolve(), { once: true })
  })
