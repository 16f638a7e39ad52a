/*
 * Checks the words by which a connection is shown: title, subtitle, initials and date. Each table
 * row gives a record with the exact title and subtitle expected, so a change to any fallback shows
 * up as a changed row.
 */
import { expect, test } from 'vitest'
import { connectionInitials, describeConnection, formatConnectionDate } from './connection-identity'

// The last six characters of the name, `a41c9e`, end the subtitle of an added server, whether or
// not it has a label.
test.each([
  [{ engine: 'google_drive', name: 'work' }, 'Google Drive', 'work'],
  [{ engine: 'google_drive', name: 'a', user_label: 'google-drive 2' }, 'Google Drive', 'a'],
  [{ engine: 'gmail', name: 'a', display_name: 'ann@x.example' }, 'Gmail', 'ann@x.example'],
  [
    { engine: 'gmail', name: 'a', user_label: 'Office', displayName: 'ann@x.example' },
    'Gmail',
    'Office · ann@x.example',
  ],
  [{ engine: 'postgres', name: 'till', user_label: 'Orders' }, 'Postgres', 'Orders · till'],
  [{ engine: 'postgres', slug: 'till', label: 'Database' }, 'Database', 'till'],
  [{ engine: 'postgres', name: 'a', label: '倉庫', user_label: '会計' }, '倉庫', '会計 · a'],
  [{ engine: 'google_analytics_4', name: 'a', label: 'GA 4', display_name: 'GA 4' }, 'GA 4', 'a'],
  [{ engine: 'fm_0123456789', name: 'old' }, 'Unrecognized connector', 'old'],
  [{}, 'Unknown', 'unnamed'],
  [
    { engine: 'custom_mcp', name: 'cm-00a41c9e', user_label: ' Été à Zürich! ' },
    'Été à Zürich!',
    'MCP server · été-à-zürich-a41c9e',
  ],
  [{ engine: 'custom_mcp', name: 'cm-00a41c9e' }, 'MCP server', 'MCP server · mcp-a41c9e'],
])('%j is told from others', (connection, title, subtitle) => {
  expect(describeConnection(connection)).toEqual({ title, subtitle })
})

test('initials and dates are short, and never empty', () => {
  // The last title begins with a letter that takes two UTF-16 units, so taking the first unit
  // would give half a character.
  expect(['Market stalls today', 'notes', '  ', '𝒜b c'].map(connectionInitials)).toEqual([
    'MS',
    'N',
    '?',
    '𝒜C',
  ])
  // The time has no zone and is read as local time, so the day stays August 4 wherever the test
  // runs.
  expect(formatConnectionDate('2026-08-04T12:00:00')).toMatch(/Aug 4, 2026/)
  expect(formatConnectionDate('lately')).toBe('lately')
})
