/*
 * Plays a person who lets an agent work in a repository with uncommitted changes, first with the
 * built-in practice answers and then with a scripted model that errs. Both starts of the app share
 * one home folder, so the second must find the paused task and the unsent draft of the first. A
 * played folder dialog, put first on the PATH, leads the app to the repository. In between, a
 * faulty module is committed for the second agent to repair. At the end the person's own folder
 * must be as it was.
 */
import { execFileSync } from 'node:child_process'
import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import {
  calls,
  finish,
  piece,
  says,
  startTestProvider,
} from '../../local-server/models/test-provider'
import { accessFaults } from './tools/accessibility'
import { type JourneyApp, journey } from './tools/app'

/**
 * This selector is also pasted between single quotes into a script for the page, so it must not
 * contain a single quote itself.
 */
const FIELD = '.code-composer textarea'
/**
 * The uncommitted text. The end of the test compares the file with it character by character.
 */
const README = '# Ferry times\n\nNot committed yet.\n'

function commitAs(folder: string, message: string, ...files: readonly string[]): void {
  const git = (...words: readonly string[]) => execFileSync('git', words, { cwd: folder })
  // Just the named files are staged. That lets a fault be committed later while the changed
  // README.md stays uncommitted.
  git('add', ...files)
  // The identity is given for this one command, so the commit works on a machine where Git has
  // none configured.
  git('-c', 'user.name=Mara', '-c', 'user.email=mara@example.com', 'commit', '-qm', message)
}

/** A repository with its own tests, and with work that nobody has committed. */
async function makeRepository(folder: string): Promise<void> {
  const add = (name: string, text: string) => writeFile(join(folder, name), text)
  await mkdir(folder)
  await add('README.md', '# Ferry times\n')
  await add('package.json', '{ "scripts": { "test": "node --test" } }\n')
  await add('ferry.test.js', `require('node:test')('leaves on time', () => {})\n`)
  execFileSync('git', ['init', '--quiet'], { cwd: folder })
  commitAs(folder, 'First', '.')
  // Written after the commit, over the committed text. From here on Git reports README.md as
  // modified, which the final status check relies on.
  await add('README.md', README)
}

/** Two ferries take twice as many people, but not here. */
async function plantFault(folder: string): Promise<void> {
  // For 2 ferries this gives 2 + 60 = 62, while the test beside it wants 120. The scripted edit to
  // a multiplication gives 2 * 60 = 120.
  await writeFile(join(folder, 'seats.js'), 'module.exports = (ferries) => ferries + 60\n')
  await writeFile(
    join(folder, 'seats.test.js'),
    `require('node:assert').equal(require('./seats.js')(2), 120)\n`,
  )
  // Committed, so that neither file turns up in the status at the end, where README.md must stand
  // alone.
  commitAs(folder, 'Count seats', 'seats.js', 'seats.test.js')
}

/** Two at once: their cards stand at the same place. */
const BOTH = ['rm first.txt', 'rm second.txt'].map((command, index) => ({
  index,
  id: command,
  function: { name: 'run', arguments: JSON.stringify({ command }) },
}))

/** What a model does that makes every mistake on its way. */
const MISTAKES = [
  calls('bash', { command: 'ls' }),
  { status: 503, body: {} },
  calls('run', { command: 'rm seats.test.js' }),
  calls('ask', { question: 'How many seats has a ferry?', options: ['60', '80'] }),
  [piece({ tool_calls: BOTH }), ...finish('tool_calls')],
  calls('run', { command: 'node --version' }),
  calls('run', { command: 'node --version' }),
  calls('edit', { path: 'seats.js', old: 'boats', new: 'ferries' }),
  calls('edit', { path: 'seats.js', old: 'ferries + 60', new: 'ferries * 60' }),
  says('All done!'),
  calls('run', { command: 'npm test' }),
  says('Two ferries have 120 seats now.'),
]

