import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { tryApi } from '../../api/testing'
import type { Workspace } from './workspace'

const artifact = { id: 'a'.repeat(32), projectId: 'p', path: '/p/index.html' }
const trial = tryApi()

/** A server with one file, whose versions are numbered by their place. */
let versions: string[] = []
let open: (onChanged?: () => void) => Promise<Workspace>

const revision = (at: number) => ({ id: `r${at}`, number: at, summary: '', path: 'index.html' })
const source = () => ({
  path: 'index.html',
  content: versions.at(-1),
  revision: revision(versions.length),
  revisions: versions.map((_, at) => revision(at + 1)).toReversed(),
})

beforeEach(async () => {
  localStorage.clear()
  versions = ['one']
  trial.answer(({ method, path, body }, response) => {
    const [, old] = /revisions\/r(\d+)/.exec(path) ?? []
    const sent = method === 'GET' ? {} : JSON.parse(body)
    const end = (status: number, answer: object) =>
      response.writeHead(status).end(JSON.stringify(answer))
    if (method === 'GET' && old) {
      return end(200, { ...revision(Number(old)), content: versions[Number(old) - 1] })
    }
    if (method !== 'GET' && sent.expectedRevisionId !== `r${versions.length}`) {
      return end(409, { detail: { currentRevision: revision(versions.length) } })
    }
    if (method !== 'GET') versions.push(old ? (versions[Number(old) - 1] ?? '') : sent.content)
    return end(200, source())
  })
  const { createWorkspace } = await import('./workspace')
  open = async (onChanged = () => {}) => {
    const workspace = createWorkspace(artifact, onChanged)
    // It keeps what was typed a little later, also where the next test looks.
    onTestFinished(workspace.close)
    await workspace.load()
    return workspace
  }
})

test('what is typed is saved, compared and taken back', async () => {
  let changes = 0
  const { state, edit, save, compareWith, restore } = await open(() => (changes += 1))
  edit('two')
  expect(await save()).toMatchObject({ id: 'r2' })
  expect(state.get()).toMatchObject({ status: 'saved', source: { content: 'two' } })
  await compareWith('r1')
  expect(state.get().comparison).toMatchObject({
    before: { content: 'one' },
    after: { content: 'two' },
  })
  edit('typed since')
  expect(await restore('r1')).toBe(true)
  expect(versions).toEqual(['one', 'two', 'typed since', 'one'])
  expect(state.get()).toMatchObject({ draft: 'one', comparison: null })
  expect(changes).toBe(3)
})

test('a change from elsewhere costs nobody their text', async () => {
  const { state, edit, save, discard } = await open()
  edit('mine')
  versions.push('theirs')
  expect(await save()).toBeNull()
  expect(state.get()).toMatchObject({ status: 'conflict', draft: 'mine' })
  await save()
  expect(versions).toEqual(['one', 'theirs', 'mine'])

  edit('mine again')
  versions.push('theirs again')
  await save()
  discard()
  await expect.poll(() => state.get().draft).toBe('theirs again')
})

test('a version from the chat is taken over, unless somebody is writing', async () => {
  const { state, edit, catchUp, load } = await open()
  versions.push('theirs')
  await catchUp()
  expect(state.get()).toMatchObject({ draft: 'theirs', isBehind: false })
  edit('mine')
  versions.push('theirs again')
  await catchUp()
  expect(state.get()).toMatchObject({ draft: 'mine', isBehind: true })
  await load()
  expect(state.get()).toMatchObject({ draft: 'mine', isBehind: false, status: 'conflict' })
})

test('what was typed is there again after the page went without asking', async () => {
  const first = await open()
  first.edit('unsaved')
  first.close()
  const second = await open()
  expect(second.state.get()).toMatchObject({ draft: 'unsaved', status: 'ready' })
  second.close()

  versions.push('theirs')
  const third = await open()
  expect(third.state.get()).toMatchObject({ draft: 'unsaved', status: 'conflict' })
  third.discard()
  third.close()
  expect((await open()).state.get()).toMatchObject({ draft: 'theirs', status: 'ready' })
})

test('an artifact without a workspace says so', async () => {
  trial.answerJson({ detail: 'none' }, 404)
  expect((await open()).state.get()).toMatchObject({ status: 'unsupported', source: null })
})
