/*
 * Checks how skills are searched, sorted and grouped, and how lib/skills reads their switches and
 * sharing from the fields of a record. Most cases are tables whose rows hold the input and the
 * expected result.
 */
import { expect, test } from 'vitest'
import type { SkillRecord } from '../../api/skills'
import { canToggleForEveryone, isOwnShared, skillSwitchState } from '../../lib/skills'
import { findSkills, groupSkills } from './skill-list'

/**
 * Each record has what one of the tests needs: Rent a project and a date, board a description and
 * a section, creator the built-in mark.
 */
const skills: readonly SkillRecord[] = [
  { label: 'Rent', projects: ['Office'], updatedAt: '2026-02-01T00:00:00Z' },
  { label: 'board', description: 'Weekly numbers', section: 'team' },
  { label: 'creator', isBuiltin: true },
]

// A blank query keeps all. The word office is found in the project of Rent and NUMBERS in the
// description of board, whatever the case. By recent, the two without a date follow in their given
// order.
test.each([
  ['', 'name', 'board creator Rent'],
  ['  ', 'recent', 'Rent board creator'],
  ['office', 'name', 'Rent'],
  ['NUMBERS', 'name', 'board'],
] as const)('a search for "%s" by %s shows: %s', (query, sort, labels) => {
  const found = findSkills(skills, { query, sort })
  expect(found.map(({ label }) => label).join(' ')).toBe(labels)
})

// Only headings with skills under them remain, and the built-in skill is in no group.
test('skills stand under the headings of those who share them, where anybody does', () => {
  expect(groupSkills(skills, true).groups.map(({ section }) => section)).toEqual(['mine', 'team'])
  const { groups, builtIn } = groupSkills(skills, false)
  expect(groups).toMatchObject([{ section: null, skills: [{ label: 'Rent' }, { label: 'board' }] }])
  expect(builtIn).toHaveLength(1)
})

const shared = { visibleToOthers: true, canDisableForEveryone: true }
// toMatchObject compares just the fields a row names, so the last row leaves isOffForEveryone
// open.
test.each([
  [{}, { isPersonal: false, isOn: true, isOffForEveryone: false }],
  [{ enabled: false }, { isPersonal: false, isOn: false, isOffForEveryone: false }],
  [
    { ...shared, enabled: false },
    { isPersonal: true, isOn: false, isOffForEveryone: true },
  ],
  [
    { isBuiltin: true, enabledForMe: false },
    { isPersonal: true, isOn: false },
  ],
])('the switch of %j stands as %j', (skill, state) => {
  expect(skillSwitchState(skill)).toMatchObject(state)
  expect(canToggleForEveryone({ ...skill, isBuiltin: true })).toBe(false)
})

// Being able to edit is not enough, as the last row shows, nor is being shared without it, as the
// fourth does.
test.each([
  [{ shared: true }, true, true],
  // With a team, or with people by name.
  [{ shared: false, visibleToOthers: true }, true, true],
  [{ shared: true, visibleToOthers: true }, false, false],
  [{ shared: false }, true, false],
])(
  'who changes or removes %j, and may edit it (%j), changes it for others: %j',
  (skill, canEdit, isIt) => expect(isOwnShared({ ...skill, capabilities: { canEdit } })).toBe(isIt),
)
