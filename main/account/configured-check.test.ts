import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { briselEnvPath, ensureAccountDataRoot } from '../home/brisel-home'
import { bootServer } from '../server/boot-gate'
import { checkConfigured, readConfigured } from './configured-check'

const home = mkdtempSync(join(tmpdir(), 'brisel-configured-'))
process.env.BRISEL_DEV_HOME = home
afterAll(() => rmSync(home, { recursive: true }))

test.each([
  ['VEKKO_ANTHROPIC_API_KEY=a', false, ''],
  ['VEKKO_TERMS_CONSENT=true', false, ''],
  ['VEKKO_TERMS_CONSENT=true\nVEKKO_OPENAI_API_KEY=', false, ''],
  ['VEKKO_TERMS_CONSENT=true\nVEKKO_OPENAI_API_KEY=a', true, 'openai'],
  // Its key stands in the server's settings by now.
  ['VEKKO_TERMS_CONSENT=true\nVEKKO_PLANNING_PROVIDER=anthropic', true, 'anthropic'],
  ['VEKKO_TERMS_CONSENT=true\nVEKKO_PLANNING_PROVIDER=quorl-cloud', false, ''],
  ['VEKKO_TERMS_CONSENT=true\nVEKKO_OPENAI_API_KEY=a\nVEKKO_QUORL_API_KEY=b', true, 'quorl_cloud'],
])('without a server, %j counts', async (settings, configured, provider) => {
  bootServer.settle()
  ensureAccountDataRoot()
  writeFileSync(briselEnvPath(), settings)
  expect(await checkConfigured()).toEqual({ configured, provider })
})

test.each([
  [{ config_ready: true }, { configured: true, provider: '' }],
  [
    { config_ready: false, provider: 'openai', quorl_runtime_credential_required: false },
    { configured: false, provider: 'openai', quorlRuntimeCredentialRequired: false },
  ],
  [{ config_ready: 'yes' }, null],
])('the server says %j', (health, expected) => {
  expect(readConfigured(health)).toEqual(expected)
})
