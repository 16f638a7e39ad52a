/*
 * Plays whole stories of sharing over real HTTP on the loopback address, between a local server
 * that holds Mira's work and a service that shows her shared pages. A started service hands out
 * its origin and a key, and the local server must be given both before it can publish. Visitors
 * stand for browsers with a cookie of their own, so the tests can compare what the owner reads
 * through the local server with what others read at the service. Two switches on the service, a
 * delay and lost answers, put a failure at a chosen moment. The last test skips HTTP and calls the
 * store directly.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { asRecord, asText, type JsonRecord, recordsOf } from '../../../shared/json'
import { serve } from '../../../node/http/serve'
import { findRoute } from '../../../node/http/router'
import { callOf, methodOf } from '../../../node/http/serve'
import { notFound } from '../../../node/http/replies'
import { startTestServer, type TestServer } from '../../../local-server/testing'
import { testFolder } from '../../../local-server/testing/coding'
import { openAccounts } from '../accounts'
import { openTokens } from '../tokens'
import { publicationRoutes } from './owner-routes'
import { readAccess } from './publication'
import { openPublications } from './store'
import { visitorRoutes } from './visitor-routes'

/** A service with pages, for a local server whose data lie there. */
async function startService(root: string) {
  const accounts = await openAccounts(null)
  const tokens = openTokens()
  const publications = await openPublications(root, accounts)
  const routes = [
    ...publicationRoutes(accounts, tokens, publications),
    ...visitorRoutes(accounts, publications),
  ]
  // Both fields are read anew for each request, so a test can change them while the service runs.
  // True loses the answer to every request, 'DELETE' just the answers to that method, false none.
  const service = { delayMs: 0, losesAnswers: false as boolean | 'DELETE' }
  const http = serve(async (request, url) => {
    // The delay comes before the handler runs, so a request that waits here has not changed
    // anything yet.
    await wait(service.delayMs)
    const found = findRoute(routes, methodOf(request), url.pathname)
    const reply = await found?.handler(callOf(request, url, found.params))
    // The handler has finished by now. What it did stays done, and the caller merely sees the
    // connection break, which is the case the tests about lost answers need.
    if ([true, request.method].includes(service.losesAnswers)) request.socket.destroy()
    return reply ?? notFound('This address')
  })
  // Port 0 lets the system pick a free port, so the address can be read only once the server
  // listens.
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    // Closing alone would wait for connections that are still in use, so these are cut first.
    http.closeAllConnections()
    http.close()
  })
  const origin = `http://127.0.0.1:${(http.address() as AddressInfo).port}`
  const mira = accounts.get('mira')
  if (!mira) throw new Error('Mira is gone')
  return { accounts, tokens, service, origin, key: tokens.issue(mira, undefined, 600) }
}

/** A local server of Mira's that shares what the agent made. */
async function start(root = testFolder()) {
  const server = await startTestServer({ root })
  // The order matters: the service keeps its pages under the local server's root, and its origin
  // is known only once it listens, so the settings come after both.
  const { accounts, tokens, service, origin, key: value } = await startService(server.root)
  await server.json('PUT', '/settings', { values: { quorl_url: origin } })
  await server.json('PUT', '/runtime-credential/quorl', { value })
  // The scene makes the one artifact that the helpers below are bound to. They keep its path and
  // id, so they do not follow a later one.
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
    // Gives the body and not the status, so a test sees a share that failed by the `detail` in it.
    share: (access: object) => server.json('POST', '/publish', { path, access }),
    status: () => server.json('GET', `/artifacts/status?path=${encodeURIComponent(path)}`),
    /** What somebody finds among their own artifacts. */
    shownTo: async (person: string) => {
      // A name without an account sends an empty bearer token instead of throwing.
      const account = accounts.get(person)
      const Authorization = `Bearer ${account ? tokens.issue(account, undefined, 600) : ''}`
      const answer = await fetch(`${origin}/v1/publications`, { headers: { Authorization } })
      return recordsOf(asRecord(await answer.json()).pages).map(({ publishedUrl }) => publishedUrl)
    },
    stop: () => server.json('DELETE', `/publish?path=${encodeURIComponent(path)}`),
    comment: (text: string) => server.json('POST', `${key}/threads`, { text }),
    // Asks the local server, so this is the owner's view, whether the comments lie here or at the
    // service.
    said: async () => wordsOf(await server.json('GET', `${key}/threads`)),
  }
}

