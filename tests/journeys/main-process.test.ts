// The half of the app that owns the window, the secrets and the server, as its page and the system see it.
import { execFile, spawn } from 'node:child_process'
import {
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer as createHttpServer } from 'node:http'
import { type AddressInfo, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { fakeServer } from '../../main/server/launch/fixtures/trial'
import { findPortHolders } from '../../main/server/launch/port-holders'
import { prepareTrial } from '../../scripts/trial.mjs'
import type { InstallStep, ServerDiagnostics } from '../../shared/ipc-records'
import { freePort, journey, type JourneyApp } from './tools/app'
import { startHosted, temporaryFolder } from './tools/hosted'

const launcher = join(import.meta.dirname, '../../bin/brisel')
const KEY = 'sk-journey-secret'
/**
 * The place to write may be a plain text field or an editable element; both are accepted.
 */
const COMPOSER = '.composer-frame textarea, .composer-frame [contenteditable]'
/** The form of every value that opens the server. */
const LAUNCH_SECRET = /\b[0-9a-f]{64}\b/

/**
 * Shared by several tests that build on one another: the first installs the server here, and
 * misbehave needs that installed program. Their order therefore matters.
 */
let home: string
beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'brisel-main-'))
})
afterAll(() => rm(home, { recursive: true, force: true, maxRetries: 5 }))

interface Program {
  readonly command: string
  readonly environment: string
}

/** What the system tells anybody about the programs that the app has started. */
function programs(): readonly Program[] {
  // Where the system has no /proc the list stays empty, and the checks that build on it have
  // nothing to look at.
  if (!existsSync('/proc')) return []
  return readdirSync('/proc').flatMap((pid) => {
    try {
      const environment = readFileSync(`/proc/${pid}/environ`, 'utf8')
      // A program is known as one of the app's by the path of this home in its environment. The
      // test's own process is left out.
      if (Number(pid) === process.pid || !environment.includes(home)) return []
      return [{ command: readFileSync(`/proc/${pid}/cmdline`, 'utf8'), environment }]
    } catch {
      // Entries that are no processes, processes that have just ended and those of other users
      // cannot be read; they are passed over.
      return []
    }
  })
}

