import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import {
  analyticsEnv,
  dotenvAssignedNames,
  vekkoDotenvNames,
  writeUsageEventsPref,
} from './analytics-env'

it.each([
  ['A=1\nB = 2 # note\n\n  C=', ['A', 'B', 'C']],
  ['export A=1\nexport\tB=2\nexportC=3', ['A', 'B', 'exportC']],
  ['# A=1\nB # no value\nC', []],
  ["'quoted name'=1\n'unclosed=2\nD=4", ['quoted name', 'D']],
  ['A="first\nB=2\nlast"\nC=3', ['A', 'C']],
  ['A="unclosed\nB=2', ['B']],
  ['A="closed" and more\nB=2', ['B']],
  ["A='it\\'s'\r\nB=2\rC=3", ['A', 'B', 'C']],
  ['=1\nB=2', ['B']],
])('%j assigns %j', (text, names) => {
  expect(dotenvAssignedNames(text)).toEqual(names)
})

it('sends events where they belong, and overrules no developer', () => {
  const none = new Set<string>()
  expect(analyticsEnv('prod', {}, none)).toEqual({ VEKKO_DEPLOYMENT_ENV: 'prod' })
  expect(analyticsEnv('stable', {}, none)).toEqual({
    VEKKO_POSTHOG_KEY: expect.stringMatching(/./),
    VEKKO_DEPLOYMENT_ENV: 'staging',
  })
  const taken = { VEKKO_POSTHOG_KEY: '', VEKKO_ANALYTICS_ENABLED: 'true' }
  expect(analyticsEnv('dev', taken, new Set(['VEKKO_DEPLOYMENT_ENV']), false)).toEqual({
    VEKKO_ANALYTICS_ENABLED: 'false',
  })
})

it('reads the agent’s files, and keeps the person’s switch in the account’s', async () => {
  const home = mkdtempSync(join(tmpdir(), 'brisel-analytics-'))
  mkdirSync(join(home, '.vekko'))
  writeFileSync(join(home, '.vekko/.env'), 'vekko_posthog_key=')
  expect([...vekkoDotenvNames(join(home, 'elsewhere'), home)]).toEqual(['VEKKO_POSTHOG_KEY'])

  const dotenv = join(home, '.env')
  writeFileSync(dotenv, 'A=1\n\nB=2')
  await writeUsageEventsPref(dotenv, false)
  await writeUsageEventsPref(dotenv, false)
  expect(readFileSync(dotenv, 'utf8')).toBe('A=1\nB=2\nBRISEL_USAGE_EVENTS=false\n')
  await writeUsageEventsPref(dotenv, true)
  expect(readFileSync(dotenv, 'utf8')).toBe('A=1\nB=2\n')
  rmSync(home, { recursive: true })
})
