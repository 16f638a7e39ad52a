import { expect, test, vi } from 'vitest'
import type { SkillLibraryPage } from '../../../api/coding/records/skills'
import { readSkillLibrary } from '../../../api/coding/records/skills'
import { parseSkillFrontMatter } from './front-matter'
import { commandPaletteSkills, skillInvocation } from './palette-items'
import { loadSkillLibrary, subscribeSkills } from './skill-library'

const server = vi.hoisted(() => ({
  skillLibrary: vi.fn<(projectId?: string) => Promise<SkillLibraryPage>>(),
}))
vi.mock('../../../api/coding/client', () => ({ codingApi: server }))

test('a project is asked for its skills once, and anew when something has changed', async () => {
  const page = { sources: [], items: [] }
  server.skillLibrary.mockResolvedValue(page)
  subscribeSkills('me', 'shown', () => undefined)
  await Promise.all([loadSkillLibrary('me', 'shown'), loadSkillLibrary('me', 'shown')])
  await loadSkillLibrary('me', 'other')
  await loadSkillLibrary('you', 'shown')
  expect(server.skillLibrary.mock.calls).toEqual([['shown'], ['other'], ['shown']])

  server.skillLibrary.mockClear()
  const underWay = loadSkillLibrary('me', null)
  const forced = [loadSkillLibrary('me', null, true), loadSkillLibrary('me', null, true)]
  await Promise.all([underWay, ...forced])
  // Both forced loads are one, and the project in view hears of the change.
  expect(server.skillLibrary.mock.calls).toEqual([[undefined], [undefined], ['shown']])
  await loadSkillLibrary('me', 'other')
  expect(server.skillLibrary).toHaveBeenLastCalledWith('other')
})

test('the palette offers skills that can be used, each name once, then commands', () => {
  const skill = (name: string, path: string, more: object = {}) =>
    ({ id: path, kind: 'skill', name, path, enabled: true, ...more }) as const
  const { items } = readSkillLibrary({
    items: [
      skill('Review', 'a/review/SKILL.md', { source_name: 'Team' }),
      skill('Other review', 'b/Review/skill.md'),
      skill('Off review', 'off/SKILL.md', { enabled: false }),
      skill('Rules for reviews', 'rules/SKILL.md', { kind: 'instructions' }),
    ],
  })
  const command = { label: 'x', description: '', argument_hint: '', action: 'prompt' } as const
  const commands = ['review', 'fork'].map((name) => ({
    ...command,
    name,
    client_action: undefined,
  }))
  const offered = (query: string | null) =>
    commandPaletteSkills(commands, query, items).map(({ invocation }) => invocation)
  expect(offered('REV'.toLowerCase())).toEqual(['$review', '/review'])
  expect(offered('')).toEqual(['$review', '/review', '/fork'])
  expect(offered(null)).toEqual([])
  expect(skillInvocation({ path: 'SKILL.md', name: 'plain' })).toBe('$plain')
})

test.each([
  ['---\nallowed-tools: Read\n: x\nempty:\n---\n\nBody', [['allowed tools', 'Read']], 'Body'],
  ['---\r\nname: a\r\n---\r\nBody', [['name', 'a']], 'Body'],
  ['---\nname: a\nBody', [], '---\nname: a\nBody'],
  ['Body', [], 'Body'],
])('what a skill says about itself', (text, metadata, body) =>
  expect(parseSkillFrontMatter(text)).toEqual({ metadata, body }),
)
