/*
 * Checks which builds get an update feed, and what is written into the settings that the updater
 * reads.
 */
import { expect, test } from 'vitest'
import {
  appUpdateSettings,
  resolveShellUpdateFeed,
  withAppUpdateChannel,
} from './shell-update-feed'

test('only releases for Windows and macOS have a feed, each its own', () => {
  // Five kinds on three platforms make 15 pairs. Those without a feed give undefined, which drops
  // out below and leaves four.
  const feeds = (['prod', 'stable', 'preview', 'dev', null] as const).flatMap((kind) =>
    ['darwin', 'win32', 'linux'].map((platform) => resolveShellUpdateFeed(kind, platform)?.url),
  )
  expect(feeds.flatMap((url) => url?.split('/updates/')[1] ?? [])).toEqual([
    'prod/mac',
    'prod/windows',
    'stable/mac',
    'stable/windows',
  ])
})

// Only the first channel line is replaced, and a missing final line break is added before a new
// line is appended.
test.each([
  ['a: 1\nchannel: beta\nchannel: x', 'a: 1\nchannel: latest\nchannel: x'],
  ['a: 1', 'a: 1\nchannel: latest\n'],
  ['a: 1\n', 'a: 1\nchannel: latest\n'],
])('%j gets its channel', (settings, expected) =>
  expect(withAppUpdateChannel(settings)).toBe(expected),
)

// A blank override counts as none, and the spaces around a name are cut.
test.each([
  [undefined, 'Tasmery, Inc.'],
  [' ', 'Tasmery, Inc.'],
  [' Other, Ltd. ', 'Other, Ltd.'],
])('with %j for a publisher, installers must be signed by "%s"', (override, name) => {
  const feed = resolveShellUpdateFeed('prod', 'win32')
  expect(feed && appUpdateSettings(feed, override)).toContain(`publisherName:\n  - "${name}"\n`)
})
