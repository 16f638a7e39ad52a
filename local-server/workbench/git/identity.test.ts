import { expect, it, vi } from 'vitest'
import { openCollection } from '../../../node/collection'
import { gitIn, testFolder, testRepository } from '../../testing/coding'
import type { Session, TaskFolder } from '../records'
import { openIdentities } from './identity'

it('lends the agent the name that the person saved, where Git knows none', async () => {
  vi.stubEnv('HOME', testFolder())
  vi.stubEnv('XDG_CONFIG_HOME', testFolder())
  const folder = testRepository({ 'a.txt': 'a\n' })
  const workspaces = [{ workspace_path: folder } as TaskFolder]
  const session = { workspaces } as Partial<Session> as Session
  const identities = openIdentities(openCollection(testFolder(), 'identity'))
  expect(await identities.lentTo(session)).toEqual({})
  await identities.store({ name: 'Ada', email: 'ada@example.org' })
  expect(await identities.lentTo(session)).toMatchObject({ GIT_AUTHOR_NAME: 'Ada' })
  gitIn(folder, 'config', 'user.name', 'Bea')
  expect(await identities.lentTo(session)).toEqual({
    GIT_AUTHOR_EMAIL: 'ada@example.org',
    GIT_COMMITTER_EMAIL: 'ada@example.org',
  })
})
