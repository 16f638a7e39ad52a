import { execFileSync } from 'node:child_process'
import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { type JourneyApp, journey } from './tools/app'

const FIELD = '.code-composer textarea'
const README = '# Ferry times\n\nNot committed yet.\n'

/** A repository with its own tests, and with work that nobody has committed. */
async function makeRepository(folder: string): Promise<void> {
  const git = (...words: readonly string[]) => execFileSync('git', words, { cwd: folder })
  const add = (name: string, text: string) => writeFile(join(folder, name), text)
  await mkdir(folder)
  await add('README.md', '# Ferry times\n')
  await add('package.json', '{ "scripts": { "test": "node --test" } }\n')
  await add('ferry.test.js', `require('node:test')('leaves on time', () => {})\n`)
  git('init', '--quiet')
  git('add', '.')
  git('-c', 'user.name=Mara', '-c', 'user.email=mara@example.com', 'commit', '-qm', 'First')
  await add('README.md', README)
}

/** The dialog of the system that asks for a folder. This one always answers the same. */
async function makeFolderDialog(bin: string, folder: string): Promise<void> {
  const dialog = join(bin, 'zenity')
  await mkdir(bin)
  await writeFile(dialog, `#!/bin/sh\necho '${folder}'\n`)
  await chmod(dialog, 0o755)
}

async function say(app: JourneyApp, text: string): Promise<void> {
  await app.click(FIELD)
  await app.type(text)
  await app.press('Enter')
}

test('people let an agent work on their code, watch over it, and find all as it was', async () => {
  const place = await mkdtemp(join(tmpdir(), 'brisel-code-'))
  onTestFinished(() => rm(place, { recursive: true, force: true, maxRetries: 5 }))
  const folder = join(place, 'ferry')
  await makeRepository(folder)
  await makeFolderDialog(join(place, 'bin'), folder)
  const options = {
    home: join(place, 'home'),
    env: {
      DISPLAY: process.env['DISPLAY'] ?? ':0',
      PATH: [join(place, 'bin'), process.env['PATH']].join(delimiter),
      // There must be time to say something meanwhile.
      BRISEL_AGENT_SPEED: '6',
    },
  }
  await mkdir(options.home)

  await journey('code-mode', { ...options, isSetUp: true }, async (app) => {
    await app.click('Code')
    await app.click('Choose a folder')
    await app.see('Worktree')
    await app.click('.code-new textarea')
    await app.type('Write notes for newcomers')
    await app.press('Enter')

    await app.see('Run this command?')
    await app.click('Deny')
    await app.see('How much should the notes tell?')
    await say(app, '/sample')
    await app.see('Queued')
    await app.click('Short')
    await app.click('Continue')
    await app.see('The project’s tests pass')

    // The message that waited. What is allowed always is asked once, and there are two runs.
    await app.click('Always allow')
    await app.see('and all tests pass.')

    await say(app, '/long')
    await app.see('PRACTICE-DIARY.md')
    await app.click(FIELD)
    await app.type('In verse')
    await app.click('How to deliver this message')
    await app.click('Steer')
    await app.click('Steer the current turn with this message')
    await app.see('Understood: “In verse”')
    await app.click(FIELD)
    await app.type('Half a thought')
  })

  await journey('code-mode-again', options, async (app) => {
    await app.click('Code')
    await app.see('Task paused.')
    await app.click('Reopen task')
    await app.see('Ready')
    await app.click('Brisel')
    await app.see('Model Router')
    await app.click('Code')
    await app.see('Write notes for newcomers')
    expect(await app.evaluate(`document.querySelector('${FIELD}').value`)).toBe('Half a thought')
  })
  expect(await readFile(join(folder, 'README.md'), 'utf8')).toBe(README)
  expect(execFileSync('git', ['status', '--short'], { cwd: folder }).toString()).toBe(
    ' M README.md\n',
  )
})
