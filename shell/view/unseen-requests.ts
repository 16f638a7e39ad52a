import type { Protocol } from 'devtools-protocol'
import type { Engine } from '../browser/engine'
import type { Connection } from '../browser/pipe'
import { closedBy } from '../host-page/closed-places.js'
import type { ClosedPlaces, Off } from '../types'

/** Answers whether it takes care of the request. */
type Catcher = (request: Protocol.Fetch.RequestPausedEvent) => boolean

const catchersOf = new WeakMap<Connection, Set<Catcher>>()

/**
 * A frame's own session may begin a moment after its first document, which may have asked for the next
 * one by then. The browser's own session misses none: it hears of each that is about to leave.
 */
export function catchUnseenDocuments(connection: Connection, catcher: Catcher): Off {
  const catchers = catchersOf.get(connection)
  catchers?.add(catcher)
  return () => catchers?.delete(catcher)
}

/**
 * Also refuses what leads to a closed place and belongs to no view, so that the host page never hears of it: what
 * a service worker asks, or a pop-up before it gets its view. A session of their own would come too late.
 */
export function watchUnseenRequests(
  engine: Engine,
  closed: ClosedPlaces,
  isInView: (frameId: string) => boolean,
): void {
  const catchers = new Set<Catcher>()
  catchersOf.set(engine.connection, catchers)
  const { root } = engine.connection
  const isUnseen = (frameId: string) => {
    const asking = engine.findTarget(({ targetId }) => targetId === frameId)
    // A frame within a page may be too new to be known.
    return asking !== undefined && asking.type !== 'iframe' && !isInView(frameId)
  }
  root.on('Fetch.requestPaused', (paused) => {
    const { requestId, request, frameId, resourceType } = paused
    if (closedBy(request.url, closed) && isUnseen(frameId))
      root.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
    else if (resourceType !== 'Document' || ![...catchers].some((takes) => takes(paused)))
      root.tell('Fetch.continueRequest', { requestId })
  })
  // Each request that is held takes longer: of the others only those that have such a name somewhere.
  const named = closed.domains.map(({ name }) => ({ urlPattern: `*${name}*` }))
  root.tell('Fetch.enable', { patterns: [{ resourceType: 'Document' }, ...named] })
}