/** The dialog of the system that asks for a folder. This one always answers the same. */
async function makeFolderDialog(bin: string, folder: string): Promise<void> {
  const dialog = join(bin, 'zenity')
  await mkdir(bin)
  // Whatever arguments the script gets, it prints the same folder. The path stands in single
  // quotes for the shell, so it must not contain one.
  await writeFile(dialog, `#!/bin/sh\necho '${folder}'\n`)
  // A newly written file can't be executed; without this step the app could not start it as a
  // program.
  await chmod(dialog, 0o755)
}

async function say(app: JourneyApp, text: string): Promise<void> {
  await app.click(FIELD)
  await app.type(text)
  await app.press('Enter')
}

/**
 * The label counts before the text. An element without a label gives null there, and its text is
 * taken instead.
 */
const FOCUS = `document.activeElement.ariaLabel ?? document.activeElement.textContent`

/**
 * Leading white space is cut off, so that a pattern can be anchored to the first word that is read
 * out.
 */
const HEARD = `document.querySelector('.xterm [aria-live]').textContent.trimStart()`

/** Reads what has changed, and writes in a terminal: all keys but one combination belong to that. */
async function lookIntoPanels(app: JourneyApp): Promise<void> {
  await app.click('[data-twin=code-review]')
  await app.see('Deliver')
  await app.press('Escape')
  await app.notSee('Deliver')
  // Back to the button that was pressed.
  for (const key of ['Tab', 'Shift+Tab', 'Enter']) await app.press(key)
  // Polled, because the focus may move a moment after the key press that opens the panel.
  await expect.poll(() => app.evaluate(FOCUS)).toMatch(/^Changes/)
  await app.click('[data-twin=code-terminal]')
  await app.see('Stop terminal')
  await app.see('Ctrl+Shift+L leads out of the terminal')
  expect(await accessFaults(app)).toEqual([])
  // Both keys would normally leave or close something. Here they must go to the terminal, so the
  // focus has to be where it was.
  await app.press('Shift+Tab')
  await app.press('Escape')
  expect(await app.evaluate(FOCUS)).toBe('Terminal output')
  // The one combination that the terminal gives up. After it, Tab moves the focus again instead of
  // being typed.
  await app.press('Control+Shift+l')
  await app.press('Tab')
  expect(await app.evaluate(FOCUS)).toBe('Read output aloud')
  await app.press('Enter')
  await app.press('Shift+Tab')
  await app.press('Backspace')
  // Goes through the string character by character, the space included, as a person would press
  // the keys.
  for (const key of 'echo hi') await app.press(key)
  await app.press('Enter')
  await app.see('.xterm [aria-live]')
  // The anchor tells the output from the command: text beginning with "echo hi" doesn't match,
  // "hi" followed by white space does.
  await expect.poll(() => app.evaluate(HEARD)).toMatch(/^hi\s/)
  await app.press('Tab')
  expect(await app.evaluate(FOCUS)).toBe('Terminal output')
  // The way out works backwards, too: after the same combination, Shift+Tab reaches the button
  // that hides the panel.
  await app.press('Control+Shift+l')
  await app.press('Shift+Tab')
  await expect.poll(() => app.evaluate(FOCUS)).toBe('Hide terminal panel')
  await app.press('Enter')
  await app.click('[data-twin=code-review]')
}

/** Two starts of the app, an agent that waits for people, and a real test run. */
const LIMITS = { timeout: 600_000 }