/**
 * Takes the opening text of each thread in the order of the answer. Replies are left out, so a
 * list of words does not show that somebody answered.
 */
const wordsOf = ({ threads }: JsonRecord) =>
  recordsOf(threads).map(({ payload }) => asRecord(payload).text)

/** A browser in which somebody says who they are. */
function visitor() {
  // Holds a single name and value. The attributes after the first semicolon are cut off, a later
  // cookie replaces this one, and an answer without a cookie leaves it as it was.
  let cookie = ''
  // With a form this is a POST, without one a GET. Redirects are not followed, because fetch would
  // then return the headers of the last answer and a cookie set by the first would be lost.
  const go = (url: string, form?: Record<string, string>) =>
    fetch(url, {
      headers: { cookie },
      redirect: 'manual',
      ...(form && { method: 'POST', body: new URLSearchParams(form) }),
    })
  // The body may be a stream so that a test can send it in pieces. Node's fetch refuses a stream
  // unless `duplex` is 'half'; for a string it makes no difference.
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
    // Status and text come as one string, so that a single pattern such as /^404/ or a piece of
    // the page can be matched against it.
    async see(url: string) {
      const answer = await go(url)
      return `${answer.status} ${await answer.text()}`
    },
    write,
    async read(url: string) {
      const answer = await fetch(`${url}/comments/threads?status=all`, { headers: { cookie } })
      return wordsOf(asRecord(await answer.json()))
    },
    comment: (url: string, text: string) =>
      write(url, '/threads', JSON.stringify({ text, selector: 'h1' })),
  }
}

test('a change that was taken back leaves nothing to share', async () => {
  const { server, artifact, share, status } = await start()
  await share({ mode: 'public' })
  const at = `/artifacts/workspace/${asText(artifact.projectId)}/${asText(artifact.id)}`
  const source = await server.json('GET', at)
  // Each write names the revision it builds on: the change names the first one, and the restore
  // names the one that the change made.
  const { id: first } = asRecord(source.revision)
  const change = { path: source.path, content: 'Rye', expectedRevisionId: first }
  const { revision } = await server.json('PUT', at, change)
  expect(await status()).toMatchObject({ modified: true })
  await server.json('POST', `${at}/revisions/${asText(first)}/restore`, {
    expectedRevisionId: asRecord(revision).id,
  })
  // Two writes followed the share, yet nothing is modified. The status must therefore depend on
  // what the artifact holds now, not on whether it was written to since.
  expect(await status()).toMatchObject({ modified: false })
})

