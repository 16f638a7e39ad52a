/*
 * Checks where `uv` and the server are looked up and which PATH child processes get, with small
 * shell scripts in place of the real programs. Each test opens its own trial folder and steers the
 * code through environment variables. The login shell's PATH is cached in the module, so tests
 * that set `SHELL` reset the cache before they prime it and again at their end.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { openTrial, type Trial, writeProgram } from './launch/fixtures/trial'
import {
  applyChannelUvIsolation,
  briselServerBinCandidates,
  findOnPath,
  getBriselServerBin,
  getBriselServerBinary,
  getEnvPath,
  inspectInstalledVersion,
  primeLoginShellPath,
  resetLoginShellPathCache,
} from './uv-paths'

let trial: Trial
beforeEach(async () => {
  trial = await openTrial()
})
afterEach(async () => {
  // Some scripts leave a `sleep` behind that outlives its test, so the folder is given up only
  // after they are gone.
  await expect.poll(() => trial.processes(), { timeout: 10_000 }).toEqual([])
  trial.end()
})

it('keeps the tools of a build that is no release to itself', () => {
  // Only a variable that is unset or empty gets filled in: the bin folder is derived from the
  // home, while '/chosen' stays.
  delete process.env['UV_TOOL_BIN_DIR']
  process.env['UV_TOOL_DIR'] = '/chosen'
  applyChannelUvIsolation()
  expect(process.env['UV_TOOL_DIR']).toBe('/chosen')
  const bin = join(trial.folder, 'brisel/uv/bin')
  expect(getEnvPath().startsWith(`${bin}:`)).toBe(true)
  expect(getBriselServerBinary()).toBe(join(bin, 'brisel-server'))
  expect(briselServerBinCandidates('win32', 'C:\\Local').join()).not.toContain('Local')
})

it('starts the server that it took for installed, and no release’s in another build', async () => {
  const elsewhere = join(trial.folder, 'elsewhere')
  writeProgram(join(elsewhere, 'brisel-server'), '#!/bin/sh\n')
  process.env['PATH'] += `:${elsewhere}`
  // The argument decides only whether PATH is searched once no candidate exists. The second call
  // therefore finds nothing, though the same program is still there.
  expect(await getBriselServerBin('prod')).toBe(join(elsewhere, 'brisel-server'))
  expect(await getBriselServerBin('preview')).toBeNull()
})

it('finds the login shell’s PATH among whatever its start files print', async () => {
  const shell = join(trial.folder, 'shell')
  // The shell is called with `-ilc` as `$1` and the command as `$2`, so `eval` prints the marked
  // line with the changed PATH. The pause lets 'welcome' arrive on its own, before the marker.
  writeProgram(
    shell,
    '#!/bin/sh\necho welcome\nsleep 0.1\nPATH=/from/login:$PATH\neval "$2"\necho bye\n',
  )
  process.env['SHELL'] = shell
  resetLoginShellPathCache()
  await primeLoginShellPath()
  expect(getEnvPath()).toContain(':/from/login:')
  resetLoginShellPathCache()
})

it('does not wait for what the login shell’s start files leave running', async () => {
  const shell = join(trial.folder, 'shell')
  // The background `sleep` inherits the output and keeps it open for 2 s, so the answer must come
  // from the printed line and not from the close of the stream.
  writeProgram(shell, '#!/bin/sh\nsleep 2 &\nPATH=/from/login:$PATH\neval "$2"\n')
  process.env['SHELL'] = shell
  resetLoginShellPathCache()
  await primeLoginShellPath()
  expect(getEnvPath()).toContain(':/from/login:')
  // The `sleep` still runs, which proves that nobody waited for it.
  expect(trial.processes()).not.toEqual([])
  resetLoginShellPathCache()
})

it('goes on with what it knows already where a login shell never ends', async () => {
  // The PATH is remembered in a file in this folder, and a failed write is swallowed.
  mkdirSync(join(trial.folder, 'brisel'), { recursive: true })
  const shell = join(trial.folder, 'shell')
  process.env['SHELL'] = shell
  resetLoginShellPathCache()
  writeProgram(shell, '#!/bin/sh\nPATH=/from/login:$PATH\neval "$2"\n')
  await primeLoginShellPath()
  // This shell prints nothing and ignores SIGTERM, so only the time limits end the wait. The PATH
  // then comes from the file that the first shell's answer left.
  writeProgram(shell, "#!/bin/sh\ntrap '' TERM\nsleep 60\n")
  resetLoginShellPathCache()
  // The reset clears only the memory. The file is read when priming fails, not by `getEnvPath`.
  expect(getEnvPath()).not.toContain(':/from/login:')
  const before = Date.now()
  await primeLoginShellPath()
  expect(Date.now() - before).toBeLessThan(15_000)
  expect(getEnvPath()).toContain(':/from/login:')
  resetLoginShellPathCache()
})

it('finds programs by name alone', async () => {
  writeProgram(join(trial.bin, 'some-tool'), '#!/bin/sh\n')
  expect(await findOnPath('some-tool')).toBe(join(trial.bin, 'some-tool'))
  // The whole text reaches the shell as one argument, so the semicolon is just part of a name that
  // no program has.
  expect(await findOnPath('some-tool; echo hi')).toBeNull()
})

it('asks a second time for a version that is not listed yet', async () => {
  const uv = join(trial.folder, 'uv')
  const seen = join(trial.folder, 'seen')
  // The first run finds no `seen` file, lists nothing and creates it. The second, 2 s later,
  // prints the version.
  writeProgram(uv, `#!/bin/sh\ntest -f ${seen} && echo 'brisel-server v1.2rc3'\ntouch ${seen}\n`)
  expect(await inspectInstalledVersion(uv)).toEqual({ version: '1.2rc3' })
  writeProgram(uv, '#!/bin/sh\necho "no such folder" >&2\nexit 2\n')
  expect(await inspectInstalledVersion(uv)).toEqual({
    version: null,
    reason: 'uv tool list failed: no such folder',
  })
})
