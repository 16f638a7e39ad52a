/*
 * Pins down how text from outside becomes links, accounts and labels: which addresses count as an
 * issue or pull request, what may open in the browser, and which account fits a link. The host's
 * calls are replaced by spies, so nothing really opens.
 */
import { expect, test, vi } from 'vitest'
import { host } from '../../../platform/host'
import { openRepositoryLink, safeWebLink } from './web-links'
import {
  connectionsFromIntegrations,
  matchConnection,
  parseIssueLink,
  sourceContextMeta,
} from './work-links'
import { readSourceContext } from '../../api/coding/records/session'

// Letter case matters in GitHub paths, where `Issues` fails, but not for Linear, where `Issue` and
// `eng-42` both pass. A GitHub host may have any name.
test.each([
  ['https://github.com/a/b/issues/7', 'github issue'],
  [' https://git.example.org/a/b/pull/12/files ', 'github pull_request'],
  ['https://github.com/a/b/issues', undefined],
  ['https://github.com/a/b/Issues/7', undefined],
  ['https://linear.app/team/Issue/ENG-42/title', 'linear issue'],
  ['https://linear.app/team/eng-42', 'linear issue'],
  ['https://linear.app/team/ENG', undefined],
  ['ENG-42', undefined],
  ['file:///a/b/issues/7', undefined],
])('%s leads to %s', (text, expected) => {
  const link = parseIssueLink(text)
  // The `&&` lets undefined through, so a text without a link is compared as undefined.
  expect(link && `${link.provider} ${link.kind}`).toBe(expected)
})

test('only pages open in the browser', () => {
  expect(safeWebLink('mailto:a@example.org')).toBeUndefined()
  expect(safeWebLink('javascript:alert(1)')).toBeUndefined()
  expect(safeWebLink('https://example.org')).toBe('https://example.org/')
})

test('a repository opens on the web or in its folder, and a failure has words', async () => {
  const open = vi.spyOn(host, 'openExternal').mockResolvedValue()
  const reveal = vi.spyOn(host, 'showItemInFolder').mockResolvedValue({ ok: false, reason: '' })
  // Neither `Git@` nor `.GIT` depends on case; the ending is cut off and the rest becomes a web
  // address.
  await openRepositoryLink('Git@example.org:team/tool.GIT')
  expect(open).toHaveBeenCalledWith('https://example.org/team/tool')
  // Without a host name the short form ends in an error and is not tried as a folder, which the
  // single call of `reveal` below confirms.
  await expect(openRepositoryLink('git@:x')).rejects.toThrow()
  await expect(openRepositoryLink('/home/ann/tool')).rejects.toThrow('Could not open')
  expect(reveal).toHaveBeenCalledExactlyOnceWith('/home/ann/tool')
  vi.restoreAllMocks()
})

test('an account is certain by its name, or as the only one', () => {
  // The second `team` has the same engine and name as the first and is dropped, `old` has to be
  // reconnected, and `slack` is no provider of work.
  const accounts = connectionsFromIntegrations([
    { engine: 'github', name: 'team', user_label: 'Ferry team' },
    { engine: 'github', name: 'team' },
    { engine: 'github', name: 'own' },
    { engine: 'github', name: 'old', status: 'needs_reconnect' },
    { engine: 'linear', name: 'main' },
    { engine: 'slack', name: 'chat' },
  ])
  expect(accounts.map(({ label }) => label)).toEqual(['Ferry team', 'own', 'main'])
  // Two GitHub accounts are left, so without a name neither is certain.
  expect(matchConnection(accounts, { provider: 'github' })).toBeUndefined()
  expect(matchConnection(accounts, { provider: 'github' }, 'own')?.name).toBe('own')
  expect(matchConnection(accounts, { provider: 'linear' })?.name).toBe('main')
})

test('linked work says its state, and counts what hangs on it', () => {
  // No comments are given, yet the label reads their length, so reading the record has to supply
  // an empty list.
  const item = readSourceContext({ state: 'open', attachments: [{}, {}] })
  expect(sourceContextMeta(item)).toBe('open · 2 attachments')
})
