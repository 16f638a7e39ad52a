/*
 * Pins down the rules of sharing across the modules beside it: how an audience is read and sent,
 * how teams are searched, when a skill may be always on, and how it all reads in English. The
 * tests call the functions directly on small records, with no server and no shared state between
 * them, so their order does not matter. Tables hold the cases where one rule has several outcomes.
 * Texts are compared with the real translations, so a reworded message can fail a test here
 * although the logic is the same.
 */
import { describe, expect, test } from 'vitest'
import {
  audienceBody,
  knownAudience,
  ownerOnlyAudience,
  readAccessWire,
  restrictedAccessBody,
  withNotify,
} from './audience'
import {
  DEFAULT_SHARING_CAPABILITIES as CAPABILITIES,
  orgShareBlockedHint,
  sharingOrgName,
} from './capabilities'
import {
  filterTeams,
  hubFailureText,
  includesDefaultTeam,
  initialsOf,
  withoutDefaultTeams,
} from './directory'
import { matchesSearch } from '../matches-search'
import { groupArtifactsBySection, recipientSummary, skillSectionTitle } from './sharing-texts'
import {
  alwaysOnControl,
  isAlwaysOn,
  isPrivateSkillAccess,
  sameSkillAccess,
  skillAccessOf,
  skillAccessPayload,
} from './skill-access'

describe('an audience', () => {
  // Three answers are kept apart: null when the server withholds a field, true when nobody is
  // named, false when somebody is or the record says so itself. A field that is missing is not the
  // same as one that is null.
  test.each([
    ['that the server keeps to itself', { accessEmails: null }, null],
    ['that it does not mention', {}, true],
    ['that it names', { ownerOnly: false }, false],
    ['with one team', { allowedTeamIds: ['t'] }, false],
    ['with nobody in it', { allowedTeamIds: [], orgAllowed: false }, true],
  ])('%s is the owner alone: %j is %s', (_name, record, expected) => {
    expect(ownerOnlyAudience(record)).toBe(expected)
    // Both functions have to agree on what is unknown, since callers ask them one after the other.
    if (expected === null) expect(knownAudience(record)).toBeNull()
  })

  test('is sent as the server reads it', () => {
    // Doubled user ids are sent once, doubled team ids go out as they are.
    const body = audienceBody({ teamIds: ['t', 't'], userIds: ['a', 'b', 'a'] })
    expect(body).toEqual({
      org_allowed: false,
      allowed_team_ids: ['t', 't'],
      allowed_user_ids: ['a', 'b'],
    })
    // The word 'true' is not the value true: a string must not open anything to the organisation.
    expect(readAccessWire({ emails: ['x'], org_allowed: 'true' })).toMatchObject({
      emails: ['x'],
      orgAllowed: false,
    })
  })

  test('is told only where people are named', () => {
    const whom = { userIds: ['a', 'a'] }
    const restricted = restrictedAccessBody({ userIds: ['a'] })
    // Somebody listed twice is told once, and the list of addresses is there even when it is
    // empty.
    expect(withNotify(restricted, whom).notify).toEqual({ user_ids: ['a'], emails: [] })
    // `toBe` asks for the very same object: with nobody to tell, or a mode that is open anyway,
    // the body is handed back and not copied.
    expect(withNotify(restricted, {})).toBe(restricted)
    const open = { mode: 'public' }
    expect(withNotify(open, whom)).toBe(open)
  })
})

describe('the directory', () => {
  const teams = [
    { id: 'd', display_name: 'Everyone', is_default: true },
    { id: 'e', display_name: 'Équipe', is_default: false },
  ]

  test('finds names without their accents, and keeps what is picked', () => {
    expect(matchesSearch(' equipe', 'Équipe')).toBe(true)
    // 'Everyone' does not match the query but is picked, 'Équipe' is not picked but matches: both
    // stay, in their old order.
    expect(filterTeams(teams, 'equipe', ['d'])).toEqual(teams)
    expect(filterTeams(teams, 'x')).toEqual([])
    // The default team is found wherever it stands in the list, and taking it out leaves the
    // other.
    expect(includesDefaultTeam(['e', 'd'], teams)).toBe(true)
    expect(withoutDefaultTeams(['e', 'd'], teams)).toEqual(['e'])
  })

  // The middle word is skipped, a single word gives two letters, and a blank name gives way to the
  // address.
  test.each([
    [{ name: 'river stone hill' }, 'RH'],
    [{ name: 'quill' }, 'QU'],
    [{ name: ' ', email: 'z@a' }, 'Z'],
    [{}, '?'],
  ])('%j has the initials %s', (person, expected) => {
    expect(initialsOf(person)).toBe(expected)
  })

  test('says what kept it from answering', () => {
    const texts = { unreachable: 'away', refused: 'no' }
    expect(hubFailureText('verdile_refused', texts)).toBe('no')
    // Null stands for no known failure and still gets a text.
    expect(hubFailureText(null, texts)).toBe('away')
    // No text for throttling is passed in, so this one comes from the shared translations.
    expect(hubFailureText('verdile_throttled', texts)).toContain('Verdile')
  })
})

