import { chmod, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startsProgram } from './starts-program'

test('knows a program by what it is, whatever it looks like', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'brisel-programs-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const startsAs = async (name: string) => {
    await writeFile(join(folder, name), '')
    return startsProgram(join(folder, name))
  }
  const programs = [
    'invoice\u202Efdp.bat',
    'A.EXE',
    'a.bat.',
    'a.cmd .',
    'a.pdf.lnk',
    'a.sh',
    'a.hta',
    'a.js:b.txt',
  ]
  for (const name of programs) expect(await startsAs(name), name).toBe(true)
  const documents = ['invoice.pdf', 'a.bat.pdf', 'exe', 'notes', '.command', 'page.html', 'a.csv']
  for (const name of documents) expect(await startsAs(name), name).toBe(name === '.command')

  await symlink(join(folder, 'a.sh'), join(folder, 'letter.pdf'))
  expect(await startsProgram(join(folder, 'letter.pdf'))).toBe(true)
  await chmod(join(folder, 'notes'), 0o755)
  expect(await startsProgram(join(folder, 'notes'))).toBe(true)
  expect(await startsProgram(folder)).toBe(false)
  expect(await startsProgram(join(folder, 'gone.txt'))).toBe(false)
})
