interface Barrier {
  readonly settled: Promise<void>
  readonly release: () => void
}

function createBarrier(): Barrier {
  let release = () => {}
  const settled = new Promise<void>((resolve) => {
    release = resolve
  })
  return { settled, release }
}

/** Falls once it is known whether the server runs, and with which credential. */
export const bootServer = createBarrier()
/** Falls once the updates found at the start are applied or declined. */
export const bootUpdate = createBarrier()

/** What the page waits for before it leaves its loading screen. Never fails. */
export async function awaitBootSettled(): Promise<void> {
  await Promise.all([bootServer.settled, bootUpdate.settled])
}
