import { expect, test, vi } from 'vitest'
import { getComposerDraft, setComposerDraft } from '../../../lib/drafts/composer-drafts'
import { askedDraftKey, changeDraftKey } from '../artifacts/forget-artifact'
import { keepDraft, readKeptDraft } from '../artifacts/kept-draft'
import { deleteWithPage } from './artifacts'

vi.mock('../../api/artifacts', async (load) => ({
  ...(await load<object>()),
  deleteArtifact: async () => {},
  fetchArtifactsStrict: async () => [],
}))

test('what was begun in a deleted artifact does not stand in the next one of its name', async () => {
  const id = '6f0f9a3e000040008000000000000001'
  const menu = { id, path: '/bakery/artifacts/menu/index.html' }
  setComposerDraft(changeDraftKey(menu), 'Add the rye bread')
  setComposerDraft(askedDraftKey(menu), 'Larger prices')
  keepDraft(id, { content: '<h1>Menu</h1>', revisionId: '1' })
  await deleteWithPage(menu)
  expect([changeDraftKey(menu), askedDraftKey(menu)].map(getComposerDraft)).toEqual(['', ''])
  expect(readKeptDraft(id)).toBeNull()
})
