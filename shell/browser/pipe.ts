/*
 * Carries many conversations over one pair of streams. A command gets a number and waits in a
 * shared map until the reply with that number settles it, while messages without a number are
 * events and go to the listeners of the session they name. When a session detaches, its waiting
 * calls are rejected, and when the output closes, all of them are. A wrapper on top attaches on
 * first use and offers the same calls under plain string names.
 */
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'
import type { Readable, Writable } from 'node:stream'
import { createListeners, type Listeners } from '../listeners'
import type { Off, ProtocolSession } from '../types'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
/**
 * An event is listed as a tuple with one payload or with none; in the second case the listener's
 * parameter is undefined.
 */
type EventParams<E extends keyof Events> = Events[E] extends [infer Params] ? Params : undefined

/** A conversation with one target of the browser: a page, a frame, or the browser itself. */
export interface Session {
  /** Empty for the browser's own session. */
  readonly id: string
  send<M extends keyof Commands>(
    method: M,
    ...params: Commands[M]['paramsType']
  ): Promise<Commands[M]['returnType']>
  /** Sends without waiting. A target that is gone by then needs no answer. */
  tell<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): void
  on<E extends keyof Events>(event: E, listener: (params: EventParams<E>) => void): Off
  onDetached(listener: () => void): Off
}

export interface Connection {
  readonly root: Session
  attach(targetId: string): Promise<Session>
  /** The session that an `attachedToTarget` event announced. */
  session(id: string): Session
  detach(session: Session): Promise<void>
  onClosed(listener: () => void): Off
}

interface Reply {
  readonly id?: number
  readonly method?: string
  readonly params?: unknown
  readonly result?: unknown
  readonly error?: { readonly message: string; readonly data?: string }
  readonly sessionId?: string
}

/**
 * The method goes into error messages; the session id lets a detached session reject its own calls
 * and no others.
 */
interface Pending {
  readonly method: string
  readonly sessionId: string
  resolve(result: unknown): void
  reject(error: Error): void
}

/**
 * The browser's DevTools protocol over a pair of pipes: JSON messages with a zero byte after each.
 * The pipe also ties the browser's life to ours: it quits when our end closes, however we end.
 */
export function connect(input: Writable, output: Readable): Connection {
  const pending = new Map<number, Pending>()
  const sessions = new Map<string, InnerSession>()
  const closed = createListeners<[]>()
  let lastId = 0
  let isClosed = false

  const send = (sessionId: string, method: string, params: unknown): Promise<unknown> => {
    if (isClosed) return Promise.reject(new Error(`${method}: the browser has closed`))
    lastId += 1
    const id = lastId
    // The root's empty id becomes undefined, which JSON.stringify leaves out, so commands to the
    // browser itself carry no sessionId.
    input.write(`${JSON.stringify({ id, method, params, sessionId: sessionId || undefined })}\0`)
    return new Promise((resolve, reject) => {
      pending.set(id, { method, sessionId, resolve, reject })
    })
  }
  // One id gives one object for as long as it is attached, so all who ask for it share the same
  // listeners.
  const open = (id: string): InnerSession => {
    const known = sessions.get(id)
    if (known) return known
    const session = createSession(id, send)
    sessions.set(id, session)
    return session
  }
  // Calls still waiting on a detached session would otherwise never settle, as no reply will come
  // for them.
  const forget = (id: string) => {
    const session = sessions.get(id)
    sessions.delete(id)
    rejectWhere(pending, (call) => call.sessionId === id, 'the page has gone')
    session?.detached.emit()
  }
  const root = open('')

  readMessages(output, (text) => {
    const message = JSON.parse(text) as Reply
    if (message.id !== undefined) {
      const call = pending.get(message.id)
      pending.delete(message.id)
      if (message.error) call?.reject(new Error(describe(call.method, message.error)))
      else call?.resolve(message.result)
      return
    }
    if (message.method === undefined) return
    // Events of a session that nobody has opened are dropped. Listeners hear a detachment before
    // the session is forgotten.
    sessions.get(message.sessionId ?? '')?.emit(message.method, message.params)
    if (message.method === 'Target.detachedFromTarget')
      forget((message.params as { sessionId: string }).sessionId)
  })
  output.on('close', () => {
    // Set before the listeners run, so that a command sent from one of them is refused instead of
    // waiting forever.
    isClosed = true
    rejectWhere(pending, () => true, 'the browser has closed')
    closed.emit()
  })
  // A write into a closing pipe fails; the close event tells the rest.
  input.on('error', () => undefined)

  return {
    root,
    async attach(targetId) {
      const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true })
      return open(sessionId)
    },
    session: open,
    async detach(session) {
      // The session may be gone already, so a failure is ignored. The map is cleared by the event
      // that follows, not here.
      await root.send('Target.detachFromTarget', { sessionId: session.id }).catch(() => undefined)
    },
    onClosed: (listener) => closed.add(listener),
  }
}

