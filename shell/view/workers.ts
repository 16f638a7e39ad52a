import type { Session } from '../browser/pipe'

/**
 * Refuses what a service worker asks of closed places: it belongs to no frame, so the host page never hears of
 * its requests.
 */
export function guardWorker(worker: Session, isClosed: (address: string) => boolean): void {
  worker.on('Fetch.requestPaused', ({ requestId, request }) => {
    if (isClosed(request.url))
      worker.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
    else worker.tell('Fetch.continueRequest', { requestId })
  })
  worker.tell('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
}
