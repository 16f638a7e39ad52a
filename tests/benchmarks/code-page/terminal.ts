/*
 * Times the App's terminal with much output: once as it streams in, beside the bare widget given
 * the same bytes, and once as earlier output that is loaded on coming back. Both draw into one
 * fixed box at the top of the page. What counts as the end differs: the first waits until the
 * widget has worked through all it was given, the second until known text stands in the page.
 */
import { connectTerminal } from '../../../renderer/brisel/code/terminal/connection'
import { openEmulator } from '../../../renderer/brisel/components/terminal/emulator'
import { Terminal } from '../../../renderer/brisel/components/terminal/widget'

const LINE = 'GET /sailings/2214/seats 200 in 12 ms, and what else a program has to say\r\n'
const PIECE = 65_536
const MB = 1_048_576
const AT_ONCE = 200

const home = document.body.appendChild(document.createElement('section'))
home.style.cssText = 'position: fixed; inset: 0 0 auto; height: 250px'

/**
 * Cut from the front, so a piece may start within a line but ends with a whole one. The text is
 * plain ASCII, so its length is also its size in bytes.
 */
const linesOf = (size: number): string => LINE.repeat(Math.ceil(size / LINE.length)).slice(-size)

/**
 * The widget works through its writes in order, so the callback of an empty one comes when all
 * before it are done.
 */
const drained = (terminal: Pick<Terminal, 'write'>): Promise<void> =>
  new Promise((done) => terminal.write('', done))

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** How long much output takes, beside the widget alone. */
export async function printMuch(megabytes: number): Promise<number> {
  // 50 MB make 800 pieces of 64 kB, encoded before any clock starts.
  const pieces = Array.from({ length: (megabytes * MB) / PIECE }, () =>
    new TextEncoder().encode(linesOf(PIECE)),
  )
  const emulator = await openEmulator(home, 'Terminal')
  if (!emulator) return Infinity
  const { terminal, write, end } = emulator
  const ours = await timeOf(async () => {
    for (const piece of pieces) await write(piece)
    await drained(terminal)
  })
  // Read before the emulator ends. The bare widget gets the same size, so that both wrap the lines
  // alike.
  const { cols, rows } = terminal
  end()
  const alone = new Terminal({ cols, rows, scrollback: 100_000 })
  alone.open(home)
  const theirs = await timeOf(async () => {
    for (const [at, piece] of pieces.entries()) {
      alone.write(piece)
      // It throws away what waits beyond 50 MB.
      if (at % AT_ONCE === 0) await drained(alone)
    }
    await drained(alone)
  })
  alone.dispose()
  return ours / theirs
}

/** As much as the server keeps of a terminal. */
const KEPT_MB = 9
/**
 * 9 MB make 144 items, numbered from 1.
 */
const EARLIER = {
  status: 'running',
  first_seq: 1,
  next_seq: (KEPT_MB * MB) / PIECE,
  items: Array.from({ length: (KEPT_MB * MB) / PIECE }, (_, at) => ({
    seq: at + 1,
    data_base64: btoa(linesOf(PIECE)),
    stream: 'stdout',
    cap_reached: false,
    timestamp: new Date().toISOString(),
  })),
}
export const earlierOutput = JSON.stringify(EARLIER)

/** Until who comes back to a terminal sees the last lines of what it said. */
export async function comeBack(): Promise<number> {
  // Does nothing until the connection is made, and is then replaced by what ends it.
  let leave = () => {}
  const ms = await timeOf(async () => {
    const listener = { onState: () => {}, onError: () => {}, isDisconnectExpected: () => true }
    leave = connectTerminal(home, ['task', 'terminal'], listener)
    while (!home.textContent.includes('sailings')) {
      await new Promise(requestAnimationFrame)
    }
  })
  leave()
  return ms
}
