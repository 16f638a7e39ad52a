import { randomUUID } from 'node:crypto'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { serve } from '../../http/serve'
import { findRoute } from '../../http/router'
import { callOf, methodOf } from '../../http/serve'
import { notFound } from '../../http/replies'
import { recordOf, rows, startTestServer } from '../../local-server/testing'
import { openAccounts } from '../accounts'
import { openTokens } from '../tokens'
import { publicationRoutes } from './owner-routes'
import { openPublications } from './store'
import { visitorRoutes } from './visitor-routes'

/** A service with pages, and a local server of Mira's that shares there. */
async function start() {
  const server = await startTestServer()
  const accounts = await openAccounts(null)
  const tokens = openTokens()
  const publications = await openPublications(server.root)
  const routes = [
    ...publicationRoutes(accounts, tokens, publications),
    ...visitorRoutes(accounts, publications),
  ]
  const http = serve(async (request, url) => {
    const found = findRoute(routes, methodOf(request), url.pathname)
    return found ? found.handler(callOf(request, url, found.params)) : notFound('This address')
  })
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    http.closeAllConnections()
    http.close()
  })
  const origin = `http://127.0.0.1:${(http.address() as AddressInfo).port}`
  const mira = accounts.get('mira')
  if (!mira) throw new Error('Mira is gone')
  await server.json('PUT', '/settings', { values: { quorl_url: origin } })
  await server.json('PUT', '/runtime-credential/quorl', {
    value: tokens.issue(mira, undefined, 600),
  })
  await server.say('/scenario page')
  const [artifact] = rows((await server.json('GET', '/artifacts')).list)
  return { server, artifact: recordOf(artifact), path: String(artifact?.path) }
}

/** A browser in which somebody says who they are. */
function visitor() {
  let cookie = ''
  const go = (url: string, form?: Record<string, string>) =>
    fetch(url, {
      headers: { cookie },
      redirect: 'manual',
      ...(form && { method: 'POST', body: new URLSearchParams(form) }),
    })
  return {
    async say(url: string, form: Record<string, string>) {
      const answer = await go(url, form)
      cookie = answer.headers.get('set-cookie')?.split(';')[0] ?? cookie
    },
    async see(url: string) {
      const answer = await go(url)
      return `${answer.status} ${await answer.text()}`
    },
    comment: (url: string, text: string) =>
      fetch(`${url}/comments/threads`, {
        method: 'POST',
        headers: { cookie, 'Content-Type': 'application/json' },
        body: JSON.stringify({ text, selector: 'h1' }),
      }),
  }
}

test('a page is open to those who are meant, for as long as it is shared', async () => {
  const { server, artifact, path } = await start()
  const share = (access: object) => server.json('POST', '/publish', { path, access })
  const shared = await share({ mode: 'restricted', emails: ['jonas@example.com'] })
  const url = String(shared.url)
  expect(shared).toMatchObject({ accessMode: 'restricted', accessEmails: ['jonas@example.com'] })

  const [jonas, aino] = [visitor(), visitor()]
  expect(await jonas.see(url)).toContain('Who are you?')
  await jonas.say(url, { account: 'jonas' })
  await aino.say(url, { account: 'aino' })
  expect(await aino.see(url)).toContain('Not shared with you')
  const page = await jonas.see(url)
  const frame = /iframe src="([^"]+)"/.exec(page)?.[1] ?? ''
  expect(await jonas.see(new URL(frame, url).href)).toMatch(/^200 <!doctype html>/i)

  const key = `/artifact-comments/artifact/${String(artifact.id)}`
  expect((await aino.comment(url, 'Mine?')).status).toBe(403)
  await jonas.comment(url, 'Too much salt')
  const heard = await server.json('GET', `${key}/threads`)
  expect(heard).toMatchObject({ unreadCount: 1, viewer: { user_id: 'mira' } })
  expect(rows(heard.threads)).toMatchObject([{ payload: { text: 'Too much salt' } }])

  await share({ mode: 'password', password: 'rye' })
  expect(await aino.see(url)).toContain('A password, please')
  await aino.say(url, { password: 'rye' })
  expect(await aino.see(url)).toContain('<iframe')
  await share({ mode: 'password', password: 'wheat' })
  expect(await aino.see(url)).toContain('That was not it')

  const open = `/artifacts/status?path=${encodeURIComponent(path)}`
  expect(await server.json('DELETE', `/publish?path=${encodeURIComponent(path)}`)).toMatchObject({
    takenDown: true,
  })
  expect(await jonas.see(url)).toMatch(/^404/)
  expect(await jonas.see(new URL(frame, url).href)).toMatch(/^404/)
  expect(await server.json('GET', open)).toMatchObject({ publishedUrl: '' })
  // What was said there is still known here.
  expect(rows((await server.json('GET', `${key}/threads`)).threads)).toHaveLength(1)
})

test('visits are counted, and their time only where that is wanted', async () => {
  const { server, path } = await start()
  const { url } = await server.json('POST', '/publish', { path, access: { mode: 'public' } })
  const visit = (body: object) =>
    fetch(`${String(url)}/visits`, { method: 'POST', body: JSON.stringify(body) })
  const sections = [{ key: '0', label: 'Bread', seconds: 20 }]
  const { id } = (await (await visit({ seconds: 5 })).json()) as { id: string }
  await visit({ visit: id, seconds: 25, sections })
  const query = `?path=${encodeURIComponent(path)}`
  expect(await server.json('GET', `/publish/stats${query}`)).toMatchObject({
    total_views: 1,
    analytics: { visits: 1, avg_seconds: 25, sections: [{ label: 'Bread', avg_seconds: 20 }] },
  })
  await server.json('PUT', '/publish/stats/tracking', { path, enabled: false })
  await visit({ visit: randomUUID(), seconds: 99 })
  const counted = await server.json('GET', `/publish/stats${query}`)
  expect(counted).toMatchObject({ total_views: 2, tracking: false })
  expect(counted.analytics).toBeUndefined()
})
