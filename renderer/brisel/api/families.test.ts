// @vitest-environment node
// Forms with files are sent by the real thing here, which an imitated page does not have.
import { expect, test, vi } from 'vitest'
import type * as Api from './index'
import { tryApi } from './testing'

vi.stubGlobal('window', globalThis)
vi.stubGlobal('navigator', { language: 'de-DE' })
const trial = tryApi()

type Call = (api: typeof Api) => unknown

const UUID = '0F8FAD5B-D9CB-469F-A165-70867728950E'
const HEX = '0f8fad5bd9cb469fa16570867728950e'

test.each<[string, Call, unknown?]>([
  [
    'GET /projects/a%2Fb/files/docs/a%20%23b.md',
    (api) => api.readProjectFile('a/b', 'docs/a #b.md'),
  ],
  ['POST /projects/', (api) => api.createProject('New'), { name: 'New' }],
  [
    'GET /attachments/p/c?ids=a&ids=b',
    (api) => api.fetchAttachments('p', 'c', { ids: ['a', '', 'b'] }),
  ],
  ['DELETE /attachments/a', (api) => api.deleteAttachment('a', { projectName: 'p' })],
  [
    'POST /pins/t/visit?auto_pin=false&title=A%20%26%20B',
    (api) => api.recordTaskVisit({ id: 't', title: 'A & B' }, false),
  ],
  [
    'POST /conversations/t/move',
    (api) => api.moveTaskToProject('t', 'p'),
    { project: 'p', moveObjects: true },
  ],
  [
    'PUT /skills/my%20skill',
    (api) => api.saveSkill({ label: 'my skill' }, true),
    { label: 'my skill' },
  ],
  ['POST /skills', (api) => api.saveSkill({ label: 'new' }), { label: 'new' }],
  [
    'PUT /memory/',
    (api) => api.saveMemory({ scope: 'Deployment', category: 'a' }),
    { scope: 'managed', category: 'a', content: '' },
  ],
  [
    'DELETE /memory/',
    (api) => api.deleteMemory({ scope: 'Project', category: 'a', projectId: 'p' }),
    { scope: 'project', category: 'a', project_id: 'p' },
  ],
  [
    `DELETE /artifacts/${HEX}?project_id=p`,
    (api) => api.deleteArtifact({ id: UUID, projectId: 'p' }),
  ],
  [
    'DELETE /artifacts/?path=%2Ff',
    (api) => api.deleteArtifact({ id: UUID, folder: '/f', path: '/f/x' }),
  ],
  [
    'POST /publish',
    (api) => api.publishArtifact('/f', { emails: [] }),
    { path: '/f', access: { mode: 'public' } },
  ],
  [
    'PUT /publish/stats/tracking',
    (api) => api.setPublishTracking('/f', { tracking: false, require_email: true }),
    { path: '/f', enabled: false, require_email: true },
  ],
  [
    'POST /artifacts/live-app-share',
    (api) => api.shareLiveApp({ projectId: 'p', slug: 's', email: 'a@b', everyone: true }),
    { projectId: 'p', slug: 's', everyone: true },
  ],
  [
    'POST /browse/browsers',
    (api) => api.fetchTaskBrowsers(Array(150).fill('t')),
    { conversation_ids: Array(100).fill('t') },
  ],
  [
    'POST /browse/tabs/close',
    (api) => api.closeTaskTab('t', '1'),
    { conversation_id: 't', tab_id: '1', park: true },
  ],
  [
    'POST /voice/session',
    (api) => api.startVoiceSession('offer', null, 'call'),
    { sdp: 'offer', timezone: expect.any(String) },
  ],
  ['GET /channels/bindings', (api) => api.fetchChannelBindings()],
  ['GET /comparisons/', (api) => api.fetchComparisons()],
  [
    'POST /comparisons/',
    (api) => api.createComparison({ sides: [{ model: 'm', reasoningEffort: '' }] }),
    { title: '', sides: [{ model: 'm' }] },
  ],
  ['POST /schedules/s/run-now?trial=true', (api) => api.runScheduleNow('s', { trial: true })],
  ['POST /schedules/s/run-now', (api) => api.runScheduleNow('s')],
  [
    'GET /artifact-comments/artifact/a%2Fb/threads?status=open',
    (api) => api.listCommentThreads('artifact', 'a/b'),
  ],
  [
    'POST /artifact-comments/artifact/a/threads',
    (api) => api.createCommentThread('artifact', 'a', { text: 'x' }),
    { selector: null, text: 'x', revisionId: null, kind: 'review' },
  ],
  [
    'DELETE /connectors/connections/drive/My%20files/picked-files/f?project=a%26b',
    (api) => api.deletePickedFile('drive', 'My files', 'f', 'a&b'),
  ],
  [
    'POST /connectors/submissions/cancel?reason=left',
    (api) => api.cancelConnectorTest({ approvalId: 'a', confirmId: 'c', reason: 'left' }),
    { approval_id: 'a' },
  ],
  [
    'GET /connectors/sharepoint/connections/n/children?site=s&drive_id=d&item_id=root',
    (api) => api.listSharePointChildren('n', { site: 's', driveId: 'd' }),
  ],
])('%s', async (request, call, body) => {
  trial.answerJson({})
  await call(trial.api)
  const [asked] = trial.asked
  expect(`${asked?.method} ${asked?.path.replace('/api/v1', '')}`).toBe(request)
  if (body) expect(JSON.parse(asked?.body ?? '')).toEqual(body)
})

