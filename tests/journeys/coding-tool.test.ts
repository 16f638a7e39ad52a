// The coding tool of chat tasks: where it works, which talk it goes on with, and who ends it. Another program plays it.
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { startHosted, temporaryFolder } from './tools/hosted'

/** Signs the person in at once. */
const BROWSER = `#!${process.execPath}
const { origin, pathname, searchParams } = new URL(process.argv[2])
searchParams.set('account', 'mira')
fetch(origin + pathname, { method: 'POST', body: searchParams })
`

/**
 * With its output piped, Git's messages stay out of the test's own output. A failing command
 * throws, so callers needn't check anything.
 */
const git = (cwd: string, ...words: readonly string[]) =>
  execFileSync('git', words, { cwd, stdio: 'pipe' }).toString().trim()

/** What the page asks of the main process for one task. */
function taskIn(app: JourneyApp, id: string, projectPath: string) {
  // The task's id is put before the other values, and the list is spread in the page: keeping
  // "Row" for task one becomes keepCodingMessage(...["one","Row"]).
  const ask = <T>(name: string, ...values: readonly unknown[]) =>
    app.evaluate<T>(`vekkotron.${name}(...${JSON.stringify([id, ...values])})`)
  const start = async () => {
    // The message is empty because begin has handed it over beforehand. The same start can
    // therefore also take up a task again without saying anything new.
    const wish = { projectPath, message: '', model: 'a-model' }
    expect(await ask('startCodingTerminal', wish, 80, 24)).toEqual({ ok: true })
  }
  const isRunning = () => ask<boolean>('isCodingTerminalRunning')
  // A carriage return is what a terminal sends for Enter; without it the text would just stand in
  // the input line.
  const say = (text: string) => ask('sendCodingTerminalInput', `${text}\r`)
  return {
    start,
    isRunning,
    say,
    async begin(message: string) {
      // Has to come before the start, which brings no message of its own.
      await ask('keepCodingMessage', message)
      await start()
    },
    async leave() {
      await say('/exit')
      // The tool needs a moment to end after its command. Whoever calls leave can rely on it
      // having stopped.
      await expect.poll(isRunning).toBe(false)
    },
    kill: () => ask('killCodingTerminal'),
    remove: () => ask('removeCodingTask', projectPath),
  }
}

test('the coding tool keeps to its copy and its talk, and ends with the session', async () => {
  const home = await temporaryFolder()
  const { url, folder } = await startHosted()
  const notes = join(folder, 'notes')
  const tool = fileURLToPath(new URL('./tools/played-tool.mjs', import.meta.url))
  // The shell is replaced by the played tool instead of waiting beside it, so a signal to the
  // process reaches the tool itself. The notes file comes first, then the arguments the app gave.
  const program = `#!/bin/sh\nexec '${process.execPath}' '${tool}' '${notes}' "$@"\n`
  writeFileSync(join(folder, 'claude'), program, { mode: 0o755 })
  writeFileSync(join(folder, 'xdg-open'), BROWSER, { mode: 0o755 })
  // The folder stands first on the PATH, so the played tool and the played browser are found
  // before real ones of the same name.
  const env = { QUORL_API_HOST: url, PATH: folder + delimiter + process.env.PATH }
  // Until the tool has written something there is no file. An empty list then lets polling go on
  // instead of failing.
  const noted = () => (existsSync(notes) ? readFileSync(notes, 'utf8').trim().split('\n') : [])

  await journey('coding-tool', { home, env }, async (app) => {
    await app.click('Sign in')
    await app.click('Harbour Market')
    await app.click('Continue')
    await app.see('No tasks yet')

    const project = join(home, 'ferry')
    mkdirSync(project)
    // Files 0.txt to 1999.txt. Git is not set up here, as it is for the bare folder below, yet a
    // branch is read from this project later.
    for (let at = 0; at < 2000; at += 1) writeFileSync(join(project, `${at}.txt`), '')
    const [one, two] = [taskIn(app, 'one', project), taskIn(app, 'two', project)]
    const copy = join(project, '.claude-verdile/tasks/one')
    // Both tasks start at the same moment in one project, and each must still get a folder of its
    // own.
    await Promise.all([one.begin('Row'), two.begin('Sail')])
    await expect.poll(noted).toContain(`${copy}: Row`)
    await expect.poll(noted).toContain(`${join(copy, '../two')}: Sail`)

    // Its copy is made again, and its talk goes on.
    await one.say('Commit')
    await expect.poll(noted).toContain(`${copy}: Commit`)
    // The tool must have stopped before its working folder is deleted under it.
    await one.leave()
    rmSync(copy, { recursive: true })
    await one.start()
    await expect.poll(noted).toContain(`${copy}: goes on after Row, Commit`)
    // The folder was deleted as a whole, so this file can be there only because the new copy
    // brought it back.
    expect(existsSync(join(copy, 'made.txt'))).toBe(true)
    await one.remove()
    // Removing the task must leave its branch, and with it the committed work, in the project.
    expect(git(project, 'log', '-1', '--format=%s', 'claude/one')).toBe('Work')

    // Ended before it had heard anything.
    const three = taskIn(app, 'three', project)
    await three.begin('Swim')
    await three.kill()
    await three.start()
    // This start brings an empty message, so the words must come from what was kept before the
    // tool was ended.
    await expect.poll(noted).toContain(`${join(copy, '../three')}: Swim`)

    // Without a commit there is no copy, and the latest talk can be another task's.
    const bare = join(home, 'bare')
    mkdirSync(bare)
    // A repository without a first commit has nothing to check out elsewhere, so both tasks work
    // in this folder itself.
    git(bare, 'init', '--quiet')
    const [four, five] = [taskIn(app, 'four', bare), taskIn(app, 'five', bare)]
    await four.begin('Dive')
    await expect.poll(noted).toContain(`${bare}: Dive`)
    await four.leave()
    await five.begin('Wade')
    await expect.poll(noted).toContain(`${bare}: Wade`)
    await four.start()
    const there = () => noted().filter((line) => line.startsWith(`${bare}:`))
    await expect.poll(there).toHaveLength(5)
    // Task four starts last, after five has talked in the same folder. It must begin anew rather
    // than go on after "Wade".
    expect(there().at(-1)).toBe(`${bare}: begins`)

    // It has the key of the one who leaves.
    await app.click('.user-menu')
    await app.click('Logout')
    await app.click('Sign out')
    await app.see('Get started')
    // Task one is left out, as it has been removed. There is no polling: once the start page
    // shows, the tools must have ended already.
    for (const task of [two, three, four, five]) expect(await task.isRunning()).toBe(false)
  })
})
