/*
 * Checks how environment settings decide what gets installed: the channel, the refs, the lowest
 * version and literal sources. The settings are read at each call, so a case can change them
 * between two calls without loading the module again.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { lockedServerInstallArgs } from './install/server-release-install'
import { getChannel, getInstallSpec, getMinServerVersion } from './server-source'

const SETTINGS = [
  'BRISEL_SERVER_CHANNEL',
  'BRISEL_SERVER_REF',
  'VEKKO_REF',
  'BRISEL_SERVER_MIN_VERSION',
  'BRISEL_SERVER_PACKAGE',
  'VEKKO_PACKAGE',
]
beforeEach(() => {
  // Undefined removes the variable, so a setting in the shell that runs the tests cannot leak in.
  for (const name of SETTINGS) vi.stubEnv(name, undefined)
})
afterEach(() => vi.unstubAllEnvs())

it('installs from the package index unless a setting asks for git', () => {
  vi.stubEnv('BRISEL_SERVER_CHANNEL', 'PyPI')
  expect(getInstallSpec()).toEqual({
    package: `brisel-server>=${getMinServerVersion()}`,
    overrides: [],
    channel: 'pypi',
  })
  expect(getInstallSpec({ briselRef: 'abc' }).package).toMatch(/^git\+https:.*@abc$/)
  // Any given channel other than pypi, in whatever case, means git.
  vi.stubEnv('BRISEL_SERVER_CHANNEL', 'nightly')
  expect(getChannel()).toBe('git')
  vi.stubEnv('BRISEL_SERVER_REF', 'fix')
  vi.stubEnv('VEKKO_REF', 'next')
  expect(getInstallSpec()).toEqual({
    package: expect.stringMatching(/@fix$/),
    overrides: [expect.stringMatching(/^vekko-agent @ git\+https:.*@next$/)],
    channel: 'git',
  })
})

it('takes a blank setting as given, and then falls back', () => {
  // A single space is truthy, so `pick` stops at it, trims it to nothing and takes the fallback
  // without trying the build's own value.
  vi.stubEnv('BRISEL_SERVER_MIN_VERSION', ' ')
  expect(getMinServerVersion()).toBe('0.1.10')
})

it('lets the release script install a release, and a literal source as it stands', () => {
  const args = ['tool', 'install', 'x']
  expect(lockedServerInstallArgs('/bin/uv', args).slice(-6)).toEqual([
    '--uv',
    '/bin/uv',
    '--',
    ...args,
  ])
  vi.stubEnv('BRISEL_SERVER_PACKAGE', './server')
  vi.stubEnv('VEKKO_PACKAGE', './agent')
  // `toBe` asks for the very same array: a literal package gets no wrapper around its arguments.
  expect(lockedServerInstallArgs('/bin/uv', args)).toBe(args)
  expect(getInstallSpec()).toMatchObject({ overrides: ['vekko-agent @ ./agent'] })
})
