import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { recordsOf } from '../../shared/json'
import { startTestServer } from '../../local-server/testing'
import { openAccounts, organizationId } from './accounts'
import { openColleagueSkills } from './colleague-skills'

test('a skill reaches the colleagues that are meant, and nobody else', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'brisel-skills-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
  const skillsFor = openColleagueSkills(folder, await openAccounts(null))
  const bakery = organizationId('nordlicht')
  const open = async (person: string, organization: string) => {
    const colleagueSkills = skillsFor(person, organization)
    const { json, call } = await startTestServer({ colleagueSkills })
    const list = async () => {
      const { skills } = await json('GET', '/skills')
      return recordsOf(skills).flatMap(({ label, section, isBuiltin }) =>
        isBuiltin === true ? [] : [`${String(label)}: ${String(section)}`],
      )
    }
    return { json, call, list }
  }
  const mira = await open('mira', bakery)
  const aino = await open('aino', bakery)
  const elsewhere = await open('mira', organizationId('harbour-market'))

  await mira.json('POST', '/skills', { label: 'Rye', declarative: 'Thirty hours' })
  expect(await aino.list()).toEqual([])
  const share = (access: object) => mira.json('PUT', '/skills/rye/sharing', access)
  await share({ org_allowed: true })
  expect(await aino.list()).toEqual(['Rye: org'])
  expect(await elsewhere.list()).toEqual([])
  expect((await aino.call('PUT', '/skills/rye', { declarative: 'One hour' })).status).toBe(403)
  expect((await aino.call('DELETE', '/skills/rye')).status).toBe(403)
  const rye = async ({ json }: typeof mira) =>
    recordsOf((await json('GET', '/skills')).skills).find(({ label }) => label === 'Rye')
  expect(await aino.json('PUT', '/skills/rye/me', { enabled: false })).toMatchObject({
    enabled: true,
    enabledForMe: false,
    visibleToOthers: true,
    canDisableForEveryone: false,
  })
  expect(await rye(mira)).toMatchObject({ section: 'mine', enabledForMe: true })
  // Its owner can take it from everybody, whatever each of them has chosen.
  await aino.json('PUT', '/skills/rye/me', { enabled: true })
  await mira.json('PUT', '/skills/rye', { label: 'Rye', enabled: false })
  expect(await rye(mira)).toMatchObject({ enabled: false, canDisableForEveryone: true })
  expect(await rye(aino)).toMatchObject({ enabled: false, enabledForMe: true })

  await share({ org_allowed: false, allowed_team_ids: [`${bakery}:shop`] })
  expect(await aino.list()).toEqual(['Rye: team'])
  await share({ allowed_team_ids: [`${bakery}:bakehouse`] })
  expect(await aino.list()).toEqual([])
  await share({ allowed_user_ids: ['aino'] })
  expect(await aino.list()).toEqual(['Rye: shared_with_me'])
  await mira.call('DELETE', '/skills/rye')
  expect(await aino.list()).toEqual([])
  await mira.json('POST', '/skills', { label: 'Oats', declarative: 'Soak them', shared: true })
  expect(await aino.list()).toEqual(['Oats: org'])

  // Only admins decide what works in everybody's tasks.
  await aino.json('POST', '/skills', { label: 'Spelt', declarative: 'Sift it', shared: true })
  expect(await mira.list()).not.toContain('Spelt: org')
})

test('of two colleagues’ skills with one name, one is offered', async () => {
  const rye = { id: 'Rye', label: 'Rye', section: 'org' }
  const done = () => Promise.resolve()
  const colleagueSkills = { reach: () => [rye, { ...rye }], share: done, withdraw: done }
  const { json } = await startTestServer({ colleagueSkills })
  const { skills } = await json('GET', '/skills')
  expect(recordsOf(skills).filter(({ label }) => label === 'Rye')).toHaveLength(1)
})
