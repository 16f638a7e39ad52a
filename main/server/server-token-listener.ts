import { WINDOW_PROOF_HEADER } from '../../shared/server-launch'
import type { ApiRequest, RequestHook, View } from '../../shell/types'
import type { DocumentPreviewGuard } from './document-preview-guard'
import { getServerAuthToken, getWindowProof } from './server-auth'

/**
 * May hold a request: then it answers true and settles it later, with true to let it go on or with
 * false to cancel it.
 */
export type RequestGate = (request: ApiRequest, settle: (ready: boolean) => void) => boolean

interface ListenerOptions {
  readonly guard: Pick<DocumentPreviewGuard, 'mayCarryServerToken'>
  /** The port under which pages address the local server. */
  readonly serverPort: () => number
  /** The main window's page; null once it is gone. */
  readonly mainWindow: () => View | null
  readonly gate: RequestGate
}

/** "localhost" never counts: a page could mean another program by it. */
const isForServer = ({ url }: ApiRequest, port: number) =>
  url.hostname === '127.0.0.1' && Number(url.port || 80) === port

/**
 * Gives the main page's requests what opens the local server: the token, and for calls of the page
 * itself the window's proof. No other view gets either. What belongs to no view, as a site's service
 * worker, reaches no server at all.
 */
export function serverTokenListener(options: ListenerOptions): RequestHook {
  return async (request) => {
    if (request.view === null) return 'cancel'
    const isOfPage = request.view === options.mainWindow()
    const mayHaveToken =
      isOfPage && !isDocument(request) && options.guard.mayCarryServerToken(request)
    if (isOfPage && !(await passes(options.gate, request))) return 'cancel'
    // Whoever listens there has proved nothing yet, and must not hear what the person writes.
    if (getServerAuthToken() === null) return 'cancel'
    if (!isForServer(request, options.serverPort())) return { headers: request.headers }

    // Read now: a held request leaves with what was published while it waited.
    const token = mayHaveToken ? getServerAuthToken() : null
    const proof = mayHaveToken && isCallOfPage(request) ? getWindowProof() : null
    const headers = new Headers(request.headers)
    headers.delete(WINDOW_PROOF_HEADER)
    if (token !== null) headers.set('Authorization', `Bearer ${token}`)
    if (proof !== null) headers.set(WINDOW_PROOF_HEADER, proof)
    return { headers }
  }
}

const DOCUMENTS = ['document', 'embed', 'frame', 'iframe', 'object']

/**
 * The browser takes what a frame is to show for a request of the page around it, also when the frame's own
 * page asked, by sending a form. What the app shows in frames needs no key.
 */
const isDocument = ({ headers }: ApiRequest) =>
  DOCUMENTS.includes(headers.get('Sec-Fetch-Dest') ?? '')

/** A fetch of the top frame, no image, frame or script. Only the browser can write these headers. */
const isCallOfPage = ({ isMainFrame, headers }: ApiRequest) =>
  isMainFrame &&
  headers.get('Sec-Fetch-Dest') === 'empty' &&
  headers.get('Sec-Fetch-Mode') === 'cors'

const passes = (gate: RequestGate, request: ApiRequest): Promise<boolean> =>
  new Promise((resolve) => {
    if (!gate(request, resolve)) resolve(true)
  })

/** Holds requests to a server that is starting. `untilSettled` answers null while none is. */
export function holdWhileServerStarts(
  serverPort: () => number,
  untilSettled: () => Promise<unknown> | null,
): RequestGate {
  return (request, settle) => {
    const pending = isForServer(request, serverPort()) ? untilSettled() : null
    if (pending === null) return false
    const goOn = () => settle(true)
    pending.then(goOn, goOn)
    return true
  }
}

/** What the first gate lets go on must also pass the second. */
export function gatesInOrder(first: RequestGate, second: RequestGate): RequestGate {
  return (request, settle) => {
    const isHeld = first(request, (ready) => {
      if (!ready) settle(false)
      else if (!second(request, settle)) settle(true)
    })
    return isHeld || second(request, settle)
  }
}
