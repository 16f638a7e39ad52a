/*
 * Runs the publish controller against a local server whose replies each test sets, and checks what
 * the state and the returned booleans then tell the person. `trial.answer` or `trial.answerJson`
 * fixes the reply before the act in question, and `trial.asked` holds the requests that came in.
 * Much of it is about order and doubt: late answers, refusals, and changes made elsewhere. Tests
 * that depend on the lists fill the shared artifacts store first, because `begin` compares the
 * controller's state with it.
 */
import { expect, test, vi } from 'vitest'
import type { Answering } from '../../api/testing/loopback'
import { tryApi } from '../../api/testing'

const trial = tryApi()
/**
 * The string in `accessMode` makes a controller opened on this record start with `accessLoaded`
 * true outside an organisation.
 */
const page = { path: '/a.html', publishedUrl: 'https://pages/a', accessMode: 'public' }
const shared = JSON.stringify(page)

const open = async () => {
  const { createPublishController } = await import('./controller')
  return createPublishController(page)
}

test('a page that could not be taken down never reads as taken down', async () => {
  const publication = await open()
  trial.answer(({ method }, response) =>
    method === 'DELETE'
      ? response.writeHead(500).end('{"detail":"The disk is full"}')
      : response.end(shared),
  )
  expect(await publication.unpublish()).toBe(false)
  expect(publication.state.get()).toMatchObject({ publishedUrl: page.publishedUrl, phase: 'idle' })
  expect(publication.state.get().error).toContain('The disk is full')

  // Here the request itself succeeds, so the attempt counts as done and the state's address is
  // emptied. The answer is still false because the notice about the live link is not empty.
  const liveLink = 'https://pages/old'
  trial.answer((_, response) => response.end(JSON.stringify({ takenDown: false, liveLink })))
  expect(await publication.unpublish()).toBe(false)
  expect(publication.state.get().notice).toContain(liveLink)
})

test('an answer from before a change does not undo what the person sees', async () => {
  const publication = await open()
  const late: Answering[] = []
  trial.answer(({ method, path }, response) => {
    if (method === 'DELETE') response.end('{"takenDown":true}')
    else if (path.includes('/artifacts/status')) late.push(response)
    else response.end('{}')
  })
  const refreshed = publication.refresh()
  // The status question must have reached the server before the page is taken down, or it would
  // not be older than the change.
  await vi.waitFor(() => expect(late).toHaveLength(1))
  expect(await publication.unpublish()).toBe(true)
  // The held answer still names the address. `unpublish` has begun a newer question meanwhile, so
  // `refresh` returns before it sets anything.
  late[0]?.end(shared)
  await refreshed
  expect(publication.state.get().publishedUrl).toBe('')
})

test('what the lists say is shared counts as shared while nobody confirms it', async () => {
  const { createPublishController } = await import('./controller')
  const { changeArtifacts } = await import('../data/artifacts')
  changeArtifacts(() => [page])
  trial.answerJson({}, 503)
  // Created from the path alone, it starts without an address. `begin` takes that from the list,
  // and the 503 then leaves the access unconfirmed.
  const publication = createPublishController({ path: page.path })
  const end = publication.begin()
  await vi.waitFor(() => expect(publication.state.get().accessLoadFailed).toBe(true))
  expect(publication.state.get()).toMatchObject({
    publishedUrl: page.publishedUrl,
    accessLoaded: false,
  })
  end()
})

test('what was just shared is among the versions at once', async () => {
  const publication = await open()
  const versions = [{ md5: 'new', isCurrent: true }, { md5: 'old' }]
  // The update gets `{}`, which has no `url`, so the address in the state is kept. `loadVersions`
  // needs it: without an address it sets an empty list and asks nothing.
  trial.answer(({ path }, response) =>
    response.end(path.includes('/versions') ? JSON.stringify({ versions }) : '{}'),
  )
  expect(await publication.update()).toBe(true)
  // The versions are loaded without being awaited by `update`, hence the wait.
  await vi.waitFor(() => expect(publication.state.get().versions).toHaveLength(2))
})

