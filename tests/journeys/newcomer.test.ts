// What somebody meets who tries the app with a practice account: the stand-ins must fit the app's offers.
import { execFileSync } from 'node:child_process'
import { existsSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { asRecord, recordsOf } from '../../shared/json'
import { BILLING_URL, SUPPORT_URL } from '../../renderer/lib/hosted/hosted-links'
import { TASK_MODES } from '../../renderer/brisel/lib/task-modes/task-modes'
import { prepareTrial } from '../../scripts/trial.mjs'
import { isExample } from '../../local-server/practice/scenes/examples'
import { sceneFor } from '../../local-server/practice/scenes/offers'
import { startTestServer } from '../../local-server/testing'
import { startHosted, temporaryFolder } from './tools/hosted'

test('each kind of work on the home screen leads to a scene of its kind', () => {
  const scenes = TASK_MODES.map(({ id, instruction, samples }) => [
    id,
    sceneFor(`Für die Bäckerei\n\n${instruction}`),
    [...new Set(samples.map(({ prompt }) => sceneFor(prompt)))].join(' '),
  ])
  expect(scenes).toEqual([
    ['slides', 'slides', 'slides'],
    ['website', 'page', 'page'],
    ['apps', 'app', 'app code'],
    ['spreadsheet', 'spreadsheet', 'spreadsheet notes'],
    ['visualization', 'chart', 'chart diagram'],
    ['wide-research', 'research', 'research document notes spreadsheet'],
    ['games', 'game', 'game'],
  ])
})

test('an example is shown at once, unless it needs something of the person’s own', () => {
  const samples = TASK_MODES.flatMap((mode) => mode.samples)
  const asked = samples.filter(({ prompt }) => !isExample(prompt))
  expect(asked.filter(({ plain }) => !plain)).toEqual([])
})

test('a request without a model is offered a scene, and pressing it makes the thing', async () => {
  const { say } = await startTestServer()
  const offered = async (input: string, more = {}) => {
    const events = await say(input, { conversation: 'task-1', ...more })
    const question = events.find(({ type }) => type === 'response.ask_user')
    return recordsOf(question?.options)[0]?.label
  }
  expect(await offered('Something for Monday', { output: 'doc' })).toBe('Show me a document')
  const label = await offered('Build a page for my bakery')
  const events = await say(String(label), { conversation: 'task-1' })
  const made = events.find(({ type }) => type === 'response.artifact_created')
  expect(existsSync(String(asRecord(made?.artifact).path))).toBe(true)
})

test.skipIf(process.platform !== 'linux')(
  'links to the hosted service’s own pages lead to its stand-in',
  async () => {
    const { url } = await startHosted()
    const folder = await temporaryFolder()
    // The system's own opener only says what it was given.
    writeFileSync(join(folder, 'xdg-open'), '#!/bin/sh\nprintf %s "$1"\n', { mode: 0o755 })
    vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
    vi.stubEnv('BRISEL_OPEN_ENV', undefined)
    const { BRISEL_OPEN_ENV = '' } = prepareTrial(folder, { hostedUrl: url })
    const env = { ...process.env, ...JSON.parse(BRISEL_OPEN_ENV) }
    const open = (address: string) =>
      execFileSync('/usr/bin/env', ['xdg-open', address], { env, encoding: 'utf8' })
    const page = await fetch(open(`${BILLING_URL}?organization=1`), {
      headers: { Accept: 'text/html' },
    })
    expect(await page.text()).toContain('<h1>Billing</h1>')
    expect(open(SUPPORT_URL)).toBe(`${url}/support`)
    expect(open('https://example.org/support')).toBe('https://example.org/support')
  },
)