/** The same session with plain names for methods and events, as the rest of the app may use it. */
export function toProtocolSession(
  connection: Connection,
  attaching: () => Promise<Session>,
): ProtocolSession {
  // Stays null until the first send or listener; both then share one attachment.
  let attached: Promise<Session> | null = null
  let detached = false
  const offs = new Set<Off>()
  const session = () => {
    if (detached) return Promise.reject(new Error('The session is detached'))
    attached ??= attaching()
    return attached
  }
  return {
    async send<T>(method: string, params?: object) {
      const open = await session()
      return open.send(method as keyof Commands, ...([params] as never)) as Promise<T>
    },
    on(event, listener) {
      let off: Off | null = null
      // Attaching takes time. If the listener is taken off before that ends, this flag keeps it
      // from being added afterwards.
      let wanted = true
      const stop = () => {
        wanted = false
        off?.()
        offs.delete(stop)
      }
      offs.add(stop)
      session().then(
        (open) => {
          if (wanted) off = open.on(event as keyof Events, listener as never)
        },
        () => offs.delete(stop),
      )
      return stop
    },
    async detach() {
      if (detached) return
      // Set first, so that later calls are refused while the rest is still under way. A session
      // that was never attached needs no detaching, and one that is still attaching is awaited and
      // then let go.
      detached = true
      offs.forEach((off) => off())
      const open = await attached?.catch(() => null)
      if (open) await connection.detach(open)
    },
  }
}

interface InnerSession extends Session {
  readonly detached: Listeners<[]>
  emit(event: string, params: unknown): void
}

function createSession(
  id: string,
  send: (sessionId: string, method: string, params: unknown) => Promise<unknown>,
): InnerSession {
  const events = new Map<string, Listeners<[never]>>()
  const detached = createListeners<[]>()
  return {
    id,
    detached,
    send: (method, ...params) => send(id, method, params[0]) as Promise<never>,
    tell(method, ...params) {
      // Nobody holds this promise, so without the catch a failure would surface as an unhandled
      // rejection.
      send(id, method, params[0]).catch(() => undefined)
    },
    on(event, listener) {
      const listeners = events.get(event) ?? createListeners<[never]>()
      events.set(event, listeners)
      return listeners.add(listener)
    },
    onDetached: (listener) => detached.add(listener),
    emit(event, params) {
      events.get(event)?.emit(params as never)
    },
  }
}

/** Cuts the stream at its zero bytes. A message may come in many pieces, and many in one. */
function readMessages(output: Readable, take: (text: string) => void): void {
  let pieces: Buffer[] = []
  output.on('data', (chunk: Buffer) => {
    let start = 0
    // If "ab" and then "c\0d" arrive, the first chunk is only kept; the second completes "abc" and
    // leaves "d" for the next round.
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      pieces.push(chunk.subarray(start, end))
      // Decoded only once whole, because a character of several bytes may be split between two
      // chunks.
      const text = Buffer.concat(pieces).toString('utf8')
      pieces = []
      start = end + 1
      take(text)
    }
    if (start < chunk.length) pieces.push(chunk.subarray(start))
  })
}

function rejectWhere(
  pending: Map<number, Pending>,
  matches: (call: Pending) => boolean,
  why: string,
): void {
  // A Map allows entries to be deleted while it is being walked.
  for (const [id, call] of pending) {
    if (!matches(call)) continue
    pending.delete(id)
    call.reject(new Error(`${call.method}: ${why}`))
  }
}

/**
 * Gives "Page.navigate: message (data)", or no brackets when there is no data.
 */
const describe = (method: string, error: { readonly message: string; readonly data?: string }) =>
  `${method}: ${error.message}${error.data ? ` (${error.data})` : ''}`
