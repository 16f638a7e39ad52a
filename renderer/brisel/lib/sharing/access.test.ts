import { afterEach, describe, expect, test } from 'vitest'
import { setOrgMode } from '../feature-flags'
import {
  accessFormChanged,
  accessFormFromArtifact,
  accessFormValid,
  buildAccessPayload,
  defaultAccessForm,
  newlyAddedRecipients,
  type AccessForm,
} from './access-form'
import { addressesIn, isValidEmail, parseEmailList } from './emails'
import { shareStateChanged, shareStateFingerprint, UNPUBLISHED } from './fingerprint'
import { accessCardOf, artifactShareState, recipientsSummary } from './share-state'

afterEach(() => setOrgMode(false))

const form = (change: Partial<AccessForm>): AccessForm => ({ ...defaultAccessForm(), ...change })
const TEAMS = [
  { id: 'all', display_name: 'Everyone', is_default: true },
  { id: 'shop', display_name: 'Shop', is_default: false },
]
const restricted = (fields: object) => ({
  publishedUrl: 'https://pages.example/a',
  accessMode: 'restricted',
  ...fields,
})

describe('an address', () => {
  test.each([
    ['mira@example.com', true],
    [' mira.lund+bread@bakery.example.com ', true],
    ['jürgen@bücher.example', false],
    ['post@bücher.example', true],
    ['a@xn--bcher-kva.xn--p1ai', true],
    ['a@b', false],
    ['a@b.c1', false],
    ['a..b@example.com', false],
    ['.a@example.com', false],
    ['a@-b.example', false],
    ['a@b.example-', false],
    [`${'a'.repeat(309)}@example.com`, false],
    [null, false],
  ])('%s: %s', (address, expected) => {
    expect(isValidEmail(address)).toBe(expected)
  })

  test('counts once in a list, however it is written', () => {
    expect(parseEmailList('Mira@Example.com, mira@example.com;\n mira@local')).toEqual({
      valid: ['mira@example.com'],
      invalid: ['mira@local'],
    })
  })

  test.each([
    ['Jonas Falk <jonas@example.com>', ['jonas@example.com']],
    ['"Falk, Jonas" <j@b.example>; Mira<m@b.example>,a@b.example', ['j@', 'm@', 'a@']],
    ['a@b.example Mira Lund <m@b.example>\nharbour', ['a@', 'm@', 'harbour']],
  ])('is found beside a name: %s', (text, expected) => {
    const found = addressesIn(text).map((piece) => piece.replace('b.example', ''))
    expect(found).toEqual(expected)
  })
})

describe('what is chosen', () => {
  test.each([
    ['one wrong address among good ones', { emailsText: 'a@b.example c@d.example e' }, true, false],
    ['a team', { teamIds: ['shop'] }, true, true],
    ['a team where there are none', { teamIds: ['shop'] }, false, false],
    ['blanks for a password', { mode: 'password', password: '   ' }, true, false],
    ['nothing', { mode: '' }, true, false],
  ] as const)('%s', (_name, change, orgSharing, expected) => {
    expect(accessFormValid(form({ mode: 'specific', ...change }), orgSharing)).toBe(expected)
  })

  test('lets nobody in where nobody is named', () => {
    for (const orgMode of [true, false]) {
      for (const mode of ['specific', 'private', ''] as const) {
        expect(buildAccessPayload(form({ mode }), { orgMode })).toMatchObject({
          mode: 'restricted',
          owner_only: true,
          org_allowed: false,
        })
      }
    }
    expect(buildAccessPayload(form({ mode: 'org' }), { orgMode: true })).toMatchObject({
      org_allowed: true,
      owner_only: false,
    })
  })

  test('tells those who are new by name', () => {
    const before = form({ mode: 'specific', emailsText: 'a@b.example', userIds: ['u'] })
    const draft = { ...before, emailsText: 'A@b.example, c@d.example', userIds: ['u', 'v'] }
    expect(newlyAddedRecipients(draft, before, true)).toEqual({
      userIds: ['v'],
      emails: ['c@d.example'],
    })
    expect(newlyAddedRecipients({ ...draft, mode: 'public' }, before, true).emails).toEqual([])
    expect(accessFormChanged(draft, before)).toBe(true)
    expect(accessFormChanged({ ...before, mode: 'org' }, { ...draft, mode: 'org' })).toBe(false)
  })
})

describe('a publication', () => {
  const hidden = restricted({ accessEmails: null })
  const forAll = restricted({ allowedTeamIds: ['all'] })

  test('whose audience is not told is not guessed at', () => {
    expect(accessFormFromArtifact(hidden).mode).toBe('')
    expect(accessCardOf(hidden).key).toBe('restricted')
    expect(artifactShareState(hidden).kind).toBe('unknown')
    expect(shareStateFingerprint(hidden).audience).toBe('unknown')
    expect(shareStateChanged(shareStateFingerprint(hidden), UNPUBLISHED)).toBe(true)
  })

  test('without anybody in it is the owner’s alone', () => {
    expect(accessFormFromArtifact(restricted({})).mode).toBe('private')
    expect(artifactShareState(restricted({}))).toMatchObject({ shared: false, kind: 'private' })
    const own = shareStateFingerprint(restricted({}))
    expect(shareStateChanged(own, { ...own, fingerprint: 'another' })).toBe(false)
  })

  test('for the team of all is for the organisation', () => {
    const within = { orgSharing: true, teams: TEAMS, orgName: 'Nordlicht' }
    expect(accessFormFromArtifact(forAll, within)).toMatchObject({ mode: 'org', teamIds: [] })
    expect(artifactShareState(forAll, within).hint).toBe('Shared with everyone at Nordlicht')
    expect(shareStateFingerprint(forAll, TEAMS)).toMatchObject({
      audience: 'organization',
      teamCount: 0,
    })
  })

  test('is another one with another password, not with another order', () => {
    const locked = { publishedUrl: 'x', accessMode: 'password', accessPassword: 'a' }
    const other = { ...locked, accessPassword: 'b' }
    expect(shareStateChanged(shareStateFingerprint(locked), shareStateFingerprint(other))).toBe(
      true,
    )
    const one = shareStateFingerprint(restricted({ accessEmails: ['a', 'b'] }))
    const turned = shareStateFingerprint(restricted({ accessEmails: ['b', 'A'] }))
    expect(shareStateChanged(one, turned)).toBe(false)
  })
})

test('recipients are summed up, or what is missing is said', () => {
  const nobody = { teamIds: [], userIds: [], emails: [] }
  expect(recipientsSummary({ teamIds: ['t'], userIds: ['u', 'v'], emails: ['e'] })).toBe(
    '1 team · 2 people · 1 outside your organization',
  )
  expect(recipientsSummary(nobody, { allowExternal: false })).toBe(
    'Add at least one team or person.',
  )
  expect(recipientsSummary(nobody, { emailsOnly: true })).toBe('Add at least one email.')
})
