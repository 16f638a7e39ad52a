import { randomUUID } from 'node:crypto'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { asRecord, recordsOf } from '../../../shared/json'
import { serve } from '../../../node/http/serve'
import { findRoute } from '../../../node/http/router'
import { callOf, methodOf } from '../../../node/http/serve'
import { notFound } from '../../../node/http/replies'
import { startTestServer } from '../../../local-server/testing'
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
  const service = { delayMs: 0, losesAnswers: false as boolean | 'DELETE' }
  const http = serve(async (request, url) => {
    await wait(service.delayMs)
    const found = findRoute(routes, methodOf(request), url.pathname)
    const reply = await found?.handler(callOf(request, url, found.params))
    if ([true, request.method].includes(service.losesAnswers)) request.socket.destroy()
    return reply ?? notFound('This address')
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
  const [artifact] = recordsOf((await server.json('GET', '/artifacts')).list)
  const path = String(artifact?.path)
  const key = `/artifact-comments/artifact/${String(artifact?.id)}`
  return {
    server,
    service,
    artifact: asRecord(artifact),
    path,
    key,
    share: (access: object) => server.json('POST', '/publish', { path, access }),
    status: () => server.json('GET', `/artifacts/status?path=${encodeURIComponent(path)}`),
    /** What somebody finds among their own artifacts. */
    shownTo: async (person: string) => {
      const account = accounts.get(person)
      const Authorization = `Bearer ${account ? tokens.issue(account, undefined, 600) : ''}`
      const answer = await fetch(`${origin}/v1/publications`, { headers: { Authorization } })
      return recordsOf(asRecord(await answer.json()).pages).map(({ publishedUrl }) => publishedUrl)
    },
    stop: () => server.json('DELETE', `/publish?path=${encodeURIComponent(path)}`),
    comment: (text: string) => server.json('POST', `${key}/threads`, { text }),
    said: async () => {
      const { threads } = await server.json('GET', `${key}/threads`)
      return recordsOf(threads).map(({ payload }) => asRecord(payload).text)
    },
  }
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
  const write = (url: string, path: string, body: string | ReadableStream) =>
    fetch(`${url}/comments${path}`, {
      method: 'POST',
      headers: { cookie, 'Content-Type': 'application/json' },
      body,
      duplex: 'half',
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
    write,
    comment: (url: string, text: string) =>
      write(url, '/threads', JSON.stringify({ text, selector: 'h1' })),
  }
}

test('a page is open to those who are meant, for as long as it is shared', async () => {
  const { server, key, share, status, stop, said } = await start()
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

  expect((await aino.comment(url, 'Mine?')).status).toBe(403)
  await jonas.comment(url, 'Too much salt')
  const heard = await server.json('GET', `${key}/threads`)
  expect(heard).toMatchObject({ unreadCount: 1, viewer: { user_id: 'mira' } })
  expect(recordsOf(heard.threads)).toMatchObject([{ payload: { text: 'Too much salt' } }])

  await share({ mode: 'password', password: 'rye' })
  expect(await aino.see(url)).toContain('A password, please')
  await aino.say(url, { password: 'rye' })
  expect(await aino.see(url)).toContain('<iframe')
  await share({ mode: 'password', password: 'wheat' })
  expect(await aino.see(url)).toContain('That was not it')

  expect(await stop()).toMatchObject({ takenDown: true })
  expect(await jonas.see(url)).toMatch(/^404/)
  expect(await jonas.see(new URL(frame, url).href)).toMatch(/^404/)
  expect(await status()).toMatchObject({ publishedUrl: '' })
  // What was said there is still known here.
  expect(await said()).toEqual(['Too much salt'])
})

test('colleagues find what is meant for them, and nothing else', async () => {
  const { share, shownTo } = await start()
  const readers = async (access: object) => {
    const { url } = await share(access)
    const found = await Promise.all(['mira', 'aino', 'jonas'].map((person) => shownTo(person)))
    return found.map((pages) => pages.includes(url))
  }
  expect(await readers({ mode: 'restricted', org_allowed: true })).toEqual([false, true, false])
  expect(await readers({ mode: 'restricted', owner_only: true })).toEqual([false, false, false])
  const ids = { allowed_user_ids: ['aino', 'jonas'] }
  expect(await readers({ mode: 'restricted', ...ids })).toEqual([false, true, false])
  expect(await readers({ mode: 'public' })).toEqual([false, false, false])
})

test('a slow service loses no comment, and never calls a page private that is not', async () => {
  const { server, service, key, share, status, stop, comment, said } = await start()
  await comment('Before')
  service.delayMs = 200
  const sharing = share({ mode: 'public' })
  await wait(100)
  const [, now] = await Promise.all([comment('Meanwhile'), status(), sharing])
  expect(now).toMatchObject({ accessMode: 'public' })
  expect(now.publishedUrl).toMatch(/^http/)
  expect(await said()).toEqual(['Before', 'Meanwhile'])

  const form = new FormData()
  form.append('file', new File(['picture'], 'oven.png', { type: 'image/png' }))
  const images = key.replace('/artifact-comments/artifact', '/artifacts/workspace/general')
  const { id } = await server.json('POST', `${images}/comment-images`, form)
  const stopping = stop()
  await wait(100)
  await Promise.all([comment('Too late'), stopping])
  expect(await said()).toEqual(['Before', 'Meanwhile', 'Too late'])
  const image = await server.call('GET', `${images}/comment-images/${String(id)}`)
  expect(await image.text()).toBe('picture')
})

test('a page whose service fell silent is found again, and goes when its artifact goes', async () => {
  const { server, service, artifact, share, status, comment, said } = await start()
  service.losesAnswers = true
  expect(await share({ mode: 'public' })).toHaveProperty('detail')
  await comment('Is it there?')
  service.losesAnswers = false
  const { publishedUrl } = await status()
  expect((await fetch(String(publishedUrl))).status).toBe(200)
  expect(await said()).toEqual(['Is it there?'])

  const remove = () => server.call('DELETE', `/artifacts/${String(artifact.id)}`)
  service.losesAnswers = true
  expect((await remove()).status).toBe(503)
  service.losesAnswers = false
  expect((await remove()).status).toBe(200)
  expect((await fetch(String(publishedUrl))).status).toBe(404)
})

test('comments come back though the service falls silent as it takes their page down', async () => {
  const { service, share, status, stop, comment, said } = await start()
  await share({ mode: 'public' })
  await comment('Too much salt')
  service.losesAnswers = 'DELETE'
  expect(await stop()).toHaveProperty('detail')
  expect(await status()).toMatchObject({ publishedUrl: '' })
  expect(await said()).toEqual(['Too much salt'])
})

test('who sends a reply slowly takes nobody’s words away', async () => {
  const { server, key, share } = await start()
  const url = String((await share({ mode: 'public' })).url)
  const aino = visitor()
  await aino.say(url, { account: 'aino' })
  const { id } = (await (await aino.comment(url, 'More rye?')).json()) as { id: string }
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>()
  const body = writable.getWriter()
  const replies = `/threads/${id}/replies`
  const slow = aino.write(url, replies, readable)
  await body.write(new TextEncoder().encode('{"text": '))
  await server.json('POST', `${key}${replies}`, { text: 'No' })
  await body.write(new TextEncoder().encode('"Yes"}'))
  await body.close()
  expect((await slow).status).toBe(200)
  const [thread] = recordsOf((await server.json('GET', `${key}/threads`)).threads)
  expect(asRecord(thread?.payload).replies).toMatchObject([{ text: 'No' }, { text: 'Yes' }])
})

test('visits are counted, and their time only where that is wanted', async () => {
  const { server, path, share } = await start()
  const { url } = await share({ mode: 'public' })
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
