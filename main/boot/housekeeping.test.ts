/*
 * Runs the real preparation on a temporary home and checks that it closes private entries at the
 * top as well as deep inside an organization of an account.
 */
import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { prepareHome } from './housekeeping'

test.skipIf(process.platform === 'win32')('what a backup has opened to everybody is closed', () => {
  const home = mkdtempSync(join(tmpdir(), 'brisel-restored-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  vi.stubEnv('BRISEL_DEV_HOME', home)
  const market = join(home, 'accounts/ann/orgs/market/server')
  mkdirSync(market, { recursive: true })
  writeFileSync(join(home, '.env'), 'VEKKO_OPENAI_API_KEY=secret\n', { mode: 0o644 })
  prepareHome()
  // The mask drops the file type bits. For the settings file, 0o644 & 0o700 leaves 0o600.
  const modes = [join(home, '.env'), market].map((path) => statSync(path).mode & 0o777)
  expect(modes).toEqual([0o600, 0o700])
})
