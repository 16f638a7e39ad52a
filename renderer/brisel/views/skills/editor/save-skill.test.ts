/*
 * Checks which writing requests a save makes, by running save-skill against a trial server and
 * reading back what was asked. One test covers a save whose sharing fails and is tried again, the
 * other an audience that stayed the same.
 */
import { expect, test } from 'vitest'
import { tryApi } from '../../../api/testing'

const trial = tryApi()

/**
 * Reads are left out, so fetching the newest skills or refreshing the list does not show up in the
 * expected requests.
 */
const changes = () =>
  trial.asked
    .filter(({ method }) => method !== 'GET')
    .map(({ method, path }) => `${method} ${path.replace('/api/v1', '')}`)

test('a skill that was saved and could not be shared is only shared when one tries again', async () => {
  const { draftOf, saveSkillForm, shareSavedSkill } = await import('./save-skill')
  let isSharing = false
  trial.answer(({ method, path }, response) => {
    // Only the sharing request fails, and only until isSharing is set. The skill itself is stored
    // at the first try.
    const isRefused = method === 'PUT' && path.endsWith('/sharing') && !isSharing
    response.writeHead(isRefused ? 503 : 200)
    const skill = { label: 'Bake', slug: 'bake', skills: [] }
    response.end(JSON.stringify(isRefused ? { detail: 'Away' } : skill))
  })
  const access = {
    orgAllowed: false,
    allowedTeamIds: ['shop'],
    allowedUserIds: [],
    alwaysOn: false,
  }
  const form = { ...draftOf(null), label: ' Bake ', declarative: 'Rye', access }
  const first = await saveSkillForm(form, { skill: null, offers: 'audience' })
  expect(first).toMatchObject({ kind: 'unshared', id: 'bake' })
  expect(changes()).toEqual(['POST /skills', 'PUT /skills/bake/sharing'])
  isSharing = true
  const again = await shareSavedSkill({ id: 'bake', label: 'Bake', access, isNew: true })
  expect(again.kind).toBe('saved')
  // Two requests from the first save and one from the second try. A skill that was created again
  // would make four.
  expect(changes()).toHaveLength(3)
})

test('an audience that nobody changed is not sent', async () => {
  const { draftOf, saveSkillForm } = await import('./save-skill')
  // The server lists no skills, so the save works with the record that was opened.
  trial.answerJson({ skills: [] })
  const skill = { label: 'Bake', access: { orgAllowed: true }, capabilities: { canEdit: true } }
  await saveSkillForm(draftOf(skill), { skill, offers: 'audience' })
  expect(changes()).toEqual(['PUT /skills/Bake'])
})
