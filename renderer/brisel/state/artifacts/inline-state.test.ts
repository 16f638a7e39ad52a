import { beforeEach, expect, test, vi } from 'vitest'
import type { JsonRecord } from '../../../../shared/json'
import { SAVE_NOW_EVENT } from '../../../../shared/web-page/page-storage'
import { pause } from '../../../lib/pause'
import { tryApi } from '../../api/testing'
import type * as Cache from './inline-cache'
import type * as Inline from './inline-state'

const trial = tryApi()
let keep: typeof Inline.keepInlineState
let cache: typeof Cache
let files: Record<string, string>
let failures: number
let artifact: { readonly id: string; readonly projectId: string; readonly path: string }
let count = 0

/** A page in a frame, as far as its messages go. */
function openPage() {
  let hear: (message: JsonRecord) => void = () => {}
  const got: JsonRecord[] = []
  const page = {
    post: (message: JsonRecord) => void got.push(message),
    listen(listener: typeof hear) {
      hear = listener
      return () => {
        hear = () => {}
      }
    },
  }
  const say = (message: JsonRecord) => hear(message)
  return { page, say, got, states: () => got.filter(({ type }) => type === 'state') }
}

beforeEach(async () => {
  files = {}
  failures = 0
  count += 1
  artifact = { id: String(count).padStart(32, '0'), projectId: 'p', path: '/p/a.html' }
  trial.answer(({ method, path, body }, response) => {
    failures -= 1
    if (failures >= 0) return response.writeHead(503).end('{}')
    const change = method === 'PUT' ? JSON.parse(body) : null
    const name = change?.path ?? new URL(path, 'http://a').searchParams.get('path')
    if (change) files[name] = change.content
    const content = files[name]
    if (content === undefined) return response.writeHead(404).end('{}')
    return response.end(JSON.stringify({ path: name, content, revision: { id: 'r' } }))
  })
  ;({ keepInlineState: keep } = await import('./inline-state'))
  cache = await import('./inline-cache')
})

test('what a person does in a page is saved, shown in its other frames and there again', async () => {
  const [chat, viewer] = [openPage(), openPage()]
  const ends = [keep(artifact, chat.page), keep(artifact, viewer.page)]
  chat.say({ type: 'state', state: { flour: 500 } })
  expect(viewer.states()).toEqual([{ type: 'state', state: { flour: 500 } }])
  expect(chat.states()).toEqual([])
  // Closed before the pause after the last change is over.
  for (const end of ends) end()
  await expect.poll(() => files['state.json']).toBe('{"flour":500}')

  const later = openPage()
  const end = keep(artifact, later.page)
  later.say({ type: 'document-start' })
  later.say({ type: 'state', state: { flour: 100 }, handed: false })
  expect(later.states()).toEqual([{ type: 'state', state: { flour: 500 } }])
  expect(cache.readInlineArtifactState(artifact)).toEqual({ flour: 500 })
  end()
})

test('the server’s copy counts where this page has none', async () => {
  files['state.json'] = '{"flour":7}'
  files['snapshot.json'] = '{"text":"Seven"}'
  const { page, say, got } = openPage()
  const end = keep(artifact, page)
  say({ type: 'document-start' })
  await expect.poll(() => got).toHaveLength(2)
  const kept = [
    { type: 'state', state: { flour: 7 } },
    { type: 'snapshot', snapshot: { text: 'Seven' } },
  ]
  expect(got).toEqual(kept)
  // The way back repeats clicks, which may have changed both.
  say({ type: 'view-restored', status: 'ok' })
  expect(got).toEqual([...kept, ...kept])
  end()
})

test('what a page begins with gives way to what was kept, and all counts where nothing was', async () => {
  files['state.json'] = '{"count":41}'
  const old = openPage()
  const endOld = keep(artifact, old.page)
  old.say({ type: 'document-start' })
  old.say({ type: 'state', state: { count: 0 }, handed: false })
  await expect.poll(old.states).toEqual([{ type: 'state', state: { count: 41 } }])
  endOld()
  expect(cache.readInlineArtifactState(artifact)).toEqual({ count: 41 })

  const fresh = { ...artifact, id: artifact.id.replace('0', 'f') }
  delete files['state.json']
  const { page, say } = openPage()
  const end = keep(fresh, page)
  say({ type: 'document-start' })
  say({ type: 'state', state: { count: 0 }, handed: false })
  await expect.poll(() => cache.readInlineArtifactState(fresh)).toEqual({ count: 0 })
  for (const count of [1, 2, 3]) say({ type: 'state', state: { count }, handed: false })
  end()
  await expect.poll(() => files['state.json']).toBe('{"count":3}')
})

test('nothing is saved before it is known what was kept', async () => {
  const kept = { 'state.json': '{"count":41}', 'snapshot.json': '{"text":"41"}' }
  files = { ...kept }
  failures = 2
  const { page, say, got } = openPage()
  const end = keep(artifact, page)
  say({ type: 'document-start' })
  say({ type: 'state', state: { count: 0 }, handed: false })
  say({ type: 'snapshot', snapshot: { text: '0' } })
  await expect
    .poll(() => got, { timeout: 8000 })
    .toEqual([
      { type: 'state', state: { count: 41 } },
      { type: 'snapshot', snapshot: { text: '41' } },
    ])
  end()
  expect(files).toEqual(kept)
})

test('what the server could not take is saved once it can, and never over what is newer', async () => {
  const [chat, viewer] = [openPage(), openPage()]
  const [endChat, endViewer] = [keep(artifact, chat.page), keep(artifact, viewer.page)]
  failures = 1
  chat.say({ type: 'state', state: { flour: 500 } })
  await expect.poll(() => files['state.json'], { timeout: 8000 }).toBe('{"flour":500}')

  failures = 1
  chat.say({ type: 'state', state: { flour: 600 } })
  await expect.poll(() => failures, { timeout: 8000 }).toBe(0)
  viewer.say({ type: 'state', state: { flour: 700 } })
  await expect.poll(() => files['state.json'], { timeout: 8000 }).toBe('{"flour":700}')
  endChat()
  endViewer()
  await pause(500)
  expect(files['state.json']).toBe('{"flour":700}')
})

test('what a person did last is saved before the app ends', async () => {
  const { page, say } = openPage()
  const end = keep(artifact, page)
  say({ type: 'state', state: { flour: 500 } })
  say({ type: 'snapshot', snapshot: { text: '500' } })
  const waits: Promise<unknown>[] = []
  dispatchEvent(new CustomEvent(SAVE_NOW_EVENT, { detail: waits }))
  await Promise.all(waits)
  expect(files).toEqual({ 'state.json': '{"flour":500}', 'snapshot.json': '{"text":"500"}' })
  end()
})

test('a submission counts once, and nothing too large is kept', () => {
  const onSubmit = vi.fn()
  const { page, say } = openPage()
  const end = keep(artifact, page, onSubmit)
  const submission = { type: 'submit', state: { size: 'L' }, message: 'x'.repeat(3000) }
  say(submission)
  say(submission)
  expect(onSubmit.mock.calls).toEqual([[{ state: { size: 'L' }, message: 'x'.repeat(2000) }]])
  expect(cache.setInlineArtifactState(artifact, 'x'.repeat(40_000))).toBe(false)
  expect(cache.setInlineArtifactState(artifact, { size: 'S' })).toBe(true)
  end()
  expect(cache.setInlineArtifactState(artifact, { size: 'M' })).toBe(false)
})
