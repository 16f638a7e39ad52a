import { beforeEach, expect, test } from 'vitest'
import '../../../lib/i18n/english'
import { tryApi } from '../../api/testing'
import { shownDialogs } from '../dialogs'

const artifact = { id: 'a'.repeat(32), projectId: 'p', path: '/p/index.html' }
const trial = tryApi()

/** The agent made the second version for a comment. Others may have followed. */
let versions: string[] = []
let status = 'ready'
let resolved = 0

beforeEach(() => {
  sessionStorage.clear()
  versions = ['one', 'two']
  status = 'ready'
  resolved = 0
  const revision = (at: number) => ({ id: `r${at}`, number: at, content: versions[at - 1] })
  trial.answer(({ path, body }, response) => {
    const end = (code: number, answer: object) =>
      response.writeHead(code).end(JSON.stringify(answer))
    const head = revision(versions.length)
    const repair = {
      id: 'repair',
      status,
      commentThreadId: 'thread',
      superseded: versions.length > 2,
    }
    if (path.endsWith('/status')) {
      resolved += 1
      return end(200, {})
    }
    if (path.endsWith('/decision')) {
      const sent = JSON.parse(body)
      if (status !== 'ready') return end(409, { detail: { reason: 'closed' } })
      if ((sent.expectedHeadRevisionId ?? 'r2') !== head.id) return end(409, { detail: {} })
      if (sent.status === 'rejected') versions.push('one')
      status = sent.status
      return end(200, { ...repair, status })
    }
    if (path.endsWith('/cancel')) {
      if (!repair.superseded) versions.push('one')
      status = 'discarded'
      return end(200, { ...repair, status })
    }
    if (path.endsWith('/repair')) {
      return end(200, { repair, compare: { before: revision(1), after: revision(2) } })
    }
    if (path.includes('/revisions')) return end(200, { revisions: [head] })
    return end(200, { path: 'index.html', content: head.content, revision: head, repair })
  })
})

async function open() {
  const { createWorkspace } = await import('./workspace')
  const { createSuggestions } = await import('./suggestions')
  const workspace = createWorkspace(artifact, () => {})
  const suggestions = createSuggestions(artifact, workspace, () => {})
  const close = suggestions.begin()
  await workspace.load()
  return { workspace, suggestions, close }
}

test('a change for a comment shows itself once, and settles its comment when it stays', async () => {
  const first = await open()
  await expect.poll(() => first.workspace.state.get().comparison).toMatchObject({ kind: 'agent' })
  first.close()
  const { workspace, suggestions } = await open()
  expect(workspace.state.get().comparison).toBeNull()
  await suggestions.view()
  expect(workspace.state.get().comparison).toMatchObject({ after: { content: 'two' } })
  await suggestions.accept()
  expect(workspace.state.get().comparison).toBeNull()
  expect(resolved).toBe(1)
})

test('a change that is gone by the time of the decision closes, and says so', async () => {
  const { workspace, suggestions } = await open()
  await expect.poll(() => suggestions.state.get().isBusy).toBe(false)
  expect(workspace.state.get().comparison).not.toBeNull()
  suggestions.state.set({ ...suggestions.state.get(), repair: null })
  await suggestions.accept()
  expect(workspace.state.get().comparison).toBeNull()
  expect(suggestions.state.get().error).toContain('no longer open')
})

test.each(['accept', 'reject'] as const)(
  'who wants to %s a change that was decided in another window is told so',
  async (decision) => {
    const { workspace, suggestions } = await open()
    await expect.poll(() => workspace.state.get().comparison).not.toBeNull()
    await expect.poll(() => suggestions.state.get().isBusy).toBe(false)
    status = 'accepted'
    await suggestions[decision]()
    expect(workspace.state.get().comparison).toBeNull()
    expect(suggestions.state.get().error).toContain('no longer open')
    expect(shownDialogs.get()).toEqual([])
    expect(resolved).toBe(0)
  },
)

test('taking it back asks first when newer versions would go with it', async () => {
  versions.push('three')
  const { suggestions } = await open()
  const rejected = suggestions.reject()
  await expect.poll(() => shownDialogs.get().length).toBe(1)
  expect(versions).toHaveLength(3)
  const [dialog] = shownDialogs.get()
  if (dialog?.kind === 'question') await dialog.question.act?.()
  dialog?.close(true)
  await rejected
  expect(versions.at(-1)).toBe('one')
})

test('a change that is discarded is gone from the shown text, too', async () => {
  const { workspace, suggestions } = await open()
  await expect.poll(() => workspace.state.get().comparison).not.toBeNull()
  const discarded = suggestions.discard()
  await expect.poll(() => shownDialogs.get().length).toBe(1)
  const [dialog] = shownDialogs.get()
  if (dialog?.kind === 'question') await dialog.question.act?.()
  dialog?.close(true)
  await discarded
  expect(workspace.state.get()).toMatchObject({ comparison: null, draft: 'one' })
})
