/** What programs in a pseudo-terminal need of help, wherever one runs. */

/** As the package gives it, with a name that its types leave out. */
export interface PseudoTerminal {
  readonly ptsName?: string
  pause(): void
  resume(): void
  onData(listener: (data: string) => void): unknown
  onExit(listener: (end: { exitCode: number; signal?: number }) => void): unknown
}

interface TerminalListener {
  /** Opens the terminal once more, and gives back how to let it go. */
  readonly hold: (ptsName: string) => () => void
  /** @param done whoever reads has kept up with it */
  readonly onOutput: (data: string, done: () => void) => void
  /** After the last output. A program that was killed ends as shells tell it: 128 and the signal. */
  readonly onExit: (exitCode: number) => void
}

/** Reads come in pieces of 4 KB, tens of thousands a second. */
const FRAME_MS = 5
const MOST_GATHERED = 65_536
const MOST_UNREAD = 16

/** Follows a program to its end. It waits when nobody keeps up with what it writes. */
export function followTerminal(
  terminal: PseudoTerminal,
  { hold, onOutput, onExit }: TerminalListener,
): void {
  // Its last words would be lost, were it not held open by one more until it has ended.
  const letGo = terminal.ptsName ? hold(terminal.ptsName) : undefined
  let gathered = ''
  let unread = 0
  let isGathering = false

  const done = () => {
    unread -= 1
    if (unread === MOST_UNREAD / 2) terminal.resume()
  }
  const flush = () => {
    if (gathered === '') return
    const data = gathered
    gathered = ''
    unread += 1
    if (unread === MOST_UNREAD) terminal.pause()
    onOutput(data, done)
  }
  const gather = () => {
    isGathering = true
    setTimeout(() => {
      isGathering = false
      if (gathered === '') return
      flush()
      gather()
    }, FRAME_MS)
  }

  terminal.onData((data) => {
    gathered += data
    // The echo of a key waits for nothing.
    if (!isGathering || gathered.length > MOST_GATHERED) flush()
    if (!isGathering) gather()
  })
  terminal.onExit(({ exitCode, signal }) => {
    letGo?.()
    flush()
    onExit(signal ? 128 + signal : exitCode)
  })
}
