import { expect, it } from 'vitest'
import { type JsonRecord, recordsOf } from '../../../shared/json'
import { startTestServer } from '../../testing'
import { openStores } from '../../stores'
import { openCoding } from '../coding'
import { newSession } from '../../workbench/create'
import { gitIn, testFolder, testRepository, writeFiles } from '../../testing/coding'

const STANDARDS = 'https://github.verdile.example/nordlicht/engineering-standards.git'

it('takes skills from a team’s repository, and newer ones only when somebody says so', async () => {
  const { json, call } = await startTestServer()
  const repository = testRepository({
    'skills/bake/SKILL.md': '---\nname: Bake\ndescription: Bakes\n---\nUse rye.\n',
    'skills/bake/oven.md': '220 degrees\n',
    'instructions/style.md': '# Style\n\nShort names.\n',
    'README.md': 'Nothing for agents\n',
  })
  for (const bad of ['ext::sh -c true', '--upload-pack=true', 'relative/folder']) {
    expect((await call('POST', '/coding/skills/sources', { repository: bad })).status).toBe(400)
  }
  const { id } = await json('POST', '/coding/skills/sources', { repository, branch: '' })
  const project = await json('POST', '/coding/projects', { name: 'Shop' })
  const path = 'skills/bake/SKILL.md'
  const assignments = [{ project_id: project.id, enabled_paths: [path, 'gone.md'] }]
  await json('PUT', `/coding/skills/sources/${String(id)}/projects`, { assignments })
  const { items, sources } = await json('GET', `/coding/skills/library?projectId=${project.id}`)
  expect(recordsOf(items).slice(0, 2)).toMatchObject([
    { kind: 'instructions', name: 'Style', description: 'Short names.', enabled: false },
    { kind: 'skill', name: 'Bake', path, enabled: true, enabled_project_ids: [project.id] },
  ])
  expect(sources).toMatchObject([{ item_count: 2, enabled_project_count: 1 }])
  expect((await call('DELETE', `/coding/skills/sources/${String(id)}`)).status).toBe(409)
  const read = async (file: string) => {
    const query = new URLSearchParams({ itemId: `${String(id)}:${path}`, path: file })
    return json('GET', `/coding/skills/library/content?${query}`)
  }
  expect(await read('skills/bake/oven.md')).toMatchObject({ content: '220 degrees\n' })
  expect(await read('README.md')).toMatchObject({ selected_path: path })

  writeFiles(repository, { 'skills/bake/oven.md': '240 degrees\n' })
  gitIn(repository, 'commit', '-q', '-a', '-m', 'Hotter')
  const on = `/coding/skills/sources/${String(id)}`
  const found = await json('POST', `${on}/refresh`)
  expect(found).toMatchObject({ update_available: true, diff: expect.stringContaining('+240') })
  expect((await read('skills/bake/oven.md')).content).toBe('220 degrees\n')
  expect(await json('POST', `${on}/apply`)).toMatchObject({ update_available: false, diff: '' })
  expect((await read('skills/bake/oven.md')).content).toBe('240 degrees\n')
})

it('gives one project guidance of its own', async () => {
  const { json, call } = await startTestServer()
  const { id } = await json('POST', '/coding/projects', { name: 'Shop' })
  const path = `/coding/projects/${String(id)}/playbook`
  expect(await json('GET', path)).toMatchObject({ configured: false, items: [] })
  const repository = testRepository({ 'instructions/a.md': 'A', 'instructions/b.md': 'B' })
  await json('POST', path, { repository, branch: 'main' })
  const enabled_paths = ['instructions/b.md']
  expect(await json('POST', `${path}/items`, { enabled_paths })).toMatchObject({
    configured: true,
    items: [
      { name: 'a', enabled: false },
      { name: 'b', enabled: true },
    ],
  })
  const { playbook } = await json('GET', `/coding/projects/${String(id)}`)
  expect(playbook).toMatchObject({ repository, branch: 'main' })
  expect((await call('DELETE', path)).status).toBe(204)
  expect((await call('POST', `${path}/refresh`)).status).toBe(409)
})

