/*
 * Checks the lookup of programs for Windows against a PATH that holds only a folder made for the
 * test, so that what the machine has installed doesn't count.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { gitProgram, preferInstalled } from './find-program'

test('Windows starts the Git of the computer, not one in the folder that it is to look at', () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-git-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  vi.stubEnv('PATH', folder)
  expect(() => gitProgram('win32')).toThrow(/not installed/)
  writeFileSync(join(folder, 'git.exe'), '', { mode: 0o755 })
  expect(gitProgram('win32')).toBe(join(folder, 'git.exe'))
})

test('a folder’s own batch files are found on Windows, but not in place of installed programs', () => {
  const [installed = '', project = ''] = [1, 2].map(() => {
    const folder = mkdtempSync(join(tmpdir(), 'brisel-programs-'))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    return folder
  })
  vi.stubEnv('PATH', installed)
  // The platform given below doesn't reach `findProgram`, which goes by the running system: on
  // Windows it finds `git.exe`, elsewhere the bare `git`, and there only with the right to
  // execute.
  for (const name of ['git', 'git.exe']) writeFileSync(join(installed, name), '', { mode: 0o755 })
  // Neither counts: `build.bat` has no installed namesake, and `git` lacks an ending that Windows
  // starts.
  for (const name of ['build.bat', 'git']) writeFileSync(join(project, name), '')
  expect(preferInstalled(project, 'win32')).toEqual({})
  writeFileSync(join(project, 'git.CMD'), '')
  expect(preferInstalled(project, 'win32')).toHaveProperty('NoDefaultCurrentDirectoryInExePath')
})
