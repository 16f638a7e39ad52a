/*
 * Checks that forgetting everything clears the draft in the store and also the copy kept by the
 * text drafts.
 */
import { expect, test, vi } from 'vitest'
import { keptTextDraft } from '../../../lib/drafts/text-drafts'
import { fetchMemory } from '../../api/memory'
import { groupMemoryFiles } from '../../lib/memory-files'
import { editMemory, forgetAll, loadMemories, memories, showMemory, writeMemory } from './memories'

// It answers yes without running the action it is given, so resetMemory is not called here.
vi.mock('../../state/dialogs', () => ({ confirm: async () => true }))
vi.mock('../../api/memory', async (load) => ({
  ...(await load<object>()),
  fetchMemory: vi.fn<typeof fetchMemory>(),
}))

test('who forgets everything keeps nothing of what they were writing', async () => {
  const known = groupMemoryFiles([{ scope: 'global', category: 'profile', content: 'Bakes' }], [])
  const file = known.sections[0]?.files[0]
  if (!file) throw new Error('There is no such memory')
  // The name must match what draftName builds, and the second argument is the text the draft began
  // with.
  const kept = () => keptTextDraft(`memory ${file.path}`, 'Bakes')
  vi.mocked(fetchMemory).mockResolvedValue(known)
  await loadMemories()
  await showMemory(file)
  editMemory(file)
  writeMemory('Bakes in secret')
  expect(kept()).toBe('Bakes in secret')
  await forgetAll()
  expect([memories.get().draft, kept()]).toEqual([null, null])
})
