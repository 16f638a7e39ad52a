interface Stay {
  /** The task that works there. */
  readonly by: string
  readonly ended: Promise<void>
}

/** Lets one at a time work in a folder: an agent, or the person themselves. */
export function openFolderQueues() {
  const busy = new Map<string, Stay>()

  /**
   * Takes all of the folders at once: two who each had one of them would wait for each other.
   *
   * @param onBusy hears once that another task is there
   * @returns how to give them free again
   */
  return async (
    folders: readonly string[],
    by: string,
    signal: AbortSignal,
    onBusy: () => void,
  ): Promise<() => void> => {
    const stays = () => folders.flatMap((folder) => busy.get(folder) ?? [])
    if (stays().some((stay) => stay.by !== by)) onBusy()
    for (let [first] = stays(); first; [first] = stays()) {
      await Promise.race([first.ended, aborted(signal)])
      signal.throwIfAborted()
    }
    let free = () => {}
    const stay: Stay = { by, ended: new Promise((resolve) => (free = resolve)) }
    for (const folder of folders) busy.set(folder, stay)
    return () => {
      for (const folder of folders) busy.delete(folder)
      free()
    }
  }
}

const aborted = (signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    if (signal.aborted) resolve()
    else signal.addEventListener('abort', () => resolve(), { once: true })
  })
