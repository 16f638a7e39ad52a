// The half of the app that owns the window, the secrets and the server, as its page and the system see it.
import { execFile, spawn } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { prepareTrial } from '../../scripts/trial.mjs'
import type { InstallStep } from '../../shared/ipc-records'
import { freePort, startApp } from './tools/app'

const launcher = join(import.meta.dirname, '../../bin/brisel')
const KEY = 'sk-journey-secret'
/** The form of every value that opens the server. */
const LAUNCH_SECRET = /\b[0-9a-f]{64}\b/

let home: string
beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'brisel-main-'))
})
afterAll(() => rm(home, { recursive: true, force: true, maxRetries: 5 }))

/** What the system tells anybody about the programs that the app has started. */
function programs(): readonly string[] {
  if (!existsSync('/proc')) return []
  return readdirSync('/proc').flatMap((pid) => {
    try {
      const environment = readFileSync(`/proc/${pid}/environ`, 'utf8')
      if (Number(pid) === process.pid || !environment.includes(home)) return []
      return [`${readFileSync(`/proc/${pid}/cmdline`, 'utf8')}\n${environment}`]
    } catch {
      return []
    }
  })
}

const unfinishedFiles = () =>
  readdirSync(home, { recursive: true, encoding: 'utf8' }).filter((name) =>
    /\.tmp-|\.lock$|Singleton/.test(name),
  )

async function expectNothingLeft(): Promise<void> {
  await expect.poll(programs, { timeout: 2000 }).toEqual([])
  expect(unfinishedFiles()).toEqual([])
}

test('a fresh home gets its server, keeps a key and gives none away', async () => {
  const app = await startApp({ home, env: { LOG_LEVEL: 'DEBUG' } })
  const ask = <T>(source: string) => app.evaluate<T>(`(async () => ${source})()`)
  expect(await ask('vekkotron.checkInstall()')).toMatchObject({ vekkoInstalled: false })
  expect(await ask('vekkotron.awaitBootReady()')).toEqual({ ready: true })
  await ask('void vekkotron.onInstallProgress((steps) => (globalThis.seen = steps))')
  expect(await ask('vekkotron.startInstall()')).toBe(true)
  const steps = await ask<readonly InstallStep[]>('seen')
  expect(new Set(steps.map(({ status }) => status))).toEqual(new Set(['done']))

  await ask(`vekkotron.saveSettings('VEKKO_TERMS_CONSENT=true\\nVEKKO_ANTHROPIC_API_KEY=${KEY}')`)
  expect(await ask('vekkotron.checkConfigured()')).toMatchObject({ configured: true })
  const settings = 'fetch(`http://127.0.0.1:${vekkotron.serverPort}/api/v1/settings/`)'
  expect(await ask(`${settings}.then(({ status }) => status)`)).toBe(200)
  expect(await ask('vekkotron.restartServer()')).toMatchObject({ ok: true })
  expect(await ask(`${settings}.then(({ status }) => status)`)).toBe(200)

  const told = [app.log(), ...programs()].join('\n')
  if (process.platform === 'linux') expect(told).toContain('BRISEL_SERVER_OWNER=')
  expect(told).not.toContain(KEY)
  expect(told).not.toMatch(LAUNCH_SECRET)
  expect(await app.quit()).toBe(0)
  await expectNothingLeft()
})

test('a quit in the middle of any step of a start leaves nothing behind', async () => {
  for (const [run, ms] of [350, 600, 850, 1100, 1500, 2200].entries()) {
    const app = spawn(process.execPath, [launcher], {
      env: { ...prepareTrial(home, { serverPort: await freePort() }), BRISEL_HEADLESS: '1' },
      stdio: 'ignore',
    })
    const ended = new Promise((resolve) => app.on('exit', resolve))
    await wait(ms)
    const signal = run % 2 === 0 ? 'SIGTERM' : 'SIGINT'
    app.kill(signal)
    await wait(20)
    // Asking twice must not cut the first short.
    app.kill(signal)
    await ended
    await expectNothingLeft()
  }
})

test('the launcher checks a single page and tells what it complained of', async () => {
  const page = join(home, 'page')
  mkdirSync(page)
  writeFileSync(
    join(page, 'a b.html'),
    `<title>x</title><h1>Hi</h1><img src="none.png"><script>
      fetch('https://example.com/', { method: 'POST' }).then((r) => console.error('sent', r.status))
      undefinedFunction()
    </script>`,
  )
  const { stdout } = await promisify(execFile)(process.execPath, [launcher], {
    env: { ...process.env, VEKKO_HTML_LINT_TARGET: join(page, 'a b.html') },
  })
  const [, block] = /^RESULT_JSON_START\n(.*)\nRESULT_JSON_END\n$/.exec(stdout) ?? []
  const result = JSON.parse(block ?? '{}') as { readonly consoleErrors: { message: string }[] }
  expect(result).toMatchObject({
    failedRequests: [{ url: 'brisel-lint://artifact/none.png', error: 'HTTP 404' }],
    crashed: false,
    crashDetails: null,
    emptyPage: false,
  })
  const messages = result.consoleErrors.map(({ message }) => message)
  expect(messages).toContain('Uncaught ReferenceError: undefinedFunction is not defined')
  expect(messages).toContain('sent 200')
})
