import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { afterAll, expect, it, vi } from 'vitest'
import { startUtilityProcess } from './utility'

const folder = mkdtempSync(join(tmpdir(), 'brisel-utility-'))
const script = join(folder, 'echo.mjs')
writeFileSync(
  script,
  `process.on('message', (message) => {
    if (message.crash) process.abort()
    process.send({ ...message, pid: process.pid })
  })
  setInterval(() => {}, 1000)`,
)
afterAll(() => rmSync(folder, { recursive: true }))

it('talks with a script of its own, and hears of its end', async () => {
  const utility = startUtilityProcess(script)
  const answer = new Promise((resolve) => utility.onMessage(resolve))
  utility.post({ type: 'hello' })
  expect(await answer).toMatchObject({ type: 'hello' })
  const exit = new Promise((resolve) => utility.onExit(resolve))
  utility.post({ crash: true })
  expect(await exit).toBeNull()
  utility.post({ type: 'too late' })
  utility.kill()
})

it('ends with the process that started it, even when that is killed', async () => {
  const ssr = join(import.meta.dirname, 'utility.ts')
  await build({ configFile: false, logLevel: 'silent', build: { ssr, outDir: folder } })
  const start = `import { startUtilityProcess } from './utility.js'
    const utility = startUtilityProcess('${script}')
    utility.onMessage(({ pid }) => console.log(pid))
    utility.post({})`
  writeFileSync(join(folder, 'parent.mjs'), start)
  const parent = spawn(process.execPath, [join(folder, 'parent.mjs')])
  const [output] = (await once(parent.stdout, 'data')) as [Buffer]
  const pid = Number(output.toString())
  expect(isRunning(pid)).toBe(true)
  parent.kill('SIGKILL')
  await vi.waitFor(() => expect(isRunning(pid)).toBe(false))
})

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
