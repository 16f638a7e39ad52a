/*
 * Checks the launch rules as plain functions: the signs of a packaged run, the switches and the
 * environment are all handed in, so no app has to start.
 */
import { expect, test } from 'vitest'
import { hasSwitch, isPackagedRun } from '../../shell/application'
import { deniedLaunchSwitch, scrubLaunchEnv } from './launch-guard'

test.each([
  [{ isPackaged: false, defaultApp: true }, false],
  [{ isPackaged: false, defaultApp: false }, true],
  [{ isPackaged: false }, true],
  [{ isPackaged: true, defaultApp: true }, true],
])('%j is packaged: %s', (signs, packaged) => {
  expect(isPackagedRun(signs)).toBe(packaged)
})

// The name reported follows the order of the deny list, not of the command line: in the first row
// both switches are denied, and the port stands earlier in the list. A bare -- ends the switches,
// so what follows it does not count.
test.each<[string, object, string | null]>([
  ['--ignore-certificate-errors --remote-debugging-port=9222', {}, 'remote-debugging-port'],
  ['-gpu-launcher /bin/x', {}, 'gpu-launcher'],
  ['--proxy-server=http://proxy', {}, null],
  ['-- --remote-debugging-port=9222', {}, null],
  ['--remote-debugging-port=9222', { packaged: false }, null],
  ['--remote-debugging-port=9222', { inspectorActive: true }, null],
])('"%s" with %j is refused for %s', (line, launch, name) => {
  const has = (wanted: string) => hasSwitch(wanted, line.split(' '))
  expect(
    deniedLaunchSwitch({ packaged: true, inspectorActive: false, hasSwitch: has, ...launch }),
  ).toBe(name)
})

test('only an installed build forgets the key log file', () => {
  const env = { SSLKEYLOGFILE: '/tmp/keys', PATH: '/bin' }
  scrubLaunchEnv(env, false)
  expect(env).toHaveProperty('SSLKEYLOGFILE')
  scrubLaunchEnv(env, true)
  expect(env).toEqual({ PATH: '/bin' })
})