test('an update approves no connection that the person was not shown', async () => {
  const publication = await open()
  const pending = [{ engine: 'postgres', name: 'Sales' }]
  const refusal = { code: 'datasource_approval_required', pending }
  // A refused update is followed by a refresh, which overwrites `pendingDatasources`. The other
  // answers therefore carry the same list as the refusal.
  trial.answer(({ method }, response) =>
    method === 'POST'
      ? response.writeHead(409).end(JSON.stringify({ detail: refusal }))
      : response.end(JSON.stringify({ ...page, pending })),
  )
  const outcomes = [await publication.update(), await publication.update()]
  expect(outcomes).toEqual([false, false])
  const sent = trial.asked.filter(({ method }) => method === 'POST')
  // The second body equals the first: having the pending connections in the state does not add an
  // approval to the next request.
  expect(sent.map(({ body }) => body)).toEqual(['{"path":"/a.html"}', '{"path":"/a.html"}'])
  expect(publication.state.get().pendingDatasources).toMatchObject(pending)
})

test('what was not shared yet stays so when only those change who can open the page', async () => {
  const { createPublishController } = await import('./controller')
  const changed = { ...page, modified: true }
  trial.answer(({ path }, response) =>
    response.end(JSON.stringify(path.includes('/status') ? changed : { url: page.publishedUrl })),
  )
  const publication = createPublishController(changed)
  expect(await publication.publish({ mode: 'password', password: 'rye' })).toBe(true)
  // The answer holds just a `url`, so the mode comes from what was asked for. This is checked
  // before the refresh that `publish` starts can bring back the status, which still says public.
  expect(publication.state.get()).toMatchObject({ accessMode: 'password', modified: true })
})

test('who was taken out on another screen stays out, and nobody is let in where that can’t be known', async () => {
  const { createPublishController } = await import('./controller')
  const { accessFormFromArtifact, buildAccessPayload, onNewestAccess } =
    await import('../../lib/sharing/access-form')
  const forMira = { ...page, accessMode: 'restricted', accessEmails: ['aino@x.org', 'mira@x.org'] }
  const publication = createPublishController(forMira)
  const from = accessFormFromArtifact(publication.state.get())
  // Three forms meet here: opened with aino and mira, typed with bob added, and later the server's
  // with mira alone. Aino's absence has to survive although the typed text still has her.
  const typed = { ...from, emailsText: `${from.emailsText}, bob@x.org` }
  const save = () =>
    publication.publish((now) =>
      buildAccessPayload(onNewestAccess([from, accessFormFromArtifact(now), typed])),
    )
  trial.answerJson({}, 503)
  expect(await save()).toBe(false)
  // A function as access needs the newest state of a shared page. That reading fails, so the
  // attempt ends before anything is posted.
  expect(trial.asked.map(({ method }) => method)).not.toContain('POST')

  const elsewhere = { ...forMira, accessEmails: ['mira@x.org'] }
  trial.answer(({ path }, response) =>
    response.end(JSON.stringify(path.includes('/status') ? elsewhere : { url: page.publishedUrl })),
  )
  expect(await save()).toBe(true)
  const sent = trial.asked.find(({ method }) => method === 'POST')?.body ?? ''
  expect(sent).toContain('bob@x.org')
  expect(sent).not.toContain('aino@x.org')
})

test('an organisation’s page that was taken down elsewhere has no address any more', async () => {
  const { createPublishController } = await import('./controller')
  const { changeArtifacts } = await import('../data/artifacts')
  const { setOrgMode } = await import('../../lib/feature-flags')
  trial.answerJson({}, 503)
  const shown = { ...page, id: 'a'.repeat(32), projectId: 'bread' }
  // The controller reads the mode once, when it is created, so this has to come before.
  setOrgMode(true)
  changeArtifacts(() => [shown])
  const publication = createPublishController(shown)
  const end = publication.begin()
  // An empty address in the lists is taken over at once within an organisation. For a person's own
  // page it would merely cause another question to the server.
  changeArtifacts(() => [{ ...shown, publishedUrl: '' }])
  expect(publication.state.get().publishedUrl).toBe('')
  end()
  setOrgMode(false)
})
