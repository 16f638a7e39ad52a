import { expect, test } from 'vitest'
import { recordsOf } from '../../shared/json'
import { zip } from '../office/zip'
import { startTestServer } from '../testing'

test('a skill can be written, uploaded and packed, and is known by its name', async () => {
  const { json, call } = await startTestServer()
  const upload = (name: string, content: string | Buffer) => {
    const form = new FormData()
    form.append('file', new File([new Uint8Array(Buffer.from(content))], name))
    return call('POST', '/skills/upload', form)
  }
  await json('POST', '/skills', { label: 'Weekly report', description: 'One page', projects: [] })
  expect((await call('POST', '/skills', { label: 'Weekly report' })).status).toBe(409)
  const file =
    '---\nname: "Bread"\ndescription: >-\n  Bakes\n  bread\nlicense: MIT\n---\nUse rye.\n'
  expect((await upload('bread.md', file)).status).toBe(200)
  const packed = zip({ 'cake/notes.txt': 'x', 'cake/SKILL.md': file.replace('Bread', 'Cake') })
  expect((await upload('cake.skill', packed)).status).toBe(200)
  expect((await upload('notes.md', 'Just text')).status).toBe(400)
  // However much stands in its lines, it is read at once.
  const wide = `---\nname: a${' '.repeat(400_000)}b\n---\n`
  expect((await upload('wide.md', wide)).status).toBe(400)
  await json('PUT', '/skills/Cake', { label: 'Cake', enabled: false })
  // What comes with the server can be switched off, and not changed.
  expect((await call('PUT', '/skills/skill-creator', { declarative: 'x' })).status).toBe(403)
  expect((await call('PUT', '/skills/skill-creator/me', { enabled: false })).status).toBe(200)
  expect(recordsOf((await json('GET', '/skills/')).skills)).toMatchObject([
    { label: 'Weekly report', slug: 'weekly-report', enabled: true },
    { label: 'Bread', declarative: 'Use rye.' },
    { label: 'Cake', enabled: false, description: 'Bakes bread' },
    { label: 'skill-creator', isBuiltin: true, enabled: true, enabledForMe: false },
  ])
  expect((await call('DELETE', '/skills/weekly-report')).status).toBe(200)
})
