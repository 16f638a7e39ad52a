import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { gitProgram } from './find-program'

test('Windows starts the Git of the computer, not one in the folder that it is to look at', () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-git-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  vi.stubEnv('PATH', folder)
  expect(() => gitProgram('win32')).toThrow(/not installed/)
  writeFileSync(join(folder, 'git.exe'), '', { mode: 0o755 })
  expect(gitProgram('win32')).toBe(join(folder, 'git.exe'))
})
