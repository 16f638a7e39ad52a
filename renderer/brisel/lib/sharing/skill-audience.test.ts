/*
 * Pins down both directions between a skill's access record and the audience a person sees:
 * records are read as an audience and a short summary, and a choice is turned back into a record.
 * The last test covers merging an edit into a record that has changed since the edit began.
 */
import { expect, test } from 'vitest'
import '../../../lib/i18n/english'
import { EMPTY_SKILL_ACCESS, onNewestSkillAccess } from './skill-access'
import { skillAccessFor, skillAudienceSummary, visibilityOfSkillAccess } from './skill-audience'

const team = (id: string, is_default = false) => ({ id, display_name: `Team ${id}`, is_default })
const teams = [team('all', true), team('shop'), team('office')]

test.each([
  [{}, 'private', null],
  [{ orgAllowed: true }, 'org', 'Everyone at Nordlicht'],
  // A team that everyone belongs to is the organisation.
  [{ allowedTeamIds: ['all'] }, 'org', 'Everyone at Nordlicht'],
  [{ allowedTeamIds: ['shop'], allowedUserIds: ['a'] }, 'specific', 'Team: Team shop · 1 person'],
  [{ allowedTeamIds: ['shop', 'office'] }, 'specific', '2 teams'],
])('a skill for %j is %s: %s', (access, audience, summary) => {
  // Each row names only the fields that matter. The audience check gets them filled up from the
  // empty record, while the summary gets them bare and so relies on absent fields being filled in.
  expect(visibilityOfSkillAccess({ ...EMPTY_SKILL_ACCESS, ...access }, teams)).toBe(audience)
  expect(skillAudienceSummary({ access }, { teams, orgName: 'Nordlicht' })).toBe(summary)
})

test('a choice keeps a skill in every task only where a team or everyone has it', () => {
  const people = { teamIds: [], userIds: ['a'] }
  // One person is neither a team nor the organisation, so the requested true comes out as false.
  expect(skillAccessFor('specific', people, true)).toMatchObject({
    allowedUserIds: ['a'],
    alwaysOn: false,
  })
  const some = { teamIds: ['shop'], userIds: ['a'] }
  expect(skillAccessFor('specific', some, true).alwaysOn).toBe(true)
  // The chosen team is dropped here, because only 'specific' carries the lists over.
  expect(skillAccessFor('org', some, true)).toMatchObject({
    orgAllowed: true,
    allowedTeamIds: [],
    alwaysOn: true,
  })
  expect(skillAccessFor('private', some, true)).toEqual(EMPTY_SKILL_ACCESS)
})

test('whoever was taken out elsewhere meanwhile stays out', () => {
  const access = (...allowedUserIds: readonly string[]) => ({
    ...EMPTY_SKILL_ACCESS,
    allowedUserIds,
  })
  // The three records are the one the edit began from, the newest one and the wanted one. The edit
  // drops mira and adds bob; aino is missing from the newest, so wanting her still does not bring
  // her back, and otto stays.
  const now = { ...access('mira', 'otto'), orgAllowed: true }
  expect(onNewestSkillAccess([access('aino', 'mira'), now, access('aino', 'bob')])).toEqual({
    ...access('bob', 'otto'),
    orgAllowed: true,
  })
})