it('keeps a person’s own skills, by fields or from a file', async () => {
  const { json, call } = await startTestServer()
  const skill = { name: 'Review it', description: 'Reads', instructions: ' Look.', enabled: true }
  await json('POST', '/coding/skills/personal', skill)
  expect((await call('POST', '/coding/skills/personal', skill)).status).toBe(409)
  const content = '---\nname: Bake\ndescription: Bakes\n---\nUse rye.\n'
  await json('POST', '/coding/skills/personal/import', { content })
  const change = { ...skill, name: 'Review all' }
  await json('PUT', '/coding/skills/personal/review-it', change)
  expect(await json('GET', '/coding/skills/personal/review-it')).toMatchObject(change)
  const names = async () =>
    recordsOf((await json('GET', '/coding/skills/library')).items)
      .filter(({ origin }) => origin === 'personal')
      .map(({ name, path }) => [name, path])
  expect(await names()).toEqual([
    ['Bake', 'bake'],
    ['Review all', 'review-it'],
  ])
  expect((await call('DELETE', '/coding/skills/personal/bake')).status).toBe(204)
  expect((await call('DELETE', '/coding/skills/personal/skill-creator')).status).toBe(403)
  expect(await names()).toHaveLength(1)
})

it('tells an agent what its project follows, as it was when the task began', async () => {
  const root = testFolder()
  const coding = openCoding(root, await openStores(root, root), { speed: 1, release: '1' })
  const { skillSources, skillLibrary, projects } = coding
  const wish = { name: 'Standards', repository: STANDARDS, branch: 'main' }
  const { id, items } = await skillSources.add(wish)
  const project = await projects.save(null, { name: 'Shop' })
  const paths = items.map(({ path }) => path)
  await skillLibrary.choose(id, project.id, paths)
  const source = { id: 'a', name: 'a', path: testFolder(), baseBranch: null, isClone: false }
  const session = await newSession({
    sources: [source],
    project: { id: project.id, name: 'Shop' },
    commands: [],
    ports: {},
    body: {},
  })
  await skillLibrary.keepFor(session)
  await skillLibrary.choose(id, project.id, [])
  const words = await skillLibrary.wordsFor(session, 'Use $release-notes')
  expect(words).toContain('How we write code')
  expect(words).toContain('The skill release-notes says')
  const other = { ...session, id: 'other' }
  expect(await skillLibrary.wordsFor(other, 'Use $release-notes')).toBe('')
  await skillLibrary.keepAlso(other, session)
  expect(await skillLibrary.wordsFor(other, 'Use $release-notes')).toBe(words)
})

it('tells an agent of a person’s own skills, as far as they are kept to no other project', async () => {
  const root = testFolder()
  const stores = await openStores(root, root)
  const { skillLibrary } = openCoding(root, stores, { speed: 1, release: '1' })
  const add = (id: string, fields: JsonRecord = {}) =>
    stores.skills.put({ id, description: `About ${id}`, declarative: `Mind ${id}.`, ...fields })
  await add('races')
  await add('ovens', { projects: ['Bakery'] })
  await add('ferries', { enabled: false })
  const source = { id: 'a', name: 'a', path: testFolder(), baseBranch: null, isClone: false }
  const wish = { sources: [source], project: null, commands: [], ports: {}, body: {} }
  const session = await newSession(wish)
  const wordsFor = (prompt: string) => skillLibrary.wordsFor(session, prompt)
  const words = await wordsFor('Review it')
  expect(words).toMatch(/^Where it fits \(About races\):.*Mind races\.\s*$/s)
  expect(await wordsFor('Use $ovens')).toContain('Mind ovens.')
  for (let more = 0; more < 50; more += 1) await add(`no${more}`, { declarative: 'a'.repeat(5000) })
  const many = await wordsFor('Review it')
  expect([many.includes('About no49'), many.length < 40_000]).toEqual([true, true])
})
