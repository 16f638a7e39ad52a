// What somebody meets who tries the app with a practice account: the stand-ins must fit the app's offers.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { asRecord, recordsOf } from '../../shared/json'
import { BILLING_URL, SUPPORT_URL } from '../../renderer/lib/hosted/hosted-links'
import { TASK_MODES } from '../../renderer/brisel/lib/task-modes/task-modes'
import { leadToKeychain, prepareTrial } from '../../scripts/trial.mjs'
import { openExternal } from '../../shell/os/open'
import { isExample } from '../../local-server/practice/scenes/examples'
import { sceneFor } from '../../local-server/practice/scenes/offers'
import { startTestServer } from '../../local-server/testing'
import { startHosted, temporaryFolder } from './tools/hosted'

test('each kind of work on the home screen leads to a scene of its kind', () => {
  // A row holds the mode's id, the scene for its instruction when a line in German stands above
  // it, and the distinct scenes of its samples. The Set keeps the order of first appearance:
  // samples leading to app, code and app again would give 'app code'.
  const scenes = TASK_MODES.map(({ id, instruction, samples }) => [
    id,
    sceneFor(`Für die Bäckerei\n\n${instruction}`),
    [...new Set(samples.map(({ prompt }) => sceneFor(prompt)))].join(' '),
  ])
  // Order counts here: rows follow TASK_MODES, and the words of the third column follow the
  // samples. A mode that is added or moved needs the same change in this table.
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
  // Comparing with an empty list, not a count, makes a failure print the samples that would be
  // asked about without being marked plain.
  expect(asked.filter(({ plain }) => !plain)).toEqual([])
})

test('a request without a model is offered a scene, and pressing it makes the thing', async () => {
  const { say } = await startTestServer()
  // Answers the label of the first option in the first question, or undefined when the server asks
  // nothing.
  const offered = async (input: string, more = {}) => {
    const events = await say(input, { conversation: 'task-1', ...more })
    const question = events.find(({ type }) => type === 'response.ask_user')
    return recordsOf(question?.options)[0]?.label
  }
  expect(await offered('Something for Monday', { output: 'doc' })).toBe('Show me a document')
  const label = await offered('Build a page for my bakery')
  // Pressing an option is the same as saying its label in the same conversation, so the id must
  // match the one that was offered the scene.
  const events = await say(String(label), { conversation: 'task-1' })
  const made = events.find(({ type }) => type === 'response.artifact_created')
  expect(existsSync(String(asRecord(made?.artifact).path))).toBe(true)
})

test.skipIf(process.platform !== 'linux')(
  'links to the hosted service’s own pages lead to its stand-in',
  async () => {
    const { url } = await startHosted()
    const folder = await temporaryFolder()
    const opened = join(folder, 'opened')
    // The system's own opener only says what it was given.
    const opener = `#!/bin/sh\nprintf %s "$1" > '${opened}'\n`
    writeFileSync(join(folder, 'xdg-open'), opener, { mode: 0o755 })
    // The folder stands first in PATH, so this xdg-open is found before the system's own.
    vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
    const { BRISEL_PLAYED_SITES } = prepareTrial(folder, { hostedUrl: url })
    vi.stubEnv('BRISEL_PLAYED_SITES', BRISEL_PLAYED_SITES)
    // Each call overwrites the file. The read needs openExternal to settle no sooner than the
    // opener has written, or it would meet the address of the call before.
    const open = async (address: string) => {
      await openExternal(address)
      return readFileSync(opened, 'utf8')
    }
    const page = await fetch(await open(`${BILLING_URL}?organization=1`), {
      headers: { Accept: 'text/html' },
    })
    expect(await page.text()).toContain('<h1>Billing</h1>')
    expect(await open(SUPPORT_URL)).toBe(`${url}/support`)
    const issue = '/nordlicht/issue/NOR-1'
    expect(await open(`https://linear.app${issue}`)).toBe(url + issue)
    // Near misses must pass unchanged: the support path on another host, another path on the issue
    // tracker's host, and an address that is no web page.
    for (const other of ['https://example.org/support', 'https://linear.app/other', 'mailto:a@b.c'])
      expect(await open(other)).toBe(other)
  },
)

// Windows lets few people make links.
const whereLinksAre = test.skipIf(process.platform === 'win32')

whereLinksAre(
  'a Mac finds the person’s keychain from a trial’s home, or is not asked for one',
  async () => {
    const [home, person] = [await temporaryFolder(), await temporaryFolder()]
    const place = join(home, 'Library/Keychains')
    const theirs = join(person, 'Library/Keychains')
    // Neither home has a keychain folder yet, so there is nothing to lead to.
    expect(leadToKeychain(home, person)).toBe(false)
    // The trial's home gets a real folder too, so the next call meets a place that is already
    // taken.
    for (const folder of [place, theirs]) mkdirSync(folder, { recursive: true })
    writeFileSync(join(theirs, 'login.keychain-db'), 'theirs')
    // The second round meets what the first left behind, and must come to the same end.
    for (const _start of ['first', 'second']) {
      expect(leadToKeychain(home, person)).toBe(true)
      expect(readFileSync(join(place, 'login.keychain-db'), 'utf8')).toBe('theirs')
    }
    // Keychains and one entry beside it. If the second start left something of its own, there
    // would be three.
    expect(readdirSync(join(home, 'Library'))).toHaveLength(2)
  },
)