describe('a skill', () => {
  test('that few use is no part of every task', () => {
    // Asks to be always on but names just one person, no team and no organisation, so the wish is
    // dropped on reading.
    const few = { access: { allowedUserIds: ['a'], alwaysOn: true } }
    expect(isAlwaysOn(few)).toBe(false)
    expect(isPrivateSkillAccess(skillAccessOf({}))).toBe(true)
    // Set again by hand, because reading has already cleared it: this way the payload is seen to
    // clear it too, and to keep it once the organisation is allowed.
    const access = { ...skillAccessOf(few), alwaysOn: true }
    expect(skillAccessPayload(access)).toMatchObject({ always_on: false })
    expect(skillAccessPayload({ ...access, orgAllowed: true })).toMatchObject({ always_on: true })
  })

  const org = { access: { orgAllowed: true }, canEdit: true }
  const team = { access: { allowedTeamIds: ['t'] }, canEdit: true }
  // After the skill come the capabilities that differ from the defaults, then the outcome. A
  // refusal with a null reason means there is nothing to explain: the skill is not shared widely
  // enough, or is built in. For a team the right to edit is enough, for everyone it is not.
  test.each([
    ['of its own', { canEdit: true }, {}, false, null],
    ['of a team', team, {}, true, null],
    [
      'of a team, for others',
      { ...team, canEdit: false },
      {},
      false,
      'Only people who can edit this skill can change this',
    ],
    ['of everyone', org, {}, false, 'Only admins can make a skill shared with everyone always on'],
    ['of everyone, unanswered', org, { permissionsKnown: false }, false, "Couldn't reach Verdile"],
    ['of everyone, for an admin', org, { canShareSkillsOrg: true }, true, null],
    ['that is built in', { ...org, isBuiltin: true }, { canShareSkillsOrg: true }, false, null],
  ])('%s can be made part of every task or says why not', (_name, skill, can, allowed, reason) => {
    expect(alwaysOnControl(skill, { ...CAPABILITIES, ...can })).toEqual({ allowed, reason })
  })

  test('is saved only when somebody else may use it', () => {
    const one = { allowed_team_ids: ['a', 'b'], always_on: true }
    // The order of the teams is no difference, the switch for always on is one.
    expect(sameSkillAccess(one, { ...one, allowed_team_ids: ['b', 'a'] })).toBe(true)
    expect(sameSkillAccess(one, { ...one, always_on: false })).toBe(false)
  })
})

test('sharing is put into words', () => {
  // The zero in the middle is left out, so two parts are joined by "and"; the next case has three
  // and needs the comma.
  expect(recipientSummary({ teams: 2, outside: 1 })).toBe('2 teams and 1 outside email')
  expect(recipientSummary({ teams: 1, people: 2, outside: 3 })).toBe(
    '1 team, 2 people and 3 outside emails',
  )
  expect(recipientSummary({})).toBeNull()
  // An empty name takes the wording without a name.
  expect(skillSectionTitle('org', '')).toBe('Everyone in the organization')
  expect(orgShareBlockedHint({ ...CAPABILITIES, permissionsKnown: false }, 'artifact')).toBe(
    "Couldn't reach Verdile",
  )
  expect(sharingOrgName(null, { org: 'Acme' })).toBe('Acme')
  // A personal organisation has no name worth showing.
  expect(sharingOrgName(null, { org: 'Personal', orgIsPersonal: true })).toBeNull()
  // The reviewer's artifact comes first here, yet 'Yours' leads the result: the order is that of
  // the sections, not of the input.
  const artifacts = [{ capabilities: { role: 'reviewer' } }, {}]
  expect(groupArtifactsBySection(artifacts).map(({ title }) => title)).toEqual([
    'Yours',
    'Shared by others',
  ])
})
