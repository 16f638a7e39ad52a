/*
 * Checks the updaters' decisions as plain functions, from found facts to an expected answer, with
 * no network, clock or window behind them. The tests of applying, of the manifest and of the
 * install at a start lay a few fields over a default, so changing a default changes what their
 * cases mean. Refusals and null results are pinned as closely as the good cases.
 */
import { describe, expect, it, test } from 'vitest'
import {
  decideBootShellInstall,
  decideUpdateApply,
  otaUiEnabled,
  parseUiManifest,
  shellDownloadUrl,
  shellManualNoticeIsFallback,
  summarizeUpdateCheck,
  uiServerCompatSkipReason,
  uiUpdateIsNewer,
} from './update-logic'

const SERVER = { applyServer: true, applyUi: false }
const NOTHING = { applyServer: false, applyUi: false }
test.each([
  ['both at a start', {}, { applyServer: true, applyUi: true }],
  ['nothing at a start when people decide', { mode: 'manual' }, NOTHING],
  ['nothing while people work', { isBootCheck: false }, NOTHING],
  [
    'what may mend a server that is down, at any time',
    { isBootCheck: false, mode: 'manual', serverDown: true },
    SERVER,
  ],
  [
    'no step back while people work',
    { isBootCheck: false, serverDown: true, repairOnly: true },
    NOTHING,
  ],
  ['a step back at any start', { mode: 'manual', repairOnly: true }, SERVER],
] as const)('applies %s', (_what, found, decision) => {
  // The row is spread last and wins. In the step back with a server down, repairOnly leaves
  // isBootCheck to decide alone, so its false outweighs serverDown.
  const all = { serverUpdateAvailable: true, uiUpdateAvailable: true, serverDown: false }
  const boot = { isBootCheck: true, mode: 'auto', repairOnly: false } as const
  expect(decideUpdateApply({ ...all, ...boot, ...found })).toEqual(decision)
})

describe('a check', () => {
  const none = { updateAvailable: false }
  const failed = { ...none, error: true }
  // One failure is enough for ok to be false, but offline needs both. Any update turns ok true
  // again: the last row has two failures and still succeeds through shell version 3.
  it.each([
    [
      { ui: failed, server: none },
      { ok: false, offline: false },
    ],
    [
      { ui: failed, server: failed },
      { ok: false, offline: true },
    ],
    [
      { ui: failed, server: { updateAvailable: true, latestVersion: '2' } },
      { ok: true, serverVersion: '2', updateAvailable: true },
    ],
    [
      { ui: failed, server: failed, shell: { updateAvailable: true, version: '3' } },
      { ok: true, offline: false, shellVersion: '3' },
    ],
  ])('of %j', (found, told) => {
    expect(summarizeUpdateCheck(found)).toMatchObject(told)
  })
})

// The override is trimmed and lowercased, so ' ON ' counts. 'nope' is in neither list and leaves
// the choice to the build kind: true for prod, false for stable.
test.each([
  ['dev', ' ON ', true],
  ['prod', 'nope', true],
  ['prod', 'Disable', false],
  ['stable', 'nope', false],
  [null, undefined, false],
] as const)('a %s build with %j takes newer pages: %s', (buildKind, envOverride, enabled) => {
  expect(otaUiEnabled({ buildKind, envOverride })).toBe(enabled)
})

// A release must beat the newer of the two installed pages: 2.26.7.2.1 is above the built-in
// 2.26.7.1.1 but below the cached 2.26.7.3.1. Equal is not newer, and an unreadable cached version
// must not block a release.
test.each([
  ['2.26.7.2.1', '2.26.7.2.1', null, false],
  ['2.26.7.2.1', '2.26.7.1.1', '2.26.7.3.1', false],
  ['2.26.7.4.1', '2.26.7.1.1', '2.26.7.3.1', true],
  ['2.26.7.4.1', '0.1.0', 'damaged', true],
  ['latest', '0.1.0', null, false],
])('%s is newer than %s and %s: %s', (offered, builtIn, cached, newer) => {
  expect(uiUpdateIsNewer(offered, builtIn, cached)).toBe(newer)
})

// A blank floor passes even where the server version is unknown. In the last row 2 stands against
// 0 in front, and that first number must not make the server count as too old.
test.each([
  [' ', null, null],
  ['next', '0.26.7.20.1', 'invalid min_server_version "next"'],
  ['0.26.7.20.1', null, 'server version unknown (need >= 0.26.7.20.1)'],
  ['0.26.7.20.1', '0.26.7.19.3', 'server 0.26.7.19.3 < required 0.26.7.20.1'],
  ['2.26.7.20.1', '0.26.7.20.1', null],
])('a page that needs %j on a server %j: %j', (minServerVersion, serverVersion, reason) => {
  expect(uiServerCompatSkipReason({ minServerVersion, serverVersion })).toBe(reason)
})

describe('the release manifest', () => {
  const good = { version: '2.26.7.1.1', url: 'https://a/b', sha256: 'A'.repeat(64) }
  const parse = (fields: object) => parseUiManifest(JSON.stringify({ ...good, ...fields }))
  it.each([
    { sha256: 'a'.repeat(63) },
    { minServerVersion: 5 },
    { minServerVersion: '' },
    { version: 7 },
  ])('is refused with %j', (fields) => expect(parse(fields)).toBeNull())
  it('keeps what is valid, and the first name that is given', () => {
    expect(parse({ minServerVersion: null, min_server_version: '1', signature: '' })).toEqual({
      ...good,
      minServerVersion: '1',
    })
    // The number 3 is not null, so the fallback stops there and never reaches shell_version. It is
    // then dropped as no text, without refusing the manifest.
    expect(parse({ shellVersion: 3, shell_version: '2' })).toEqual(good)
    expect(parse({ shell: { version: '2' }, signed: 's' })).toEqual({
      ...good,
      shellVersion: '2',
      signed: 's',
    })
    expect(parseUiManifest('<html>')).toBeNull()
  })
})

test('people are sent to an installer that exists, and only where the shell gave up', () => {
  // Undefined is not taken for false: the shell must say outright that it can't recover.
  expect(shellManualNoticeIsFallback('failed', undefined)).toBe(false)
  expect(shellManualNoticeIsFallback('failed', false)).toBe(true)
  expect(shellManualNoticeIsFallback('disabled', true)).toBe(true)
  expect(shellDownloadUrl('linux', 'prod', 'x64')).toMatch(/\/linux-amd64\/.*-latest\.deb$/)
  expect(shellDownloadUrl('linux', 'prod', 'riscv64')).toBeNull()
  expect(shellDownloadUrl('darwin', 'preview', 'arm64')).toBeNull()
})

test('a start installs what an earlier one left, once', () => {
  const left = { phase: 'ready-to-install', mode: 'auto', targetVersion: '2' } as const
  const decide = (more: object) =>
    decideBootShellInstall({
      ...left,
      bytesTransferred: undefined,
      priorAttemptTarget: undefined,
      ...more,
    })
  expect(decide({})).toBe(true)
  // An attempt at version 1 doesn't use up the one attempt that version 2 has.
  expect(decide({ priorAttemptTarget: '1' })).toBe(true)
  expect(decide({ priorAttemptTarget: '2' })).toBe(false)
  expect(decide({ bytesTransferred: true })).toBe(false)
  expect(decide({ mode: 'manual' })).toBe(false)
})