test('files go as a form, under their names', async () => {
  const file = new File(['hello'], 'ä b.txt')
  trial.answerJson([{ id: 1, name: 'ä b.txt', size: 'unknown' }, { name: 'no id' }])
  const place = { projectName: 'p', sessionId: 'c' }
  const [stored, ...others] = await trial.api.uploadAttachments([file], place)
  expect([stored?.id, stored?.size, others]).toEqual(['1', undefined, []])
  const { headers, body = '' } = trial.asked[0] ?? {}
  expect(headers?.['content-type']).toMatch(/^multipart\/form-data; boundary=/)
  expect(body).toMatch(/name="files"; filename="ä b.txt"[^]*hello/)

  trial.answerJson({}, 413)
  const refused = trial.api.uploadProjectFiles('p', [file])
  await expect(refused).rejects.toThrow('This upload is over the size limit.')
  trial.answer(() => undefined)
  const stuck = trial.api.uploadAttachments([file], { ...place, timeoutMs: 20 })
  await expect(stuck).rejects.toThrow('The file upload stopped responding.')
  expect(trial.api.uploadTimeoutMs(10 * 1024 * 1024)).toBe(60_000 + 81_920)
})

test.each<[number, string, Call, unknown]>([
  [404, 'a deleted task', (api) => api.deleteConversation('a'), { status: 'gone', id: 'a' }],
  [204, 'a deletion', (api) => api.deleteConversation('a'), { ok: true }],
  [
    404,
    'a deleted turn',
    (api) => api.deleteConversationTurn('a', 'm'),
    { status: 'gone', id: 'a', messageId: 'm' },
  ],
  [404, 'a deleted file', (api) => api.deleteProjectFile('p', 'x'), { status: 'gone', path: 'x' }],
  [
    204,
    'a deleted project',
    (api) => api.deleteProject({ id: 'p', name: 'P' }),
    { status: 'deleted', name: 'P', ok: true },
  ],
  [200, 'a deleted artifact', (api) => api.deleteArtifact('/f'), { status: 'deleted' }],
  [404, 'an unpublished artifact', (api) => api.unpublishArtifact('/f'), { status: 'gone' }],
  [404, 'an unknown check', (api) => api.submitArtifactCheck('a', {}), { status: 'not_found' }],
  [500, 'a failed check', (api) => api.submitArtifactCheck('a', {}), { status: 'error' }],
  [500, 'artifacts', (api) => api.fetchArtifacts(), []],
  [500, 'projects', (api) => api.fetchProjects(), []],
  [405, 'memory of an older server', (api) => api.fetchMemoryCapabilities(), { canReset: false }],
  [
    404,
    'sharing of an older server',
    (api) => api.fetchSkillSharingCapabilities(),
    {
      enabled: false,
      canShareSkillsOrg: false,
      canWriteSkillsOrg: false,
      canShareArtifactsOrg: false,
      permissionsKnown: true,
      teamsKnown: true,
    },
  ],
  [405, 'comparisons of an older server', (api) => api.fetchComparisons(), null],
  [404, 'notices of an older server', (api) => api.fetchNotices(), null],
  [500, 'runs', (api) => api.fetchScheduleRuns('s'), { schedule_id: 's', runs: [] }],
  [500, 'voice', (api) => api.fetchVoiceStatus(), { available: false, failed: true }],
  [
    404,
    'building connectors on an older server',
    (api) => api.fetchCanBuildCustomConnector(),
    true,
  ],
  [500, 'building connectors', (api) => api.fetchCanBuildCustomConnector(), false],
  [404, 'an unknown draft', (api) => api.fetchConnectorDraftSaved('c'), false],
  [500, 'a draft', (api) => api.fetchConnectorDraftSaved('c'), null],
  [404, 'previews that ended', (api) => api.revokeLiveAppPreviews(), undefined],
])('a %i for %s is an answer', async (status, _, call, answer) => {
  trial.answer((__, response) => response.writeHead(status).end())
  expect(await call(trial.api)).toEqual(answer)
})