test(
  'people let an agent work on their code, watch over it, and find all as it was',
  LIMITS,
  async () => {
    const place = await mkdtemp(join(tmpdir(), 'brisel-code-'))
    // Registered before anything is put into the folder, so it is removed even if a later step
    // fails. The retries help where a process that is just ending still holds a file.
    onTestFinished(() => rm(place, { recursive: true, force: true, maxRetries: 5 }))
    const folder = join(place, 'ferry')
    await makeRepository(folder)
    await makeFolderDialog(join(place, 'bin'), folder)
    // Both starts get these same options. The shared home is what carries tasks and drafts from
    // the first to the second.
    const options = {
      home: join(place, 'home'),
      env: {
        DISPLAY: process.env['DISPLAY'] ?? ':0',
        PATH: [join(place, 'bin'), process.env['PATH']].join(delimiter),
        // There must be time to say something meanwhile.
        BRISEL_AGENT_SPEED: '2',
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
      expect(await accessFaults(app)).toEqual([])
      await app.click('Deny')
      await app.see('How much should the notes tell?')
      expect(await accessFaults(app)).toEqual([])
      // Sent while the agent's question is still open. It must wait as queued until that turn has
      // ended, and is worked on afterwards.
      await say(app, '/sample')
      await app.see('Queued')
      await app.click('Short')
      await app.click('Continue')
      await app.see('> node --test')
      await app.click('Allow once')
      await app.see('The project’s tests pass')

      // The message that waited. What is allowed always is asked once, and there are two runs.
      await app.click('Always allow')
      await app.see('and all tests pass.')
      await lookIntoPanels(app)

      await say(app, '/long')
      await app.see('PRACTICE-DIARY.md')
      await app.click(FIELD)
      await app.type('In verse')
      await app.click('How to deliver this message')
      await app.click('Steer')
      // Unlike the queued message before, this one goes into the running turn, and the answer must
      // quote it.
      await app.click('Steer the current turn with this message')
      await app.see('Understood: “In verse”')
      await app.click(FIELD)
      // Typed but never sent. The second start looks for exactly these words in the field.
      await app.type('Half a thought')
    })

    // Done between the two starts, so the first agent never meets the fault.
    await plantFault(folder)
    // The answers are listed in the order in which the steps below meet them. An extra or missing
    // request would shift all that follow.
    const { url: ownModel } = await startTestProvider(MISTAKES, ['small-model'])
    await journey('code-mode-again', { ...options, ownModel }, async (app) => {
      await app.click('Code')
      await app.see('Task paused.')
      await app.click('Reopen task')
      await app.see('Ready')
      await app.click('Brisel')
      await app.see('Scheduled Tasks')
      await app.click('Code')
      await app.see('Write notes for newcomers')
      // The draft has outlived the end of the app and a visit to its other part.
      expect(await app.evaluate(`document.querySelector('${FIELD}').value`)).toBe('Half a thought')

      await app.click('New code task')
      await app.see('Codex')
      await app.click('.code-new textarea')
      await app.type('The seats are counted wrong')
      await app.press('Enter')
      await app.see('rm seats.test.js')
      await app.click('Deny')
      await app.click('60')
      await app.click('Continue')
      // Without an open question there is no such element, and the optional access gives undefined
      // instead of an error. Polling can go on until the card is there.
      const asked = () => app.evaluate(`document.querySelector('.decision-detail')?.textContent`)
      await expect.poll(asked).toBe('rm first.txt')
      await app.click('Allow once')
      await expect.poll(asked).toBe('rm second.txt')
      // Nobody has read it by then.
      await app.clickAgain()
      // The repeated click falls where the first card had its button. It must not count as consent
      // to the second command, which has just taken that place.
      expect(await asked()).toBe('rm second.txt')
      await app.click('Allow once')
      await app.see('node --version')
      // The script runs this command twice in a row. One answer has to cover both, so the next
      // question is about the test run.
      await app.click('Always allow')
      await app.see('> node --test')
      await app.click('Allow once')
      await app.see('Two ferries have 120 seats now.')
      await app.see('seats.js')
      // The page is lost after the work is done. The answer must come back from what was kept
      // outside of it.
      await app.crashPage()
      await app.see('Two ferries have 120 seats now.')
    })
    expect(await readFile(join(folder, 'README.md'), 'utf8')).toBe(README)
    // The space before the M means changed but not staged. No other line may appear, so the
    // agent's repair of seats.js has not touched this folder.
    expect(execFileSync('git', ['status', '--short'], { cwd: folder }).toString()).toBe(
      ' M README.md\n',
    )
  },
)
