/*
 * Pins down the pure decisions behind a server update, with plain strings and no process, network
 * or disk. The tables feed version pairs, commits and start logs to the functions and compare what
 * comes back. Several expectations use toMatchObject, so fields that a row leaves out are not
 * checked.
 */
import { expect, test } from 'vitest'
import {
  decideGitUpdate,
  decidePypiUpdate,
  decideStreamRepair,
  looksLikeBrokenInstall,
  parseLsRemote,
  parseVcsInfo,
} from './server-logic'

// The last row needs an order that puts a development build below the release of the same number;
// comparing the text alone would not show that.
test.each([
  [null, '1.1', 'skip'],
  ['1.1', null, 'skip'],
  ['1.2', '1.1', 'up-to-date'],
  ['1.1', '1.2', 'update'],
  ['0.1.10.dev3', '0.1.10', 'update'],
])('from %s to %s: %s', (current, latest, action) => {
  expect(decidePypiUpdate(current, latest).action).toBe(action)
})

// Each skipping row differs from the first in one input. The repair goes down, from 30 to 23,
// which decidePypiUpdate would call up-to-date.
test.each([
  ['prod', '0.26.7.30.1rc1', '0.26.7.23.1', { action: 'repair' }],
  ['stable', '0.26.7.30.1rc1', '0.26.7.23.1', { reason: 'not-prod' }],
  ['prod', '0.26.7.30.1', '0.26.7.23.1', { reason: 'on-stream' }],
  ['prod', '0.26.7.30.1rc1', '0.26.7.31.1rc1', { reason: 'latest-not-stable' }],
] as const)('%s with %s beside %s: %j', (buildKind, currentVersion, latestVersion, decision) => {
  expect(decideStreamRepair({ buildKind, currentVersion, latestVersion })).toMatchObject(decision)
})

const [A, B, C] = ['a', 'b', 'c'].map((letter) => letter.repeat(40)) as [string, string, string]

test('finds the commit of a ref, also behind an annotated tag', () => {
  const printed = `${A}\trefs/heads/other\n${B.toUpperCase()}\trefs/tags/v1\n`
  expect(parseLsRemote(printed, 'v1')).toBe(B)
  // The plain v1 line comes first in the text, yet the peeled line wins, because an annotated
  // tag's own id is not a commit.
  expect(parseLsRemote(`${printed}${C}\trefs/tags/v1^{}\n`, 'v1')).toBe(C)
  // No line names main here, so the first line serves as the fallback.
  expect(parseLsRemote(`${A}\tHEAD\n`, 'main')).toBe(A)
  expect(parseLsRemote('', 'main')).toBeNull()
})

test('knows an install from git by its record', () => {
  const record = (vcs_info?: object) => JSON.stringify({ url: 'https://a', vcs_info })
  expect(parseVcsInfo(record({ commit_id: A }))).toEqual({ commit: A, requestedRevision: '' })
  for (const other of [record(), record({ commit_id: '' }), 'nothing']) {
    expect(parseVcsInfo(other)).toBeNull()
  }
})

test.each([
  [null, B, A, false, true],
  [null, B, null, false, false],
  [A, null, null, false, false],
  [B, null, null, true, true],
])('server at %s, agent at %s', (briselRemote, vekkoRemote, agent, briselChanged, needsUpdate) => {
  const installed = (commit: string) => ({ commit, requestedRevision: 'main' })
  // Upper case on purpose: the remote side arrives in lower case, so the same commit must not look
  // like a move.
  const briselVcs = installed(A.toUpperCase())
  const vekkoVcs = agent && installed(agent)
  const decision = decideGitUpdate({
    briselRemote,
    vekkoRemote,
    briselVcs,
    vekkoVcs: vekkoVcs || null,
  })
  expect(decision).toMatchObject({ briselChanged, needsUpdate })
})

// The third log mentions importlib in its trace but fails for another reason, so the pattern must
// not take it for a missing module.
test.each([
  ["ImportError: cannot import name 'x' from 'y' (unknown location)", true],
  ['ModuleNotFoundError: ...', true],
  ['File "<frozen importlib._bootstrap>", line 1\nalembic.util.exc.CommandError', false],
  ['', false],
])('%j is a broken install: %s', (log, broken) => {
  expect(looksLikeBrokenInstall(log)).toBe(broken)
})