test('a page is open to those who are meant, for as long as it is shared', async () => {
  const { server, key, share, status, stop, said } = await start()
  const shared = await share({ mode: 'restricted', emails: ['jonas@example.com'] })
  const url = String(shared.url)
  expect(shared).toMatchObject({ accessMode: 'restricted', accessEmails: ['jonas@example.com'] })

  // Jonas is on the list of addresses and Aino is not. Each has a cookie of their own, so what one
  // enters does not let the other in.
  const [jonas, aino] = [visitor(), visitor()]
  expect(await jonas.see(url)).toContain('Who are you?')
  await jonas.say(url, { account: 'jonas' })
  await aino.say(url, { account: 'aino' })
  expect(await aino.see(url)).toContain('Not shared with you')
  const page = await jonas.see(url)
  // The shared page only frames the artifact, which has an address of its own. That address is
  // kept, because it must stop working too when the page is taken down.
  const frame = /iframe src="([^"]+)"/.exec(page)?.[1] ?? ''
  expect(await jonas.see(new URL(frame, url).href)).toMatch(/^200 <!doctype html>/i)

  // Who may not open the page may not comment on it either, so the owner below hears of one
  // comment and not of two.
  expect((await aino.comment(url, 'Mine?')).status).toBe(403)
  await jonas.comment(url, 'Too much salt')
  const heard = await server.json('GET', `${key}/threads`)
  expect(heard).toMatchObject({ unreadCount: 1, viewer: { user_id: 'mira' } })
  expect(recordsOf(heard.threads)).toMatchObject([{ payload: { text: 'Too much salt' } }])

  // Sharing again changes the access of the same page, and the address from the first share stays
  // in use.
  await share({ mode: 'password', password: 'rye' })
  expect(await aino.see(url)).toContain('A password, please')
  await aino.say(url, { password: 'rye' })
  expect(await aino.see(url)).toContain('<iframe')
  // Aino was let in with 'rye', so her cookie now belongs to a password that no longer holds.
  await share({ mode: 'password', password: 'wheat' })
  // They have typed nothing since it was changed.
  expect(await aino.see(url)).not.toContain('That was not it')
  await aino.say(url, { password: 'rye' })
  // Redirects are not followed here, so the address with `?wrong` is asked for directly. The
  // message needs a failed try, which the old password has just become.
  expect(await aino.see(`${url}?wrong`)).toContain('That was not it')

  expect(await stop()).toMatchObject({ takenDown: true })
  expect(await jonas.see(url)).toMatch(/^404/)
  // The content has to go together with the page around it, or a kept frame address would still
  // show it.
  expect(await jonas.see(new URL(frame, url).href)).toMatch(/^404/)
  expect(await status()).toMatchObject({ publishedUrl: '' })
  // What was said there is still known here.
  expect(await said()).toEqual(['Too much salt'])
})

test('colleagues find what is meant for them, and nothing else', async () => {
  const { share, shownTo } = await start()
  // The answers stand in the order Mira, Aino, Jonas. Each call shares the same page anew, so
  // every line below replaces the access of the one before.
  const readers = async (access: object) => {
    const { url } = await share(access)
    const found = await Promise.all(['mira', 'aino', 'jonas'].map((person) => shownTo(person)))
    return found.map((pages) => pages.includes(url))
  }
  // Mira gets false in every case, since this list does not name what is her own. Aino is found as
  // a colleague and Jonas is not.
  expect(await readers({ mode: 'restricted', org_allowed: true })).toEqual([false, true, false])
  expect(await readers({ mode: 'restricted', owner_only: true })).toEqual([false, false, false])
  const ids = { allowed_user_ids: ['aino', 'jonas'] }
  // Being named is not enough for Jonas: the page is listed for colleagues, and he is none of
  // Mira's.
  expect(await readers({ mode: 'restricted', ...ids })).toEqual([false, true, false])
  // A public page can be opened by its link, but it is put on nobody's list.
  expect(await readers({ mode: 'public' })).toEqual([false, false, false])
})

