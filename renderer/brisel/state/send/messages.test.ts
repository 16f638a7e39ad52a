import { expect, test, vi } from 'vitest'
import { resolveArtifactTask, sameArtifactProject } from './artifact-origin'
import { keepCopies } from '../../../lib/drafts/file-copies'
import { splitAttachmentsForSend, withContext } from './attachments'
import { routeAskUserAnswer } from '../settle/questions'
import { titleFor } from './start-task'
import type { AskUserStep, TaskRecord } from '../../lib/turn/types'

/**
 * The pendingFile is what makes this attachment depend on a project and a known task; attachments
 * without one pass below with neither.
 */
const file = { id: 'f', source: 'file', pendingFile: new File(['x'], 'x.txt') }

// Sixty is the longest title kept whole. With 61 letters, 57 stay and the ellipsis follows. Each
// emoji takes two UTF-16 units, so the last title has 56 + 6 = 62; a cut after 57 would split the
// first emoji, and its half is dropped, which leaves 56 letters.
test('a title keeps sixty characters', () => {
  expect(titleFor('a'.repeat(60))).toBe('a'.repeat(60))
  expect(titleFor('a'.repeat(61))).toBe(`${'a'.repeat(57)}…`)
  expect(titleFor(`${'a'.repeat(56)}${'😀'.repeat(3)}`)).toBe(`${'a'.repeat(56)}…`)
})

test('files need a task that the server knows', async () => {
  const refusal = (project: string | null, id: string | null) =>
    expect(splitAttachmentsForSend(project, id, [file])).rejects
  await refusal('general', 'tmp-1').toThrow('Wait until this conversation has started')
  await refusal(null, 'abc').toThrow('Pick a project')
  const drive = { id: 'd', source: 'gdrive', name: 'Plan' }
  const ready = { id: 'r', source: 'file' }
  // Neither attachment has bytes to upload, so a null project and a temporary id are no obstacle.
  // The uploaded file comes first in merged although it was given second, and the Drive file
  // appears in the context instead of among the ids.
  expect(await splitAttachmentsForSend(null, 'tmp-1', [drive, ready])).toEqual({
    merged: [ready, drive],
    attachmentIds: ['r'],
    context: expect.stringContaining('- Plan (Drive file id: d)'),
  })
})

test('a file that was saved again after it was attached is named, and sends nothing', async () => {
  const pendingFile = new File(['x'], 'x.txt')
  const unreadable = Object.assign(new Blob(), {
    arrayBuffer: () => Promise.reject(new DOMException('', 'NotReadableError')),
  })
  // A property on the instance hides the slice of Blob's prototype. The file keeps its name, which
  // the error has to mention, while reading a slice of it fails.
  pendingFile.slice = () => unreadable
  await expect(
    splitAttachmentsForSend('general', 'abc', [{ ...file, pendingFile }]),
  ).rejects.toThrow('x.txt was changed or moved')
})

test('a file that was deleted after it was attached goes out as it was', async () => {
  const pendingFile = new File(['from a letter'], 'x.txt')
  // The copy has to be asked for before slice is replaced, while the file can still be read.
  // Afterwards a slice fails with NotFoundError, and the copy is what the upload can fall back on.
  keepCopies([pendingFile])
  const gone = () => Promise.reject(new DOMException('', 'NotFoundError'))
  pendingFile.slice = () => Object.assign(new Blob(), { arrayBuffer: gone })
  const sent = vi.fn<typeof fetch>(() => Promise.resolve(Response.json([{ id: 'stored' }])))
  vi.stubGlobal('fetch', sent)
  await splitAttachmentsForSend('general', 'abc', [{ ...file, pendingFile }])
  const form = sent.mock.calls[0]?.[1]?.body
  const went = form instanceof FormData ? form.get('files') : null
  // If no file was sent, the left side is false and the comparison fails plainly, instead of
  // throwing on a missing name.
  expect(went instanceof File && [went.name, await went.text()]).toEqual(['x.txt', 'from a letter'])
})

test('the agent alone is told how to read picked files', async () => {
  const drive = { id: 'd', source: 'gdrive', name: 'Plan' }
  const { context } = await splitAttachmentsForSend(null, null, [drive])
  expect(context.split('\n')).toEqual([
    expect.stringMatching(/^\[Google Drive files .* do not echo back\]$/),
    expect.stringContaining('files.get(fileId=...)'),
    '- Plan (Drive file id: d)',
  ])
  // The empty middle part adds no blank lines of its own: one empty line separates the text from
  // the context.
  expect(withContext('Sum it up', '', context)).toBe(`Sum it up\n\n${context}`)
})

// Each row pairs the server's reply to the submitted answer with the route that follows. No status
// means that the answer was taken. A question that is gone or already answered lets the text go
// out as a message and is named in closedQuestion, so that the caller can stop offering texts to
// it. The other two become an error in the caller.
test.for([
  [{ status: undefined }, { action: 'consumed' }],
  [{ status: 'not_found' }, { action: 'send', closedQuestion: 'q' }],
  [{ status: 'already_answered' }, { action: 'send', closedQuestion: 'q' }],
  [{ status: 'rejected' }, { action: 'refused' }],
  [{ status: 'error' }, { action: 'refused' }],
] as const)('a text that was offered as an answer: %o', async ([answer, route]) => {
  const data = { question_id: 'q', options: [], allow_custom: true, answer: null }
  const steps = [{ badge: 'AskUser', data } as unknown as AskUserStep]
  expect(await routeAskUserAnswer(steps, 'c', 'Yes', async () => answer)).toMatchObject(route)
})

test('a question that takes its options alone takes no text', async () => {
  const data = { question_id: 'q', options: [], allow_custom: false, answer: null }
  const submit = vi.fn()
  const steps = [{ badge: 'AskUser', data } as unknown as AskUserStep]
  expect(await routeAskUserAnswer(steps, 'c', 'Yes', submit)).toMatchObject({ action: 'refused' })
  expect(submit).not.toHaveBeenCalled()
})

// Ids decide when both sides have one, so the equal names in the first row don't help. Otherwise
// names are compared, and where the two sides share no field, as in the last row, nothing speaks
// against a match.
test.for([
  [{ projectId: 'a', projectName: 'x' }, { projectId: 'b', projectName: 'x' }, false],
  [{ projectId: 'a', projectName: 'x' }, { projectName: 'x' }, true],
  [{ projectId: 'a', projectName: 'x' }, { projectName: 'y' }, false],
  [{ projectId: 'a' }, { projectName: 'y' }, true],
] as const)('%o and %o: the same project?', ([artifact, task, expected]) => {
  expect(sameArtifactProject(artifact, task)).toBe(expected)
})

// The listed task has the right id but lies in project b, not a, and that settles it without a
// request. An artifact that names no origin asks nothing either. Only the empty list leads to the
// single fetch.
test('a listed task decides alone where an artifact comes from', async () => {
  const fetchTask = vi.fn(async () => ({ status: 'not_found' }) as const)
  const artifact = { originConversationId: 'c', projectId: 'a' }
  const task: TaskRecord = { id: 'c', title: '', messages: [], projectId: 'b' }
  const none = { id: '', task: null }
  expect(await resolveArtifactTask(artifact, [task], fetchTask)).toEqual(none)
  expect(await resolveArtifactTask({}, [task], fetchTask)).toEqual(none)
  expect(fetchTask).not.toHaveBeenCalled()
  expect(await resolveArtifactTask(artifact, [], fetchTask)).toEqual(none)
  expect(fetchTask).toHaveBeenCalledOnce()
})
