import type { ServerResponse } from 'node:http'
import { escapeHtml } from '../../../shared/text/escape-html'
import { isSameSecret } from '../../../node/same-secret'
import { roomPage } from '../../../shared/web-page/room-page'
import { currentLanguage, texts } from '../../system/language'
import { isSameIssuer } from './issuers'
import { listenOnLoopback, type LoopbackServer } from './loopback'

/** The one address on this machine to which a browser comes back from a sign-in. */

/** What a request to it means, and what the browser shows. */
export interface Verdict {
  readonly status: number
  readonly page: { readonly title: string; readonly text: string } | null
  readonly outcome?: { readonly code: string } | { readonly error: string }
}

/** What the way back has to bring along. */
export interface Expected {
  readonly state: string
  /** The login server that was asked, where its name is known. */
  readonly issuer?: string
}

const say = (what: 'done' | 'stray') => ({
  title: texts()(`signIn.${what}.title`),
  text: texts()(`signIn.${what}.text`),
})

const failed = (reason: string, text = texts()('signIn.done.text')): Verdict => ({
  status: 400,
  page: { title: texts()('signIn.failed'), text },
  outcome: { error: reason },
})

/** What the protocol itself lets a service say. */
const REFUSALS: ReadonlySet<string> = new Set([
  'invalid_request',
  'unauthorized_client',
  'access_denied',
  'unsupported_response_type',
  'invalid_scope',
  'server_error',
  'temporarily_unavailable',
])

/** A stray request, from an old tab or a preview of the address, never ends the wait. */
export function judgeRedirect(
  { pathname, searchParams }: URL,
  { state, issuer }: Expected,
): Verdict {
  if (pathname !== '/callback') return { status: 404, page: null }
  const given = searchParams.get('state')
  const isOurs = given !== null && isSameSecret(given, state)
  const sender = searchParams.get('iss')
  // A server can send the browser on to another one's login, to get a code that is meant for that.
  if (isOurs && issuer !== undefined && sender !== null && !isSameIssuer(sender, issuer)) {
    return failed('the authorization server names a different issuer')
  }
  const error = searchParams.get('error')
  if (error && isOurs) {
    const description = searchParams.get('error_description')
    const why = `${error}${description ? ` — ${description}` : ''}`
    return failed(`Provider returned error: ${why}`, description ?? error)
  }
  // Some providers leave the state out when they refuse. So could any web page: words of its own don't count.
  if (error && given === null) {
    return failed(`Provider returned error: ${REFUSALS.has(error) ? error : 'access_denied'}`)
  }
  const code = searchParams.get('code')
  if (!code || !isOurs) return { status: 400, page: say('stray') }
  return { status: 200, page: say('done'), outcome: { code } }
}

export interface RedirectListener extends LoopbackServer {
  /** The code, or a rejection with what the provider said. */
  readonly code: Promise<string>
}

/** @param port 0 for any that is free; rejects when a fixed one is taken */
export async function listenForRedirect(
  port: number,
  expected: Expected,
): Promise<RedirectListener> {
  let settle = { resolve(_code: string) {}, reject(_error: unknown) {} }
  const code = new Promise<string>((resolve, reject) => {
    settle = { resolve, reject }
  })
  // Whoever cancels before anybody waits must not leave an unheard rejection.
  code.catch(() => {})
  const server = await listenOnLoopback(port, (address, response) => {
    try {
      const verdict = judgeRedirect(address, expected)
      show(verdict, response)
      const { outcome } = verdict
      if (!outcome) return
      if ('code' in outcome) settle.resolve(outcome.code)
      else settle.reject(new Error(outcome.error))
    } catch (error) {
      response.writeHead(500, { 'Content-Type': 'text/plain' })
      response.end('Internal callback error')
      settle.reject(error)
    }
  })
  return { ...server, code }
}

function show({ status, page }: Verdict, response: ServerResponse): void {
  const type = page ? 'text/html; charset=utf-8' : 'text/plain'
  response.writeHead(status, { 'Content-Type': type })
  response.end(
    page
      ? roomPage({
          language: currentLanguage(),
          title: page.title,
          body: `<p>${escapeHtml(page.text)}</p>`,
        })
      : 'Not found.',
  )
}
