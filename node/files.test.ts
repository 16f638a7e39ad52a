/*
 * Checks how names from outside become file names, and how files pass through a temporary folder.
 * The name tests compare plain strings; the others use the real file system, because lengths,
 * pipes and access rights are settled there.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { fileNameFor, inPassingFolder, plainFileName, readForeign, writeBeside } from './files'

// Only the last part of a path survives. U+202E reverses the text after it on screen, so that a
// .bat could pass for a .pdf.
test.each([
  ['../../etc/passwd', 'passwd'],
  ['invoice\u202Efdp.bat', 'invoicefdp.bat'],
  ['a:b?.txt', 'a-b-.txt'],
  ['A: plan', 'A- plan'],
  ['..', 'file'],
])('%j becomes a name that says what it is', (given, name) => {
  expect(plainFileName(given)).toBe(name)
})

test.each([
  ['24/7 and 9/5', '24-7 and 9-5'],
  ['.NET or Java', 'NET or Java'],
])('%j names a file that says all of it, and is seen', (title, name) => {
  expect(fileNameFor(title)).toBe(name)
})

// Windows reserves device names even with an ending, and drops dots and spaces at the end.
// 'console.log' merely begins like one.
test.each([
  ['nul', 'nul-'],
  ['con.txt', 'con-.txt'],
  ['Com1 .tar.gz', 'Com1- .tar.gz'],
  ['report. .', 'report'],
  ['. .', 'file'],
  ['console.log', 'console.log'],
])('%j becomes a name that Windows can open', (given, name) => {
  expect(plainFileName(given, 'win32')).toBe(name)
  expect(plainFileName(given, 'linux')).toBe(given)
})

test.skipIf(process.platform === 'win32')('a pipe in a folder keeps nobody waiting', async () => {
  const pipe = await inPassingFolder(async (folder) => {
    // Opening a pipe to read normally blocks until somebody writes, and here nobody does.
    execFileSync('mkfifo', [join(folder, 'notes.md')])
    return readForeign(join(folder, 'notes.md'))
  })
  expect(pipe).toHaveLength(0)
})

test('a name of any length can be written, twice', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'brisel-names-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  // Each of these characters takes three bytes in UTF-8, so 400 of them make 1200, where many file
  // systems allow 255.
  for (const given of [`${'報告'.repeat(200)}.html`, `a.${'b'.repeat(3000)}`]) {
    const path = join(folder, plainFileName(given))
    await writeBeside(path, '')
    // The name is taken by now, so the second write must choose another, which has to fit as well.
    expect(await writeBeside(path, '')).not.toBe(path)
  }
  expect(plainFileName(`${'報告'.repeat(200)}.html`)).toMatch(/^[報告]{70,}\.html$/)
})

test.skipIf(process.platform === 'win32')(
  'nobody else reads what passes through the temporary folder',
  async () => {
    const [folder, mode] = await inPassingFolder(
      async (path) => [path, statSync(path).mode] as const,
    )
    // The mask picks the rights of group and others, which must all be off.
    expect(mode & 0o77).toBe(0)
    expect(existsSync(folder)).toBe(false)
  },
)
