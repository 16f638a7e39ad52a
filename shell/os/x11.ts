import { readFileSync } from 'node:fs'
import { connect, type Socket } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** The few words of the X11 protocol that it takes to find a window and to change what the desktop knows of it. */
export interface Display {
  readonly root: number
  /** The number behind a property's name. */
  atom(name: string): Promise<number>
  /** What a property of a window holds, up to 4096 numbers; nothing where it has none. */
  read(window: number, property: number): Promise<readonly number[]>
  write(window: number, property: number, values: readonly number[]): void
  /** Whoever changes a property of the window, the listener hears its number. */
  onChange(window: number, listener: (property: number) => void): void
  close(): void
}

const CHANGE_ATTRIBUTES = 2
const INTERN_ATOM = 16
const CHANGE_PROPERTY = 18
const GET_PROPERTY = 20

const CARDINAL = 6
const EVENT_MASK = 0x800
const PROPERTY_CHANGES = 0x40_0000

const ERROR = 0
const ANSWER = 1
const PROPERTY_CHANGED = 28

const rounded = (length: number) => Math.ceil(length / 4) * 4
const padded = (data: Buffer) =>
  Buffer.concat([data, Buffer.alloc(rounded(data.length) - data.length)])
const words = (...values: readonly number[]) => Buffer.from(Uint32Array.from(values).buffer)
const halves = (...values: readonly number[]) => Buffer.from(Uint16Array.from(values).buffer)

/** Rejects where there is no such display, or it lets nobody in. */
export async function openDisplay(name: string): Promise<Display> {
  const [, host = '', number = '0'] = /^(?:unix)?([^:]*):(\d+)/.exec(name) ?? []
  const socket = connect(
    host ? { host, port: 6000 + Number(number) } : { path: `/tmp/.X11-unix/X${number}` },
  )
  // It may stay open for as long as the app, and must not keep that from ending.
  socket.unref()
  const take = reader(socket)
  const { kind, secret } = findCookie(number)
  const greeting = halves(0x6c, 11, 0, kind.length, secret.length, 0)
  socket.write(Buffer.concat([greeting, padded(kind), padded(secret)]))
  const head = await take(8)
  const about = await take(head.readUInt16LE(6) * 4)
  if (head[0] !== ANSWER) throw new Error(`The display ${name} refused`)

  const listeners = new Map<number, (property: number) => void>()
  const ask = hear(take, (event) => {
    if ((event.readUInt8(0) & 0x7f) !== PROPERTY_CHANGED) return
    listeners.get(event.readUInt32LE(4))?.(event.readUInt32LE(8))
  })
  const tell = (opcode: number, data: Buffer) =>
    socket.write(Buffer.concat([halves(opcode, 1 + data.length / 4), data]))
  return {
    // Behind the maker's name and the list of picture formats stands the first screen.
    root: about.readUInt32LE(32 + rounded(about.readUInt16LE(16)) + 8 * about.readUInt8(21)),
    async atom(wanted) {
      const text = Buffer.from(wanted)
      tell(INTERN_ATOM, Buffer.concat([words(text.length), padded(text)]))
      return (await ask()).readUInt32LE(8)
    },
    async read(window, property) {
      tell(GET_PROPERTY, words(window, property, 0, 0, 4096))
      const answer = await ask()
      return Array.from({ length: (answer.length - 32) / 4 }, (_, index) =>
        answer.readUInt32LE(32 + index * 4),
      )
    },
    write(window, property, values) {
      const data = words(window, property, CARDINAL, 32, values.length, ...values)
      tell(CHANGE_PROPERTY, data)
    },
    onChange(window, listener) {
      listeners.set(window, listener)
      tell(CHANGE_ATTRIBUTES, words(window, EVENT_MASK, PROPERTY_CHANGES))
    },
    close: () => socket.destroy(),
  }
}

/** Parts answers, which come in the order of the questions, from what is told unasked. */
function hear(
  take: (length: number) => Promise<Buffer>,
  onEvent: (event: Buffer) => void,
): () => Promise<Buffer> {
  const waiting: {
    readonly resolve: (answer: Buffer) => void
    readonly reject: (error: unknown) => void
  }[] = []
  let failure: unknown = null
  const listen = async () => {
    for (;;) {
      const message = await take(32)
      const kind = message.readUInt8(0)
      const rest = kind === ANSWER ? await take(message.readUInt32LE(4) * 4) : Buffer.of()
      // A question about a window that has gone is answered by an error.
      if (kind === ANSWER || kind === ERROR)
        waiting.shift()?.resolve(Buffer.concat([message, rest]))
      else onEvent(message)
    }
  }
  listen().catch((error: unknown) => {
    failure = error
    for (const { reject } of waiting) reject(error)
  })
  return () =>
    new Promise((resolve, reject) => {
      if (failure) reject(failure)
      else waiting.push({ resolve, reject })
    })
}

/** Answers so many bytes, once they have come. */
function reader(socket: Socket): (length: number) => Promise<Buffer> {
  let held = Buffer.of()
  let look = () => {}
  let failure: Error | null = null
  const fail = (error?: Error) => {
    failure ??= error ?? new Error('The display has gone')
    look()
  }
  socket.on('data', (chunk: Buffer) => {
    held = Buffer.concat([held, chunk])
    look()
  })
  socket.on('error', fail)
  socket.on('close', () => fail())
  return (length) =>
    new Promise((resolve, reject) => {
      look = () => {
        if (held.length >= length) {
          look = () => {}
          const taken = held.subarray(0, length)
          held = held.subarray(length)
          resolve(taken)
        } else if (failure) reject(failure)
      }
      look()
    })
}

/** What proves that this person may use the display. Some displays want no proof. */
function findCookie(display: string): { readonly kind: Buffer; readonly secret: Buffer } {
  const none = { kind: Buffer.of(), secret: Buffer.of() }
  try {
    const file = readFileSync(process.env.XAUTHORITY || join(homedir(), '.Xauthority'))
    for (let at = 0; at < file.length;) {
      at += 2
      const [, number = none.kind, kind = none.kind, secret = none.kind] = [0, 1, 2, 3].map(() => {
        const start = at + 2
        at = start + file.readUInt16BE(at)
        return file.subarray(start, at)
      })
      const isForIt = number.length === 0 || number.toString() === display
      if (isForIt && kind.toString() === 'MIT-MAGIC-COOKIE-1') return { kind, secret }
    }
  } catch {
    // Without the file, or behind its damage, there is no proof.
  }
  return none
}