test('what was said before stays with its owner, and strangers read what they take part in', async () => {
  const { server, key, share, stop, comment, said } = await start()
  // Said before the share, so it must stay out of what visitors read, even though the owner sees
  // it in one list with the rest.
  await comment('Only for me')
  const url = String((await share({ mode: 'public' })).url)
  const [aino, jonas] = [visitor(), visitor()]
  await aino.say(url, { account: 'aino' })
  await jonas.say(url, { account: 'jonas' })
  await comment('For all of us')
  await aino.comment(url, 'Colleagues talk')
  await jonas.comment(url, 'A stranger asks')
  // Aino reads everything since the share, while Jonas below reads just the thread he takes part
  // in. Neither gets 'Only for me'.
  expect(await aino.read(url)).toEqual(['For all of us', 'Colleagues talk', 'A stranger asks'])
  expect(await jonas.read(url)).toEqual(['A stranger asks'])
  const all = ['Only for me', 'For all of us', 'Colleagues talk', 'A stranger asks']
  expect(await said()).toEqual(all)

  // Each comment is answered where it lies.
  const { threads } = await server.json('GET', `${key}/threads`)
  // The threads come in the order they were said, so the first is 'Only for me' and the fourth is
  // 'A stranger asks'. The two between are skipped.
  const [own, , , asked] = recordsOf(threads).map(({ id }) => `/threads/${asText(id)}`)
  // This thread is older than the share and the next one came from a visitor. Both are answered
  // under the same address of the local server, which has to find the right place.
  expect((await server.call('POST', `${key}${own}/replies`, { text: 'Still' })).status).toBe(200)
  // An answer opens again what was resolved, unless its owner gives it.
  await server.json('POST', `${key}${asked}/status`, { status: 'resolved' })
  const answer = { text: 'Done' }
  expect(await server.json('POST', `${key}${asked}/replies`, answer)).toMatchObject({
    status: 'resolved',
  })
  await jonas.write(url, `${asked}/replies`, '{"text": "Not quite"}')
  expect(await said()).toEqual(all)

  await stop()
  // The visitors' comments must come back before the page is gone, or the owner would be left with
  // the first one alone.
  expect(await said()).toEqual(all)
  const again = String((await share({ mode: 'public' })).url)
  await aino.say(again, { account: 'aino' })
  // Going back and forth must not open the first comment: three of the four are public again, and
  // 'Only for me' is still kept back.
  expect(await aino.read(again)).toEqual(all.slice(1))
})

/** A document that is shared, and how others see it. */
async function shareDocument(server: TestServer) {
  await server.say('/scenario doc')
  const [card] = recordsOf((await server.json('GET', '/artifacts')).list)
  const [id, path] = [asText(card?.id), asText(card?.path)]
  const { url } = await server.json('POST', '/publish', { path, access: { mode: 'public' } })
  // This reader never says who they are, which is enough because the document is shared as public.
  const reader = visitor()
  return {
    write: (markdown: string) =>
      server.call('POST', `/docs/local/${id}/ops`, {
        ops: [{ op: 'insert', position: 'end', markdown }],
      }),
    // Looks up the frame's address on every call, so it also finds a newer version that lies
    // elsewhere.
    seen: async () => {
      const page = await reader.see(String(url))
      const frame = /iframe src="([^"]+)"/.exec(page)?.[1] ?? ''
      return reader.see(new URL(frame, String(url)).href)
    },
  }
}

test('an edit that could not be sent reaches its readers after the next start', async () => {
  const root = testFolder()
  // The service is started once and outlives the local server, so what readers see between the two
  // starts comes from it alone.
  const { origin, key } = await startService(root)
  // Called twice with the same root, so the second server finds the data of the first. It also
  // sets the right address again, which the test spoils in between.
  const begin = async () => {
    const server = await startTestServer({ root })
    await server.json('PUT', '/settings', { values: { quorl_url: origin } })
    await server.json('PUT', '/runtime-credential/quorl', { value: key })
    return server
  }
  const server = await begin()
  const { write, seen } = await shareDocument(server)
  const nowhere = 'http://127.0.0.1:9'
  await server.json('PUT', '/settings', { values: { quorl_url: nowhere } })
  // The owner's edit has to succeed although its readers cannot be reached.
  expect((await write('Rye on Monday')).status).toBe(200)
  server.kill()
  // Shows that the edit had not got through before the restart, without which the last expectation
  // would prove nothing.
  expect(await seen()).not.toContain('Rye on Monday')
  await begin()
  // Nothing here waits for the sending itself, so the page is asked again until the text is there,
  // for 15 seconds at most.
  await expect.poll(seen, { timeout: 15_000 }).toContain('Rye on Monday')
})

test('a hosted server sends edits in the name of who makes them', async () => {
  const { origin, key } = await startService(testFolder())
  // No settings are written in this test. The key comes with the requests, and the server has to
  // use it for the edits it passes on to the service.
  const headers = { 'X-Verdile-Authorization': `Bearer ${key}` }
  const server = await startTestServer({ hostedOrigin: origin, headers })
  const { write, seen } = await shareDocument(server)
  await write('Rye on Monday')
  await expect.poll(seen, { timeout: 15_000 }).toContain('Rye on Monday')
})

