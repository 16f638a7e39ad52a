/*
 * Tests the list logic and the sharing hints on plain records, without drawing anything. Most
 * cases build a list with listArtifacts and compare the ids that remain, in order, as one string.
 * The English texts are loaded because the hints and names are compared with English wording.
 */
import { sharedTranslator } from '../../../lib/i18n'
import { expect, test } from 'vitest'
import '../../../lib/i18n/english'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import {
  findArtifacts,
  listArtifacts,
  NO_FILTER,
  sortArtifacts,
  type ArtifactSort,
} from './artifact-list'
import { sharedWithText } from './members'
import { shareHint } from './share-hint'

/**
 * The records differ where the code branches. Clock is a widget despite capitals and spaces, so it
 * has to vanish from each result. Plan has no mtime and counts as time 0, and its reviewer role
 * without an owner id makes the owner "unknown".
 */
const made: readonly ArtifactRecord[] = [
  { id: '1', title: 'Report 10', path: '/a/b.md', ext: '.md', mtime: 3 },
  { id: '2', title: 'Report 2', path: '/a/a.md', ext: '.md', mtime: 1, publishedUrl: 'https://x' },
  { id: '3', title: 'report 2', path: '/a/c.pdf', ext: '.PDF', mtime: 2 },
  { id: '4', title: 'Clock', display: ' Widget ', mtime: 9 },
  { id: '5', title: 'Plan', kind: 'HTML-app', capabilities: { role: 'reviewer' } },
]
const listed = listArtifacts(made, false)
const idsOf = (some: typeof listed) => some.map(({ artifact }) => artifact.id).join(' ')

// For "published", 2 comes first as the only shared one, then 1, 3 and 5 by times 3, 2 and 0. For
// "type", 1 and 2 are both "md" and keep their input order between "html-app" and "pdf". For
// "title", "Report 2" has to precede "Report 10".
test.each<[ArtifactSort, string]>([
  ['published', '2 1 3 5'],
  ['recent', '1 3 2 5'],
  ['oldest', '5 2 3 1'],
  ['title', '5 3 2 1'],
  ['type', '5 1 2 3'],
])('sorted by %s: %s', (sort, ids) => {
  expect(idsOf(sortArtifacts(listed, sort))).toBe(ids)
})

test('the search and the filters narrow the list together', () => {
  // Neither the capitals nor the leading space of the query may matter.
  expect(idsOf(findArtifacts(listed, ' REPORT 2', NO_FILTER))).toBe('2 3')
  expect(idsOf(findArtifacts(listed, 'report', { ...NO_FILTER, type: 'pdf' }))).toBe('3')
  expect(idsOf(findArtifacts(listed, '', { ...NO_FILTER, owner: 'unknown' }))).toBe('5')
  expect(idsOf(findArtifacts(listed, '', { ...NO_FILTER, access: 'private' }))).toBe('1 3')
})

test('accents count neither as they are typed nor as a file has them', () => {
  // NFD splits é into a letter and a separate accent. The record has no title, so the match has to
  // come from its path.
  const cafe = listArtifacts([{ id: 'cafe', path: '/menu café.md'.normalize('NFD') }], false)
  for (const query of ['cafe', 'Café']) {
    expect(idsOf(findArtifacts(cafe, query, NO_FILTER))).toBe('cafe')
  }
})

const page = { ext: '.html', publishedUrl: 'https://x' }
// Each row holds the artifact, whether it is in an organisation, the expected audience and the
// beginning of the expected hint.
test.each<[ArtifactRecord, boolean, string, string]>([
  [{ ext: '.html' }, false, 'private', 'Not shared yet'],
  [{ ext: '.zip' }, false, 'private', 'Not shared. Web pages'],
  [{ ...page, accessMode: 'public' }, false, 'public', ''],
  [{ ...page, accessProtected: true }, false, 'password', 'Anyone with the link and the pass'],
  [{ ...page }, false, 'specific', 'Shared. Who can open the link could not'],
  [{ ...page, accessMode: 'restricted' }, false, 'private', 'Shared, but only you'],
  [{ ...page, accessMode: 'restricted', accessEmails: ['a'] }, false, 'specific', 'Shared. Only'],
  // An organisation's list is trusted only once the audience itself was asked for.
  [{ ...page, accessMode: 'restricted', orgAllowed: true }, true, 'specific', 'Restricted.'],
  [
    { ...page, accessMode: 'restricted', orgAllowed: true, audienceRead: true },
    true,
    'org',
    'Anyone in your organization',
  ],
])('%j in an organisation (%s) is for: %s', (artifact, isOrganization, access, hint) => {
  // The hint is cut to the length of the expected text, so a row needs only its beginning. A row
  // with an empty hint checks the audience alone.
  const told = listArtifacts([artifact], isOrganization).map((one) => [
    one.access,
    shareHint(one, isOrganization).slice(0, hint.length),
  ])
  expect(told).toEqual([[access, hint]])
})

test('up to five of those it is shared with are named', () => {
  const t = sharedTranslator('artifacts')
  expect(sharedWithText(['Ann', 'Bo'], t)).toBe('Shared with Ann, Bo')
  // Seven names give five and "2 more".
  expect(sharedWithText('ABCDEFG'.split(''), t)).toBe('Shared with A, B, C, D, E and 2 more')
})
