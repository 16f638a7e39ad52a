/*
 * Checks that deleting a task removes it from the list and drops its draft, even when a list
 * requested before the deletion arrives after it.
 */
import { expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { readSession, type CodingSession } from '../../api/coding/records/session'
import { readTaskDraft, writeDraftReferences, writeDraftText } from '../composer/task-draft'
import { codeTasks, loadCodeTasks } from '../data/task-list'
import { codeTaskOperations } from './task-operations'

const [till, shop] = [readSession({ id: 'till' }), readSession({ id: 'shop' })]

test('a deleted task stays away, with what was written to it', async () => {
  let answerLate: (tasks: readonly CodingSession[]) => void = () => undefined
  vi.spyOn(codingApi, 'deleteSession').mockResolvedValue(undefined)
  // The first request hangs until answerLate is called; later ones answer at once without the
  // deleted task.
  vi.spyOn(codingApi, 'sessions')
    .mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)))
    .mockResolvedValue([shop])
  codeTasks.set([till, shop])
  writeDraftText('till', 'Take cards')
  writeDraftReferences('till', () => [{ name: 'card.ts', path: '/card.ts', kind: 'mention' }])
  // Not awaited, so that this request is still under way during the deletion.
  const look = loadCodeTasks()
  await codeTaskOperations.onDelete('till')
  // The outdated answer still contains till, and must not bring it back.
  answerLate([till, shop])
  await look
  expect(codeTasks.get().map(({ id }) => id)).toEqual(['shop'])
  expect(readTaskDraft('till')).toEqual({ text: '', references: [] })
})