test.each<[string, Call]>([
  ['Delete failed (500)', (api) => api.deleteProject({ id: 'p' })],
  [
    'API /schedules/s/runs?limit=100 returned 500',
    (api) => api.fetchScheduleRuns('s', { strict: true }),
  ],
  ['API /notices/?limit=50 returned 500', (api) => api.fetchNotices()],
  ['API /projects/ returned 500', (api) => api.deleteProject('Bakery')],
])('a refusal reads "%s"', async (message, call) => {
  trial.answerJson({}, 500)
  await expect(call(trial.api)).rejects.toThrow(message)
})

test.each<[string, Call]>([
  ['Project "x" not found', (api) => api.renameProject('x', 'y')],
  ['Open a saved task', (api) => api.uploadAttachments([], { projectName: 'p' })],
  ['Memory category is required.', (api) => api.saveMemory({})],
  ['project_id is required', (api) => api.deleteMemory({ scope: 'Project', category: 'a' })],
  ['Artifact has no path', (api) => api.fetchPublishStats('')],
  ['Custom connections is a cloud-only feature', (api) => api.listCustomConnections()],
  // An address would take these for the folder above, and reach more than was meant.
  ['Not found', (api) => api.writeProjectFile('p', '../../q', '')],
  ['Not found', (api) => api.deleteSkill('..')],
])('%s: nothing is changed', async (message, call) => {
  trial.answerJson([])
  await expect(Promise.resolve(call(trial.api))).rejects.toThrow(message)
  expect(trial.asked.filter(({ method }) => method !== 'GET')).toEqual([])
})

test('answers of another shape are failures or nothing, never broken records', async () => {
  const { api } = trial
  for (const answer of [
    null,
    'text',
    [null, 3, 'x', [], {}],
    { projects: 3, notices: {}, id: {} },
  ]) {
    trial.answerJson(answer)
    const lists = [api.fetchConnectors(), api.fetchSharedLiveApps(), api.fetchChannelBindings()]
    expect((await Promise.all(lists)).flat()).toEqual([])
    const records = [api.fetchSkills(), api.fetchNotices(), api.createConversation()]
    for (const outcome of await Promise.allSettled(records)) {
      if (outcome.status === 'rejected') expect(outcome.reason).toBeInstanceOf(api.ApiError)
    }
  }
  trial.answerJson([{ id: UUID, title: 3, ext: ['.md'], mtime: '1' }])
  expect(await api.fetchArtifactsStrict()).toEqual([{ id: UUID, title: '3' }])
  trial.answerJson({ scope: 's', waiting: false, notice: { id: 'n', message: '' } })
  await expect(api.fetchLiveAppAvailability()).rejects.toThrow(
    'Invalid live-app availability notice',
  )
})

test('memory comes in sections, asked for once at a time', async () => {
  trial.answer(({ path }, response) => {
    const memory = [
      { scope: 'project', project_id: 'p1', category: 'b', content: 'x'.repeat(300) },
      { scope: 'Project', projectId: 'p1', category: 'a' },
      { scope: 'managed', category: 'rules', content: 'Be kind' },
      { category: 'me', content: 'Likes tea' },
    ]
    const projects = [{ id: 'p1', name: 'Bakery', path: '/bakery' }]
    response.end(JSON.stringify(path.includes('/memory/') ? memory : { projects }))
  })
  const ask = () => trial.api.fetchMemory('Bakery')
  const [{ sections }] = await Promise.all([ask(), ask()])
  expect(trial.asked.filter(({ path }) => path === '/api/v1/memory/?project_id=p1')).toHaveLength(1)
  expect(
    sections.map(({ scope, projectName, files }) => [scope, projectName, files.length]),
  ).toEqual([
    ['Global', null, 1],
    ['Deployment', null, 1],
    ['Project', 'Bakery', 2],
  ])
  const { countUserMemoryFiles, findMemoryFile } = await import('../lib/memory-files')
  expect(countUserMemoryFiles({ sections })).toBe(2)
  expect(findMemoryFile(sections, 'Project:p1:b')?.preview).toHaveLength(200)
})

test('a page of the agent’s is opened at its address, and never from the disk', async () => {
  const opened: string[] = []
  const openPath = async (path: string) => ({ ok: opened.push(path) > 0 })
  const openExternal = async (address: string) => void opened.push(address)
  Object.assign(window.vekkotron ?? {}, { openPath, openExternal })
  const address = 'http://127.0.0.1:4000/a/page.html'
  trial.answer(({ body }, response) =>
    response.end(JSON.stringify({ address: body.includes('/page.html') ? address : null })),
  )
  const files = ['/page.html', '/own.html', '/letter.docx']
  for (const path of files) await trial.api.openLocalFile(path)
  expect(opened.splice(0)).toEqual([address, '/own.html', '/letter.docx'])
  trial.answerJson({ detail: 'The disk is full' }, 507)
  expect(await trial.api.openLocalFile('/page.html')).toMatchObject({ ok: false })
  expect(opened).toEqual([])
})
