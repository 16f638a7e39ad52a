import type { ServerResponse } from 'node:http'

/** What a route answers. The server writes it; a route never touches the socket itself. */
export type Reply<Body = unknown> =
  | JsonReply<Body>
  | { readonly kind: 'empty' }
  | {
      readonly kind: 'bytes'
      readonly status?: number
      readonly body: Buffer | string
      readonly type: string
      readonly headers?: Headers
    }
  | {
      readonly kind: 'file'
      readonly path: string
      readonly name?: string
      readonly headers?: Headers
    }
  | { readonly kind: 'events'; readonly open: (channel: LiveChannel) => () => void }

interface JsonReply<Body> {
  readonly kind: 'json'
  readonly status: number
  readonly body: Body
  readonly headers?: Headers
}

type Headers = Readonly<Record<string, string>>

/** One listener of an event stream. `drop` cuts the connection as a lost network would. */
export interface EventChannel {
  /** @param name for clients that listen to events by their names */
  readonly send: (event: unknown, name?: string) => void
  readonly end: () => void
  readonly drop: () => void
}

/** One that tells when the listener has read all of it, for those who write faster than it reads. */
export interface LiveChannel extends EventChannel {
  readonly caughtUp: () => Promise<void>
}

export const json = <Body>(body: Body, status = 200): JsonReply<Body> => ({
  kind: 'json',
  status,
  body,
})

export const empty: Reply<never> = { kind: 'empty' }

/** An error body as the page reads it: a sentence to show and a code to act on. Any route may refuse. */
export const refuse = (status: number, detail: string, code?: string): JsonReply<never> =>
  json({ detail, ...(code === undefined ? {} : { code }) } as never, status)

export const notFound = (what: string): JsonReply<never> =>
  refuse(404, `${what} was not found.`, 'not_found')

const FRAME_INTERVAL_MS = 8

/**
 * Writes events as frames that end at a blank line. Events that arrive close together leave in one
 * write: a fast turn would otherwise cost a system call and a packet an event.
 */
export function openEventChannel(response: ServerResponse): LiveChannel {
  response.writeHead(200, {
    'Content-Type': 'text/event-stream; charset=utf-8',
    'Cache-Control': 'no-store',
    'X-Accel-Buffering': 'no',
  })
  response.flushHeaders()
  let waiting = ''
  let timer: NodeJS.Timeout | undefined
  const flush = () => {
    timer = undefined
    if (waiting && !response.destroyed) response.write(waiting)
    waiting = ''
  }
  return {
    send(event, name) {
      waiting += `${name ? `event: ${name}\n` : ''}data: ${JSON.stringify(event)}\n\n`
      timer ??= setTimeout(flush, FRAME_INTERVAL_MS)
    },
    end() {
      clearTimeout(timer)
      flush()
      response.end()
    },
    drop() {
      clearTimeout(timer)
      flush()
      response.socket?.destroySoon()
    },
    async caughtUp() {
      clearTimeout(timer)
      flush()
      if (!response.writableNeedDrain || response.destroyed) return
      await new Promise<void>((resolve) => {
        const goOn = () => {
          response.off('drain', goOn).off('close', goOn)
          resolve()
        }
        response.on('drain', goOn).on('close', goOn)
      })
    },
  }
}
