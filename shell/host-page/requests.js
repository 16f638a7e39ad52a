// What the host page does to the requests of the views.

import { closedBy } from './closed-places.js'

/** @import { ClosedPlaces, Credentials, LoginChallenge } from '../types' */
/** @import { ElementOptions } from './calls' */

/**
 * @param {ControlledFrame} frame
 * @param {ElementOptions['tag']} tag
 */
export function tagRequests(frame, tag) {
  const interceptor = frame.request.createWebRequestInterceptor({
    urlPatterns: tag.urls,
    blocking: true,
    // All that a page can set. The others stay as they are, and cost more time to see.
    includeHeaders: 'cors',
  })
  interceptor.addEventListener('beforesendheaders', (event) => {
    const sending = /** @type {BeforeSendHeadersEvent} */ (event)
    const headers = new Headers(sending.request.headers)
    const { frameId, parentFrameId, request } = sending
    // The document of a frame is asked for by the page around it.
    const asking = request.type === 'sub-frame' ? parentFrameId : frameId
    headers.set(tag.header, `${tag.secret}.${asking}`)
    sending.setRequestHeaders(headers)
  })
}

/**
 * Refuses what leads to a closed place, and passes on who asks for a name and a password. A pop-up needs it
 * before it gets its element: that lets the first requests go.
 * @param {ControlledFrame} frame
 * @param {() => ClosedPlaces} closed
 * @param {(challenge: LoginChallenge) => Promise<Credentials | null>} logIn
 */
export function guardRequests(frame, closed, logIn) {
  const interceptor = frame.request.createWebRequestInterceptor({
    urlPatterns: ['http://*/*', 'https://*/*', 'ws://*/*', 'wss://*/*'],
    blocking: true,
  })
  interceptor.addEventListener('beforerequest', (event) => {
    const { request } = /** @type {WebRequestEvent} */ (event)
    if (closedBy(request.url, closed())) event.preventDefault()
  })
  interceptor.addEventListener('authrequired', (event) => {
    const asking = /** @type {AuthRequiredEvent} */ (event)
    const { url } = asking.request
    const { isProxy, realm = '' } = asking.response.auth
    // A no alone would let the browser ask once more, above the whole window.
    const refusal = new AbortController()
    const answer = logIn({ url, realm, isProxy }).then((credentials) => {
      if (credentials) return credentials
      refusal.abort()
      throw new Error('Nobody logged in')
    })
    asking.setCredentials(answer, { signal: refusal.signal })
  })
}
