import { expect, test } from 'vitest'
import { tryApi } from './testing'

const trial = tryApi()

const parameter = (path: string, name: string): readonly string[] =>
  new URLSearchParams(path.split('?')[1]).get(name)?.split(',') ?? []

test('the directory has each person once, and none that nobody could recognise', async () => {
  const people = [
    { id: '1', name: ' Mira ', email: 'M@A.B' },
    { id: '1', name: 'Again' },
    { id: '2' },
    { name: 'No id' },
  ]
  trial.answerJson({ people, truncated: true })
  expect(await trial.api.fetchVerdileDirectory()).toEqual({
    reachable: true,
    failure: null,
    people: [{ id: '1', name: 'Mira', email: 'm@a.b' }],
    truncated: true,
  })
  trial.answerJson(people)
  expect(await trial.api.fetchVerdileDirectory()).toMatchObject({ reachable: true })
  trial.answerJson({ people, reachable: false })
  expect(await trial.api.fetchVerdileDirectory()).toMatchObject({ reachable: false, people: [] })
  trial.answerJson({ code: 'verdile_refused' }, 403)
  expect(await trial.api.fetchVerdileDirectory()).toMatchObject({ failure: 'verdile_refused' })
})

test('people are looked up by fifty, each once', async () => {
  trial.answer(({ path }, response) => {
    const people = parameter(path, 'ids').map((id) => ({ id }))
    response.end(JSON.stringify({ people: [...people, { id: 'other' }] }))
  })
  const ids = Array.from({ length: 120 }, (_, i) => `p${i}`)
  const found = await trial.api.fetchVerdilePeopleByIds([...ids, 'p0', ''])
  const sizes = trial.asked.map(({ path }) => parameter(path, 'ids').length)
  expect(sizes.toSorted((a, b) => a - b)).toEqual([20, 50, 50])
  expect(found.people.map(({ id }) => id).toSorted()).toEqual(ids.toSorted())
  expect(found).toMatchObject({ reachable: true, failure: null, unanswered: [], invalid: [] })
  trial.answerJson({})
  await trial.api.fetchVerdilePeopleByIds([])
  expect(trial.asked).toEqual([])
})

test('what is no address is left out, and the others are asked for again', async () => {
  trial.answer(({ path }, response) => {
    const emails = parameter(path, 'emails')
    const isWrong = emails.includes('x')
    if (isWrong) response.writeHead(400)
    response.end(
      JSON.stringify(
        isWrong
          ? { code: 'invalid_email', emails: [' X '] }
          : { people: emails.map((email) => ({ id: email, email })) },
      ),
    )
  })
  const found = await trial.api.fetchVerdilePeopleByEmails(['A@b.c', 'x', ' a@b.c '])
  expect(found.people).toEqual([{ id: 'a@b.c', name: null, email: 'a@b.c' }])
  expect(found).toMatchObject({ invalid: ['x'], unanswered: [], reachable: true })
  trial.answerJson({ code: 'verdile_throttled' }, 429)
  expect(await trial.api.fetchVerdilePeopleByEmails(['a@b.c'])).toMatchObject({
    reachable: false,
    failure: 'verdile_throttled',
    unanswered: ['a@b.c'],
  })
})

test('what a person can do without is empty when the service fails', async () => {
  const { api } = trial
  trial.answerJson({}, 404)
  expect(await api.fetchHubWorkspaces()).toMatchObject({ enabled: false, workspaces: [] })
  expect(await api.getDeletionRequest()).toBeNull()
  expect(await api.fetchHubUsage()).toEqual({ reachable: false })
  expect(await api.fetchHubOrgIcons()).toBeNull()
  await expect(api.fetchOrgBranding()).rejects.toBeInstanceOf(api.ApiError)
  trial.answerJson({ teams: [{ id: 't', isDefault: true }, { displayName: 'x' }] })
  expect((await api.fetchVerdileTeams()).teams).toEqual([
    { id: 't', display_name: 'Unnamed team', is_default: true },
  ])
})
