/*
 * Checks how a drafted skill is saved, by the message that comes back and the requests that a
 * pretended server receives. `known` is shared between that server and the tests: it is what the
 * catalogue returns, and while it is set, a new skill is refused. The last cases compare a draft
 * with a kept skill and save nothing.
 */
import { beforeEach, expect, test } from 'vitest'
import '../../../lib/i18n/english'
import { tryApi } from '../../api/testing'

const trial = tryApi()
const draft = {
  slug: 'bake',
  label: 'bake',
  name: 'Bake',
  description: '',
  instructions: 'Rye',
  skill_md: '',
  files: [],
}
/** What the server has by that name when it is asked again. */
let known: object | null = null

beforeEach(() =>
  trial.answer(({ method }, response) => {
    if (method === 'GET') return response.end(JSON.stringify({ skills: known ? [known] : [] }))
    // The refusal has to say "already exists": by these words `add` knows that it should read the
    // catalogue again and perhaps replace.
    const isRefused = method === 'POST' && known !== null
    response.writeHead(isRefused ? 409 : 200)
    response.end(JSON.stringify(isRefused ? { detail: 'bake already exists.' } : {}))
  }),
)

/**
 * Reads are left out; what alters the server is compared in the order it was asked.
 */
const changes = () =>
  trial.asked
    .filter(({ method }) => method !== 'GET')
    .map(({ method, path, body }) => `${method} ${path} ${body}`)

/**
 * Left open at the end, for the projects or the sharing to follow. The empty description is not
 * sent.
 */
const saved = '{"label":"bake","name":"Bake","declarative":"Rye"'

test('a draft is kept for its project, or for everyone, and its file goes', async () => {
  const { saveSkillDraft } = await import('./save-draft')
  known = null
  const save = (projectName: string, isForEveryone: boolean | null) =>
    saveSkillDraft(draft, { existing: undefined, projectName, isForEveryone })
  expect(await save('Bread', null)).toBe('Saved to your skills')
  expect(await save('Bread', true)).toBe('Saved and shared with everyone')
  // The general project is not sent with the skill, yet the draft is deleted from it.
  expect(await save('general', false)).toBe('Saved to your skills')
  const gone = (project: string) => `DELETE /api/v1/projects/${project}/skill_drafts/bake `
  expect(changes()).toEqual([
    `POST /api/v1/skills ${saved},"projects":["Bread"]}`,
    gone('Bread'),
    `POST /api/v1/skills ${saved},"shared":true}`,
    gone('Bread'),
    `POST /api/v1/skills ${saved},"shared":false}`,
    gone('general'),
  ])
})

test.each([
  [{ canEdit: true }, /^Saved over the existing skill/],
  [{ canEdit: false }, /^You do not have permission to replace/],
])('one that was made meanwhile is replaced only where %j', async (capabilities, told) => {
  const { saveSkillDraft } = await import('./save-draft')
  known = { label: 'bake', capabilities }
  // Nothing is known beforehand, so the existing skill only shows through the refusal.
  const saving = { existing: undefined, projectName: null, isForEveryone: false }
  // An error becomes text too, so both outcomes can be matched alike.
  const outcome = await saveSkillDraft(draft, saving).catch(String)
  expect(outcome.replace('Error: ', '')).toMatch(told)
  expect(changes().some((one) => one.startsWith('PUT'))).toBe(capabilities.canEdit)
})

test.each([
  [{ declarative: 'Rye\n' }, true],
  [{ declarative: 'Rye', name: 'Bake', description: 'Any' }, true],
  [{ declarative: 'Rye', name: 'Bake well' }, false],
  [{ declarative: 'Wheat' }, false],
])('whether %j holds all of a draft: %j', async (kept, isKept) => {
  const { isAllKept } = await import('./save-draft')
  expect(isAllKept({ label: 'bake', ...kept }, draft)).toBe(isKept)
  const described = { ...draft, description: 'Breads' }
  // None of the four has this description, so even those that held the draft before now fail.
  expect(isAllKept({ label: 'bake', ...kept }, described)).toBe(false)
})
