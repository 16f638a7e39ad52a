/*
 * Walks through a sign-in over HTTPS as a browser would, but without one. Each round of `signIn`
 * sends one request through `visit`, then either follows the redirect it got or posts the form
 * found in the page. The cookies gathered on the way go along with every later request. The first
 * plain `http:` address ends the walk: it is fetched once, which hands the result to whoever
 * listens there.
 */
import type { RequestOptions } from 'node:https'
import { LOCAL_INTERNET } from '../../../main/connectors/mcp/testing'

/**
 * A person at their browser, who signs in wherever they are led, until they are led back to this
 * machine.
 */
export async function signIn(address: string): Promise<void> {
  const cookies = new Map<string, string>()
  let next: { readonly url: URL; readonly form?: string } = { url: new URL(address) }
  for (let step = 0; step < 20; step += 1) {
    if (next.url.protocol === 'http:') {
      await fetch(next.url)
      return
    }
    const page = await visit(next.url, next.form, cookies)
    // A redirect leaves `form` out, so the next request is a GET. Both kinds of address may be
    // relative and are resolved against the page just visited.
    if (page.location) next = { url: new URL(page.location, next.url) }
    else next = { url: new URL(actionOf(page.body), next.url), form: filledIn(page.body) }
  }
  throw new Error('The sign-in leads nowhere')
}

const actionOf = (page: string) => {
  const action = /<form[^>]* action="([^"]+)"/.exec(page)?.[1]
  if (!action) throw new Error(`Nothing to fill in here: ${page.slice(0, 2000)}`)
  return action
}
const filledIn = (page: string) => {
  const prompt = /name="prompt" value="(\w+)"/.exec(page)?.[1] ?? ''
  return new URLSearchParams({ prompt, login: 'ann', password: 'x' }).toString()
}

const visit = (url: URL, form: string | undefined, cookies: Map<string, string>) =>
  new Promise<{ readonly location: string | undefined; readonly body: string }>(
    (resolve, reject) => {
      const cookie = [...cookies].map((pair) => pair.join('=')).join('; ')
      // The connection goes to this machine whatever the address says. The real name still travels
      // as `servername` and `host`.
      const request: RequestOptions = {
        hostname: '127.0.0.1',
        servername: url.hostname,
        port: url.port,
        path: url.pathname + url.search,
        method: form === undefined ? 'GET' : 'POST',
        headers: {
          host: url.host,
          'user-agent': 'Browser',
          cookie,
          ...(form !== undefined && {
            'content-type': 'application/x-www-form-urlencoded',
            'content-length': Buffer.byteLength(form),
          }),
        },
      }
      LOCAL_INTERNET.request(request)
        .on('error', reject)
        .on('response', (response) => {
          for (const line of response.headers['set-cookie'] ?? []) {
            // From `sid=x1; Path=/` only `sid` and `x1` are kept. A later cookie of the same name
            // replaces the former.
            const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? []
            cookies.set(name, value)
          }
          response.toArray().then((chunks) => {
            resolve({ location: response.headers.location, body: Buffer.concat(chunks).toString() })
          }, reject)
        })
        .end(form)
    },
  )
