import { timingSafeEqual } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { escapeHtml, roomPage } from '../../../shared/room-page'

/** The one address on this machine to which a browser comes back from a sign-in. */

/** What a request to it means, and what the browser shows. */
export interface Verdict {
  readonly status: number
  readonly page: { readonly title: string; readonly text: string } | null
  readonly outcome?: { readonly code: string } | { readonly error: string }
}

const AUTHORIZED = {
  title: "You're authorized!",
  text: 'You can close this tab and return to Verdile Brisel.',
}
const STRAY = {
  title: 'Waiting for authorization…',
  text: 'This tab is not the active sign-in — you can close it.',
}

/** A stray request, from an old tab or a preview of the address, never ends the wait. */
export function judgeRedirect(target: string, state: string): Verdict {
  const { pathname, searchParams } = new URL(target, 'http://127.0.0.1')
  if (pathname !== '/callback') return { status: 404, page: null }
  const error = searchParams.get('error')
  if (error) {
    const description = searchParams.get('error_description')
    return {
      status: 400,
      page: { title: 'Authorization failed', text: description ?? error },
      outcome: {
        error: `Provider returned error: ${error}${description ? ` — ${description}` : ''}`,
      },
    }
  }
  const code = searchParams.get('code')
  if (!code || !isSame(searchParams.get('state') ?? '', state)) return { status: 400, page: STRAY }
  return { status: 200, page: AUTHORIZED, outcome: { code } }
}

function isSame(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)]
  return a.length === b.length && timingSafeEqual(a, b)
}

export interface RedirectListener {
  readonly port: number
  /** The code, or a rejection with what the provider said. */
  readonly code: Promise<string>
  readonly close: () => void
}

/** @param port 0 for any that is free; rejects when a fixed one is taken */
export async function listenForRedirect(port: number, state: string): Promise<RedirectListener> {
  let server: Server | null = null
  const code = new Promise<string>((resolve, reject) => {
    server = createServer((request, response) => {
      // A connection that stays open would bring the next sign-in's tab to this one.
      response.setHeader('Connection', 'close')
      response.on('finish', () => request.socket.destroySoon())
      try {
        const { status, page, outcome } = judgeRedirect(request.url ?? '/', state)
        const type = page ? 'text/html; charset=utf-8' : 'text/plain'
        response.writeHead(status, { 'Content-Type': type })
        response.end(
          page
            ? roomPage({ title: page.title, body: `<p>${escapeHtml(page.text)}</p>` })
            : 'Not found.',
        )
        if (!outcome) return
        if ('code' in outcome) resolve(outcome.code)
        else reject(new Error(outcome.error))
      } catch (error) {
        response.writeHead(500, { 'Content-Type': 'text/plain' })
        response.end('Internal callback error')
        reject(error)
      }
    })
  })
  // Whoever cancels before anybody waits must not leave an unheard rejection.
  code.catch(() => {})
  const listening = await started(server, port)
  return {
    port: (listening.address() as AddressInfo).port,
    code,
    close() {
      listening.close()
      listening.closeAllConnections()
    },
  }
}

function started(server: Server | null, port: number): Promise<Server> {
  return new Promise((resolve, reject) => {
    server?.once('error', reject)
    server?.listen(port, '127.0.0.1', () => resolve(server))
  })
}