test('a colleague finds a shared sheet as what it is, also by its name', async () => {
  const { accounts, tokens, origin } = await startService(testFolder())
  // Starts a separate server for each person, so whatever Aino finds of Mira's sheet has to come
  // through the service they share.
  const begin = (person: string) => {
    const account = accounts.get(person)
    const key = account ? tokens.issue(account, undefined, 600) : ''
    const headers = { 'X-Verdile-Authorization': `Bearer ${key}` }
    return startTestServer({ hostedOrigin: origin, headers })
  }
  const mira = await begin('mira')
  await mira.say('/scenario spreadsheet')
  const [sheet] = recordsOf((await mira.json('GET', '/artifacts')).list)
  const access = { mode: 'restricted', org_allowed: true }
  await mira.json('POST', '/publish', { path: sheet?.path, access })
  const aino = await begin('aino')
  // The type is taken from Mira's own list, so the sheet must look the same to Aino as to its
  // owner.
  const look = { ext: '.xlsx', type: sheet?.type, primary: 'Budget.xlsx' }
  expect((await aino.json('GET', '/artifacts')).list).toMatchObject([look])
  // The word is in the file name 'Budget.xlsx' and differs from it in case, while the result
  // carries the sheet's title.
  const { results } = await aino.json('GET', '/search?q=budget')
  expect(results).toMatchObject([{ type: 'artifact', title: sheet?.title }])
})

test('a slow service loses no comment, and never calls a page private that is not', async () => {
  const { server, service, key, share, status, stop, comment, said } = await start()
  await comment('Before')
  service.delayMs = 200
  const sharing = share({ mode: 'public' })
  // The service holds requests for 200 ms, so after 100 ms the share is still under way. The
  // comment and the status below fall into that gap.
  await wait(100)
  const [, now] = await Promise.all([comment('Meanwhile'), status(), sharing])
  // The status was asked for before the share had ended. It must give the outcome and not the
  // state from before.
  expect(now).toMatchObject({ accessMode: 'public' })
  expect(now.publishedUrl).toMatch(/^http/)
  expect(await said()).toEqual(['Before', 'Meanwhile'])

  const form = new FormData()
  form.append('file', new File(['picture'], 'oven.png', { type: 'image/png' }))
  // Keeps the artifact's id and swaps what stands before it, since pictures are stored under the
  // workspace address and not under that of the comments.
  const images = key.replace('/artifact-comments/artifact', '/artifacts/workspace/general')
  const { id } = await server.json('POST', `${images}/comment-images`, form)
  // The same gap as above, now while the page is being taken down: a comment must not go to a
  // place that is about to be emptied.
  const stopping = stop()
  await wait(100)
  await Promise.all([comment('Too late'), stopping])
  expect(await said()).toEqual(['Before', 'Meanwhile', 'Too late'])
  // The picture was added while the page was shared and has to come back with the comments, byte
  // for byte.
  const image = await server.call('GET', `${images}/comment-images/${String(id)}`)
  expect(await image.text()).toBe('picture')
})

test('a page whose service fell silent is found again, and goes when its artifact goes', async () => {
  const { server, service, artifact, share, status, comment, said } = await start()
  service.losesAnswers = true
  // The service has published the page, but the local server hears nothing and has to report a
  // failure.
  expect(await share({ mode: 'public' })).toHaveProperty('detail')
  await comment('Is it there?')
  service.losesAnswers = false
  // With answers coming through again, asking for the status is enough to find the page. Nothing
  // is shared a second time.
  const { publishedUrl } = await status()
  expect((await fetch(String(publishedUrl))).status).toBe(200)
  expect(await said()).toEqual(['Is it there?'])

  const remove = () => server.call('DELETE', `/artifacts/${String(artifact.id)}`)
  service.losesAnswers = true
  // Without word from the service the artifact has to stay, otherwise a page could remain online
  // with nothing left here to take it down by.
  expect((await remove()).status).toBe(503)
  service.losesAnswers = false
  // The second try must succeed whatever the service had already done in the first.
  expect((await remove()).status).toBe(200)
  expect((await fetch(String(publishedUrl))).status).toBe(404)
})

