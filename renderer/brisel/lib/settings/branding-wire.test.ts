/*
 * Checks which parts of an edited look are sent, and what a draft comes to once it is saved.
 */
import { expect, test } from 'vitest'
import { DEFAULT_APPEARANCE, type OrgAppearance } from '../../../lib/look/org-branding'
import { asSaved, brandingPatch, withInferredSkin } from './branding-wire'

type Changes = Partial<OrgAppearance>

// The last column is the whole patch. Both looks are trimmed before they are compared, so ' Moin '
// over a saved 'Moin' sends nothing, and a text of blanks is sent as null. Choosing 'custom'
// without an accent sends the standard accent along.
test.each<[string, Changes, Changes, object]>([
  ['nothing', { greeting: 'Moin' }, { greeting: ' Moin ' }, {}],
  ['a text', {}, { greeting: ' Moin ' }, { greeting: 'Moin' }],
  ['a text that goes', { greeting: 'Moin' }, { greeting: ' ' }, { greeting: null }],
  ['a colour of a style that is not chosen', {}, { skin: null, accent: '#ff0000' }, {}],
  ['a style', {}, { skin: 'custom' }, { skin: 'custom', accent: '#a78bfa' }],
  [
    'the title of a mode that is not chosen',
    { sidebarTitleMode: 'custom', sidebarTitle: 'Rye' },
    { sidebarTitleMode: 'none' },
    { sidebar_title_mode: 'none', sidebar_title: null },
  ],
])('%s', (_name, saved, edits, patch) => {
  const before = { ...DEFAULT_APPEARANCE, ...saved }
  expect(brandingPatch({ ...before, ...edits }, before)).toEqual(patch)
})

test('what was designed before styles had names is a style of its own', () => {
  // A radius of 0 counts as designed, because only null means that nothing was chosen.
  const designed = { ...DEFAULT_APPEARANCE, radius: 0 }
  expect(withInferredSkin(designed).skin).toBe('custom')
  expect(withInferredSkin({ ...designed, skin: '8bit' }).skin).toBe('8bit')
  expect(withInferredSkin(DEFAULT_APPEARANCE).skin).toBeNull()
})

test('members get no colours of a style that was tried and left', () => {
  const tried = { ...DEFAULT_APPEARANCE, backgroundLight: '#ffffff', accent: '#ff0000' }
  // The skin is still null, so both colours become null on the way and the defaults come back.
  expect(asSaved(tried)).toEqual(DEFAULT_APPEARANCE)
})
