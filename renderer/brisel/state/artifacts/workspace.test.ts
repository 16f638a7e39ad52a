/*
 * Drives a workspace through loading, typing, saving, merging, restoring and closing against a
 * small fake server that holds its versions in an array. Each save or restore appends an entry,
 * and tests push to the same array to play somebody else who writes. Expectations read the
 * workspace's state, the array, or both. Before each test the kept drafts and the array start
 * afresh, while workspaces opened within one test share both.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { tryApi } from '../../api/testing'
import type { Workspace } from './workspace'

const artifact = { id: 'a'.repeat(32), projectId: 'p', path: '/p/index.html' }
const trial = tryApi()

/** A server with one file, whose versions are numbered by their place. */
let versions: string[] = []
let open: (onChanged?: () => void) => Promise<Workspace>

const revision = (at: number) => ({ id: `r${at}`, number: at, summary: '', path: 'index.html' })
/**
 * The list runs newest first, since catchUp takes the first entry for the newest version.
 */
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
    // A change must name the newest version: with two entries only r2 passes. The currentRevision
    // in the 409 is what turns the workspace's status to conflict.
    if (method !== 'GET' && sent.expectedRevisionId !== `r${versions.length}`) {
      return end(409, { detail: { currentRevision: revision(versions.length) } })
    }
    // A restore adds a copy at the end and leaves history alone.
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
  // The unsaved text is saved first as r3, then r1 comes back as r4. With the first save that
  // makes three calls of onChanged.
  expect(await restore('r1')).toBe(true)
  expect(versions).toEqual(['one', 'two', 'typed since', 'one'])
  expect(state.get()).toMatchObject({ draft: 'one', comparison: null })
  expect(changes).toBe(3)
})

const PAGE = '<h1>Bread</h1>\n<p>Rye</p>\n<p>Wheat</p>'
/**
 * The two edits touch different lines, so a merge can hold both.
 */
const [THEIRS, MINE] = [PAGE.replace('Rye', 'Rye, sour'), PAGE.replace('Bread', 'Our bread')]
const BOTH = THEIRS.replace('Bread', 'Our bread')

test('a save is refused until the newest version is there, and then holds what both wrote', async () => {
  versions = [PAGE]
  const { state, edit, save, load, discard } = await open()
  edit(MINE)
  versions.push(THEIRS)
  // The second try still expects r1, so repeating a save can't overwrite the other version.
  expect([await save(), await save()]).toEqual([null, null])
  expect(state.get()).toMatchObject({ status: 'conflict', draft: MINE })
  expect(versions).toHaveLength(2)
  // Loading merges from r1, the version that was typed into, and moves the base to r2, so the next
  // save passes.
  await load()
  expect(state.get()).toMatchObject({ status: 'ready', draft: BOTH })
  await save()
  expect(versions).toEqual([PAGE, THEIRS, BOTH])

  edit('mine again')
  versions.push('theirs again')
  await save()
  discard()
  // After a conflict, discard starts a load without waiting for it, so the draft is polled for.
  await expect.poll(() => state.get().draft).toBe('theirs again')
})

test('a version from the chat is taken over, unless somebody is writing', async () => {
  versions = [PAGE]
  const { state, edit, catchUp, load } = await open()
  versions.push(PAGE.replace('Wheat', 'Spelt'))
  await catchUp()
  expect(state.get()).toMatchObject({ draft: versions.at(-1), isBehind: false })
  versions = [PAGE]
  await load()
  edit(MINE)
  versions.push(THEIRS)
  await catchUp()
  expect(state.get()).toMatchObject({ draft: MINE, isBehind: true })
  const loaded = load()
  // Typed while the load is under way: the merge must start from this text, not from what stood
  // there when the load began.
  edit(`${MINE}!`)
  await loaded
  expect(state.get()).toMatchObject({ draft: `${BOTH}!`, isBehind: false, status: 'ready' })
})

test('what was typed is there again after the page went without asking', async () => {
  const first = await open()
  first.edit('unsaved')
  first.close()
  const second = await open()
  expect(second.state.get()).toMatchObject({ draft: 'unsaved', status: 'ready' })
  second.close()

  versions.push('one, theirs')
  // A fresh workspace has no source in memory, so it fetches r1 to merge: "one" became "unsaved"
  // here and "one, theirs" there.
  const third = await open()
  expect(third.state.get()).toMatchObject({ draft: 'unsaved, theirs', status: 'ready' })
  third.discard()
  third.close()
  expect((await open()).state.get()).toMatchObject({ draft: 'one, theirs', status: 'ready' })
})

test('an artifact without a workspace says so', async () => {
  trial.answerJson({ detail: 'none' }, 404)
  expect((await open()).state.get()).toMatchObject({ status: 'unsupported', source: null })
})