test('a shared page goes with its project and with its comparison, and neither goes without it', async () => {
  const { server, service } = await start()
  const project = await server.json('POST', '/projects/', { name: 'Kitchen' })
  const sides = [{ model: 'one' }, { model: 'other' }]
  const comparison = await server.json('POST', '/comparisons/', { title: 'Which?', sides })
  // Pairs the address to delete with the place where the scene makes its page: by name for the
  // project, by the conversation of the second side for the comparison.
  const places = [
    [`/projects/${asText(project.id)}`, { project: 'Kitchen' }],
    [
      `/comparisons/${asText(comparison.id)}`,
      { conversation: recordsOf(comparison.sides)[1]?.conversationId },
    ],
  ] as const
  for (const [address, place] of places) {
    const made = (await server.say('/scenario page', place)).find(({ artifact }) => artifact)
    const { path } = asRecord(made?.artifact)
    const shared = await server.json('POST', '/publish', { path, access: { mode: 'public' } })
    // Asks the service directly, so the result does not rest on what the local server believes.
    const status = async () => (await fetch(asText(shared.url))).status
    service.losesAnswers = true
    expect((await server.call('DELETE', address)).status).toBe(503)
    // A refused deletion must not have begun: the file is still there for the next try.
    expect(existsSync(asText(path))).toBe(true)
    service.losesAnswers = false
    expect((await server.call('DELETE', address)).status).toBe(204)
    expect([await status(), existsSync(asText(path))]).toEqual([404, false])
    expect((await server.call('GET', address)).status).toBe(404)
  }
})

/** The frame of a shared page, and what lies beside that. */
async function frameOf(url: string) {
  // Without a frame the name is empty, and the address then resolves to the page itself.
  const [, frame = ''] = /"(\/page-files\/[^"]+)"/.exec(await (await fetch(url)).text()) ?? []
  const address = new URL(frame, url).href
  return {
    text: async () => (await fetch(address)).text(),
    // Names resolve against the frame's address, so 'style.css' is looked for beside the framed
    // file and '.git/config' in a folder next to it.
    has: async (name: string) => (await fetch(new URL(name, address))).ok,
  }
}

test('a page is shared with what it needs, and without what its person keeps beside it', async () => {
  // The root itself lies in a folder that begins with a dot. Names may thus be judged only from
  // the page's own folder downwards, or nothing here could be shared.
  const { server, path, share, status } = await start(join(testFolder(), '.brisel'))
  const folder = dirname(path)
  mkdirSync(join(folder, '.git'))
  // The content is the same everywhere, so the names alone decide what is shared.
  for (const name of ['.env', '.git/config', 'style.css', 'state.json'])
    writeFileSync(join(folder, name), 'SECRET')
  const url = asText((await share({ mode: 'public' })).url)
  const { text, has } = await frameOf(url)
  expect(await text()).toContain('<h1')
  expect(await Promise.all(['style.css', 'state.json'].map(has))).toEqual([true, true])
  expect(await Promise.all(['.env', '.git/config'].map(has))).toEqual([false, false])

  // Who deletes it in the file manager can still take its page down.
  rmSync(folder, { recursive: true })
  const listed = async () => recordsOf((await server.json('GET', '/artifacts')).list)
  // The entry outlives its folder as long as the page is online, because its path is what the
  // deletion below needs.
  expect(await listed()).toMatchObject([{ path, publishedUrl: url }])
  await server.json('DELETE', `/publish?path=${encodeURIComponent(path)}`)
  expect((await fetch(url)).status).toBe(404)
  expect(await listed()).toEqual([])
  expect(await status()).toMatchObject({ publishedUrl: '' })
})

