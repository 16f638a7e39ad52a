import type { Protocol } from 'devtools-protocol'
import type { Connection } from '../browser/pipe'
import type { Off } from '../types'

/** Answers whether it takes care of the request. */
type Catcher = (request: Protocol.Fetch.RequestPausedEvent) => boolean

const catchersOf = new WeakMap<Connection, Set<Catcher>>()

/**
 * A frame's own session may begin a moment after its first document, which may have asked for the next
 * one by then. The browser's own session misses none: it hears of each that is about to leave.
 */
export function catchUnseenRequests(connection: Connection, catcher: Catcher): Off {
  const catchers = catchersOf.get(connection) ?? watch(connection)
  catchers.add(catcher)
  return () => catchers.delete(catcher)
}

function watch(connection: Connection): Set<Catcher> {
  const catchers = new Set<Catcher>()
  catchersOf.set(connection, catchers)
  const { root } = connection
  root.on('Fetch.requestPaused', (request) => {
    if ([...catchers].some((takes) => takes(request))) return
    root.tell('Fetch.continueRequest', { requestId: request.requestId })
  })
  root.tell('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
  return catchers
}
