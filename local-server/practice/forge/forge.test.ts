import { expect, it, vi } from 'vitest'
import { gitIn, testFolder, testRepository, writeFiles } from '../../testing/coding'
import { runChecks } from './checks'
import { openRepositories } from './repositories'

it('finds conflict markers before many other complaints, against any branch', async () => {
  const path = testRepository({ 'a.txt': 'a\n' })
  gitIn(path, 'branch', 'next')
  gitIn(path, 'switch', '-q', '-c', 'work')
  writeFiles(path, { 'a.txt': 'a\n<<<<<<< ours\n', 'b.txt': 'b \n'.repeat(20) })
  gitIn(path, 'add', '-A')
  gitIn(path, 'commit', '-q', '-m', 'Merge')
  const repository = { name: 'a/b', path, cloneUrl: '', webUrl: '' }
  expect(await runChecks(repository, 'next', gitIn(path, 'rev-parse', 'HEAD'))).toMatchObject([
    { state: 'failing', annotations: [{ path: 'a.txt', start_line: 2 }] },
  ])
  await expect(runChecks(repository, 'gone', 'HEAD')).rejects.toThrow('gone')
})

it('is there also for people who sign all of their commits', async () => {
  vi.stubEnv('HOME', testFolder({ '.gitconfig': '[commit]\n\tgpgSign = true\n' }))
  expect(await openRepositories(testFolder()).all()).toHaveLength(2)
})