test('Markdown is shared as it is read, and a small page without what was typed into it', async () => {
  const { server } = await start()
  const share = async (path: string) => {
    const { url } = await server.json('POST', '/publish', { path, access: { mode: 'public' } })
    return frameOf(asText(url))
  }
  const made = async (scene: string) =>
    asRecord((await server.say(scene)).find(({ artifact }) => artifact)?.artifact)
  const notes = asText((await made('/scenario notes')).path)
  // In latin1 the ö is a single byte that is not valid UTF-8 here, so the text comes out right
  // only if the encoding is recognised.
  writeFileSync(notes, Buffer.from('# Besuch\n\n**Brötchen** bringen', 'latin1'))
  expect(await (await share(notes)).text()).toContain('<strong>Brötchen</strong>')

  const { path, display } = await made('/scenario widget')
  // This is what sets the widget apart from the page in the test before, whose 'state.json' was
  // shared.
  expect(display).toBe('inline')
  const entered = ['state.json', 'snapshot.json']
  for (const name of entered) writeFileSync(join(dirname(asText(path)), name), '"SECRET"')
  const { text, has } = await share(asText(path))
  expect(await text()).toContain('<h1')
  expect(await Promise.all(entered.map(has))).toEqual([false, false])
})

test('comments come back though the service falls silent as it takes their page down', async () => {
  const { service, share, status, stop, comment, said } = await start()
  await share({ mode: 'public' })
  await comment('Too much salt')
  // Only answers to DELETE are lost, so the share and the comment before it went through. The
  // service carries out the removal and its copy of the comments may be gone.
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
  // Not awaited, since the answer cannot come before the body ends. The request must already run,
  // as the writes below wait until somebody reads the stream.
  const slow = aino.write(url, replies, readable)
  await body.write(new TextEncoder().encode('{"text": '))
  // Falls between the two halves of Aino's reply. A handler that took the thread before its body
  // was complete would write it back without this 'No'.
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
  // Sends the id from the first answer, so it updates that visit. The 25 seconds replace the 5:
  // one visit with an average of 25, not two with 15.
  await visit({ visit: id, seconds: 25, sections })
  const query = `?path=${encodeURIComponent(path)}`
  expect(await server.json('GET', `/publish/stats${query}`)).toMatchObject({
    total_views: 1,
    analytics: { visits: 1, avg_seconds: 25, sections: [{ label: 'Bread', avg_seconds: 20 }] },
  })
  await server.json('PUT', '/publish/stats/tracking', { path, enabled: false })
  // With tracking off the visit still raises the total to 2, but its 99 seconds must not turn up
  // anywhere.
  await visit({ visit: randomUUID(), seconds: 99 })
  const counted = await server.json('GET', `/publish/stats${query}`)
  expect(counted).toMatchObject({ total_views: 2, tracking: false })
  expect(counted.analytics).toBeUndefined()
})

test('neither links nor comments pass to what somebody else shares', async () => {
  const accounts = await openAccounts(null)
  const publications = await openPublications(testFolder(), accounts)
  // The title is the same for everybody, so all three want the same address. No files are needed,
  // as the test looks at addresses and comments alone.
  const share = (person: string, artifact: string) => {
    const owner = accounts.get(person)
    if (!owner) throw new Error(`${person} is gone`)
    const look = { type: 'page', ext: '.html', display: '', primary: 'a.html' }
    const page = { artifact, title: 'Prices', entry: 'a.html', look, access: readAccess({}) }
    return publications.publish(owner, page, [])
  }
  const first = await share('mira', 'one')
  await publications.takeDown(first)
  // Published at the same time, so each must also respect the name that the other is just taking,
  // besides the one Mira's page has left behind.
  const names = await Promise.all([share('aino', 'two'), share('jonas', 'three')])
  expect(new Set([first, ...names].map(({ slug }) => slug)).size).toBe(3)
  const again = await share('mira', 'one')
  expect(again.slug).toBe(first.slug)

  const said = { selector: null, text: 'Rye is dear', kind: 'review', revisionId: null }
  const thread = await publications.comments(again).create({ user_id: 'mira', email: '' }, said)
  // The thread has the id of Mira's and a higher version, as if Aino's server claimed it. It must
  // not replace the one on Mira's page.
  await publications.takeOver(await share('aino', 'two'), { threads: [{ ...thread, version: 9 }] })
  expect(publications.comments(again).all()).toEqual([thread])
})