/** All that was written for people or support to read. */
const logFiles = () =>
  readdirSync(home, { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.log(\.\d+)?$/.test(name) && !name.includes('/browser/'))
    .map((name) => readFileSync(join(home, name), 'utf8'))

/**
 * Half-written files, locks and the marks that Chromium sets on a profile in use: after an orderly
 * end none of them may be left.
 */
const unfinishedFiles = () =>
  readdirSync(home, { recursive: true, encoding: 'utf8' }).filter((name) =>
    /\.tmp-|\.lock$|Singleton/.test(name),
  )

/** Lets the installed server fail in this way, and answers how to put the sound one back. */
function misbehave(folder: string, mode: string): () => void {
  const program = join(folder, 'brisel/uv/bin/brisel-server')
  // Keeps what is there at this moment, which need not be the sound server. After two calls in a
  // row only the function from the first puts the sound one back; the second would bring back the
  // first failure.
  const before = readFileSync(program, 'utf8')
  // With exec the server takes the place of the shell, so the process that the app started is the
  // server itself.
  const command = `FAKE_SERVER=${mode} exec "${process.execPath}" "${fakeServer}"`
  writeFileSync(program, `#!/bin/sh\n${command}\n`)
  return () => writeFileSync(program, before)
}

async function expectNothingLeft(): Promise<void> {
  // Programs may need a moment to end, so they are polled. The files are looked at once, when no
  // program is left that could still remove them.
  await expect.poll(() => programs().map(({ command }) => command)).toEqual([])
  expect(unfinishedFiles()).toEqual([])
}

test('a fresh home gets its server, keeps a key and gives none away', async () => {
  await journey('main process', { home, env: { LOG_LEVEL: 'DEBUG' } }, async (app) => {
    const ask = <T>(source: string) => app.evaluate<T>(`(async () => ${source})()`)
    expect(await ask('vekkotron.checkInstall()')).toMatchObject({ vekkoInstalled: false })
    expect(await ask('vekkotron.awaitBootReady()')).toEqual({ ready: true })
    // The listener has to be there before the installation starts. It keeps the latest list of
    // steps in the page, where the test fetches it afterwards.
    await ask('void vekkotron.onInstallProgress((steps) => (globalThis.seen = steps))')
    expect(await ask('vekkotron.startInstall()')).toBe(true)
    const steps = await ask<readonly InstallStep[]>('seen')
    // The set must hold "done" and nothing else, so an empty list of steps fails as well as an
    // unfinished one.
    expect(new Set(steps.map(({ status }) => status))).toEqual(new Set(['done']))

    // The doubled backslash reaches the page as a line break within the string, so two settings
    // are saved at once.
    await ask(`vekkotron.saveSettings('VEKKO_TERMS_CONSENT=true\\nVEKKO_ANTHROPIC_API_KEY=${KEY}')`)
    expect(await ask('vekkotron.checkConfigured()')).toMatchObject({ configured: true })
    const settings = 'fetch(`http://127.0.0.1:${vekkotron.serverPort}/api/v1/settings/`)'
    expect(await ask(`${settings}.then(({ status }) => status)`)).toBe(200)
    expect(await ask('vekkotron.restartServer()')).toMatchObject({ ok: true })
    expect(await ask(`${settings}.then(({ status }) => status)`)).toBe(200)

    // Proves that there are logs and that they were read; without this the search for secrets
    // below could pass on nothing.
    expect(logFiles().join()).toContain('on port')
    // Puts together whatever others could read: the app's output, its log files, and the command
    // lines and environments of its programs. Neither the key nor a value in the form of the
    // launch secret may be in it.
    const told = [app.log(), ...logFiles(), ...programs().flatMap(Object.values)].join('\n')
    // The same proof for the environments, which only Linux shows in this way.
    if (process.platform === 'linux') expect(told).toContain('BRISEL_SERVER_OWNER=')
    expect(told).not.toContain(KEY)
    expect(told).not.toMatch(LAUNCH_SECRET)
    expect(await app.quit()).toBe(0)
    await expectNothingLeft()
  })
})

const occupy = (port: number): Promise<Server> =>
  new Promise((resolve, reject) => {
    // Whoever connects is cut off at once, so the port is taken but gives no answer.
    const other = createServer((socket) => socket.destroy())
    other.once('error', reject)
    other.listen(port, '127.0.0.1', () => resolve(other))
  })

/** Presses the button for as long as it is there: the app tries again by itself, too, and may be quicker. */
const startUntil = (app: JourneyApp, told: string) =>
  expect
    .poll(() =>
      app.evaluate<boolean>(`(() => {
        const buttons = [...document.querySelectorAll('button')]
        if (document.body.innerText.includes(${JSON.stringify(told)})) return true
        buttons.find(({ textContent }) => textContent === 'Start backend')?.click()
        return false
      })()`),
    )
    .toBe(true)

test('a server that cannot run says why, and the next try works', async () => {
  // Of the functions that misbehave returns in this test, only this one is kept, since it alone
  // holds the sound server. The later calls just change the way of failing.
  const restore = misbehave(home, 'refuse')
  await journey('server trouble', { home }, async (app) => {
    const showStatus = () => app.click('Backend status — click for details')
    await showStatus()
    await app.see('brisel-server: the hand-off line is malformed')
    misbehave(home, 'old')
    await startUntil(app, 'too old for this version')
    misbehave(home, 'wrong-proof')
    await startUntil(app, 'did not prove it was started by this app')

    const told = await app.evaluate<ServerDiagnostics>('vekkotron.serverDiagnostics()')
    const port = told.port ?? 0
    // The app tries again by itself and may hold the port for a moment, so taking it is repeated
    // until it works.
    const other = await vi.waitFor(() => occupy(port))
    // The server is sound again while the port is still taken, so the port is the one trouble left
    // to be told. Its holder is this test, whose process number the message must name.
    restore()
    await startUntil(app, `Process ${process.pid} is holding port ${port}.`)
    await new Promise((resolve) => other.close(resolve))
    await startUntil(app, 'backend is running')
    await app.click('Close')

    const write = async (message: string) => {
      await app.click(COMPOSER)
      await app.type(message)
      await app.press('Enter')
    }
    await write('/scenario hello')
    await app.see('Hello! I looked into your project')
    // The next start has to fail before the running server is killed; otherwise the app could
    // bring it back before the message is sent.
    misbehave(home, 'refuse')
    for (const pid of await findPortHolders(port)) process.kill(pid, 'SIGKILL')
    await write('Yes, please')
    await showStatus()
    restore()
    await startUntil(app, 'backend is running')
    // The conversation must come back after a reload and also after a crash of the page, though
    // the server was killed in between.
    await app.reload()
    await app.click('[data-task-row]')
    await app.see('Hello! I looked into your project')
    await app.crashPage()
    await app.see('Hello! I looked into your project')
    // SIGKILL leaves the app no time to tidy up, so its programs have to end by themselves. Files
    // are not looked at here.
    await app.kill('SIGKILL')
    await expect.poll(programs).toEqual([])
  })
})

test('seven tasks at work leave the way to the server free', async () => {
  // None of them ends before the question is answered.
  await journey('many tasks', { home, env: { BRISEL_AGENT_SPEED: '0.05' } }, async (app) => {
    // Browsers open at most six connections to one host over HTTP/1.1. Seven tasks that each kept
    // one would leave none for the question below.
    for (let task = 1; task <= 7; task += 1) {
      await app.press('Control+n')
      await app.see('Create slides')
      await app.click(COMPOSER)
      await app.type(`/scenario research ${task}`)
      await app.press('Enter')
      await app.see('Working for')
    }
    const settings = 'fetch(`http://127.0.0.1:${vekkotron.serverPort}/api/v1/settings/`)'
    const tooLate = 'new Promise((resolve) => setTimeout(resolve, 30000, "too late"))'
    // A request that finds no way would wait on and on; the race turns that into the answer "too
    // late" after 30 seconds.
    const answer = `Promise.race([${settings}.then(({ status }) => status), ${tooLate}])`
    expect(await app.evaluate(answer)).toBe(200)
  })
})

test('who is signed in stays so and learns why the server does not run', async () => {
  const { url, folder } = await startHosted()
  // Stands in for the person's browser: it takes the address that the app opens, adds an account
  // to its query and sends it back as a form.
  const browser = `#!${process.execPath}
    const { origin, pathname } = new URL(process.argv[2])
    const body = new URL(process.argv[2]).searchParams
    body.set('account', 'mira')
    fetch(origin + pathname, { method: 'POST', body })`
  writeFileSync(join(folder, 'xdg-open'), browser, { mode: 0o755 })
  // The folder comes first in the path, so the app finds this xdg-open before that of the system.
  const env = { QUORL_API_HOST: url, PATH: folder + delimiter + process.env.PATH }
  // Both journeys use this home. The first signs in and gets a server; the second starts with the
  // account kept but the server broken, and must reach the status without signing in again.
  const own = await temporaryFolder()
  await journey('signed in', { home: own, env }, async (app) => {
    await app.click('Sign in')
    await app.see('Choose an organization')
    await app.click('Continue')
    await app.see('Create slides')
  })
  misbehave(own, 'refuse')
  await journey('signed in without a server', { home: own, env }, async (app) => {
    await app.click('Backend status — click for details')
    await app.see('brisel-server: the hand-off line is malformed')
  })
})

test('a machine that keeps nothing gets a window that says so', async () => {
  // A file stands where the folders should go, so nothing can be made beneath it. Unlike missing
  // rights, this stops root as well.
  const file = join(home, 'file')
  writeFileSync(file, '')
  const env = { BRISEL_DEV_HOME: join(file, 'brisel'), XDG_CONFIG_HOME: join(file, 'config') }
  await journey('nothing can be kept', { env }, async (app) => {
    await app.click('Continue without an account →')
    // The error is turned into text within the page, so that it comes back as a value that can be
    // compared.
    expect(await app.evaluate(`vekkotron.saveSettings('A=1').catch(String)`)).toContain('ENOTDIR')
    expect(await app.quit()).toBe(0)
  })
})

/** What the app tells of its start, in this order or nearly so. */
const MOMENTS = [
  'boot_modules_loaded',
  'boot_account_data_root',
  'boot_channel_consistency',
  'boot_app_ready',
  'boot_default_project',
  'server_build_kind_data_home',
  'brisel-server 0.26',
  'server_healthy_on_port_after_ms',
  'server_running_on_http_127_0_0_1',
  'main_loading_renderer_from',
]

test('ten starts, each ended at another moment, leave nothing behind', async () => {
  for (const [run, moment] of MOMENTS.entries()) {
    // Each run gets a free port of its own, so a start does not depend on the port of the one
    // before.
    const environment = prepareTrial(home, { serverPort: await freePort() })
    const app = spawn(process.execPath, [launcher], {
      env: { ...environment, BRISEL_HEADLESS: '1', LOG_LEVEL: 'DEBUG' },
    })
    const ended = new Promise((resolve) => app.on('exit', resolve))
    let printed = ''
    const cameSoFar = new Promise<void>((resolve) => {
      app.stdout.on('data', (text) => {
        // Output comes in pieces that may cut a word in two, so the search goes through all that
        // has come so far.
        printed += String(text)
        if (printed.includes(moment)) resolve()
      })
    })
    // An app that ends before its moment comes must not leave the test waiting; the next line then
    // fails and shows what was printed.
    await Promise.race([cameSoFar, ended])
    expect(printed).toContain(moment)
    // The two signals take turns, so both ways of asking the app to end are tried at several
    // moments.
    const signal = run % 2 === 0 ? 'SIGTERM' : 'SIGINT'
    app.kill(signal)
    await wait(20)
    // Asking twice must not cut the first short.
    app.kill(signal)
    await ended
    await expectNothingLeft()
  }
})

// Elsewhere it says so in a dialog, which nobody would close.
const onLinux = test.runIf(process.platform === 'linux')

onLinux('a build that is put together wrongly says so and ends', async () => {
  // Both displays are taken out of the environment, so the message has to go to the error output,
  // where the test can read it.
  const { DISPLAY: _, WAYLAND_DISPLAY: _too, ...env } = prepareTrial(home)
  const start = promisify(execFile)(process.execPath, [launcher], {
    env: { ...env, BRISEL_BUILD_KIND: 'beta' },
  })
  // The promise rejects because the program ends with a code other than 0, and the error carries
  // that code together with the output.
  await expect(start).rejects.toMatchObject({
    code: 1,
    stderr: expect.stringContaining('Brisel cannot start\n[channels] invalid build kind "beta"'),
  })
})

test('a checked page opens no page of another program, and its check removes nobody else’s folders', async () => {
  // Collects every address that reaches the other program. It must stay empty to the end.
  const asked: string[] = []
  const program = createHttpServer(({ url = '' }, response) => {
    asked.push(url)
    response.end()
  })
  const port = await new Promise<number>((resolve) => {
    program.listen(0, '127.0.0.1', () => resolve((program.address() as AddressInfo).port))
  })
  const page = join(home, 'leaves.html')
  // The page tries two ways out as soon as it loads: one form is sent into a frame, the other
  // would replace the page itself.
  writeFileSync(
    page,
    `<h1>Hi</h1><iframe name="within"></iframe><form method="post" target="within" action="http://127.0.0.1:${port}/frame"></form>
    <form method="post" action="http://127.0.0.1:${port}/page"></form><script>for (const form of document.forms) form.submit()</script>`,
  )
  // Two folders with the beginning of a name that the check clears away, dated back a day so that
  // they look left over. As root the second is given to another user and must stay; without root
  // both belong to the same user and both must go.
  const [left, foreign] = [1, 2].map(() => mkdtempSync(join(tmpdir(), 'brisel-html-lint-')))
  const yesterday = new Date(Date.now() - 86_400_000)
  for (const folder of [left, foreign]) utimesSync(folder ?? '', yesterday, yesterday)
  const isRoot = process.getuid?.() === 0
  if (isRoot) chownSync(foreign ?? '', 4321, 4321)
  const { stdout } = await promisify(execFile)(process.execPath, [launcher], {
    env: { ...process.env, VEKKO_HTML_LINT_TARGET: page },
  })
  program.close()
  expect(stdout).toContain('"emptyPage":false')
  expect(asked).toEqual([])
  expect(existsSync(left ?? '')).toBe(false)
  // Only root can make somebody else's.
  expect(existsSync(foreign ?? '')).toBe(isRoot)
  await rm(foreign ?? '', { recursive: true, force: true })
})

test('the launcher checks a single page and tells what it complained of', async () => {
  const page = join(home, 'page')
  mkdirSync(page)
  // The space in the name tests that the path survives its way into an address. The page complains
  // in three ways: a script that is not there, a request whose status it logs as an error, and a
  // function that does not exist.
  writeFileSync(
    join(page, 'a b.html'),
    `<title>x</title><h1>Hi</h1><script src="none.js"></script><script>
      fetch('https://example.com/', { method: 'PUT', credentials: 'include', body: '{}' })
        .then((r) => console.error('sent', r.status))
      undefinedFunction()
    </script>`,
  )
  const { stdout } = await promisify(execFile)(process.execPath, [launcher], {
    env: { ...process.env, VEKKO_HTML_LINT_TARGET: join(page, 'a b.html') },
  })
  // The pattern spans the whole output, so anything printed before or after the result makes it
  // fail.
  const [, block] = /^RESULT_JSON_START\n(.*)\nRESULT_JSON_END\n$/.exec(stdout) ?? []
  // Without a match an empty object is compared, which fails with a readable difference instead of
  // an error from the parser.
  const result = JSON.parse(block ?? '{}') as { readonly consoleErrors: { message: string }[] }
  // Lists must agree in length, so the missing script is the one failed request; the PUT must not
  // be among them.
  expect(result).toMatchObject({
    failedRequests: [{ url: 'brisel-lint://artifact/none.js', error: 'HTTP 404' }],
    crashed: false,
    crashDetails: null,
    emptyPage: false,
  })
  const messages = result.consoleErrors.map(({ message }) => message)
  expect(messages).toContain('Uncaught ReferenceError: undefinedFunction is not defined')
  expect(messages).toContain('sent 200')
})

test('the check of a page that stands still says so', async () => {
  const page = join(home, 'endless.html')
  // The loop begins 300 ms after the page is there, so the check meets a page that could first be
  // loaded and then stands still.
  writeFileSync(page, '<h1>Hi</h1><script>setTimeout(() => { for (;;); }, 300)</script>')
  const { stdout } = await promisify(execFile)(process.execPath, [launcher], {
    env: { ...process.env, VEKKO_HTML_LINT_TARGET: page },
  })
  expect(stdout).toContain('one of its scripts never comes to its end')
})
