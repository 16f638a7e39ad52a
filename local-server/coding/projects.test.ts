import { expect, it } from 'vitest'
import { resolveResource } from './projects'
import { gitIn, testRepository } from '../testing/coding'

it('keeps the address of a repository without the key that somebody has put in it', async () => {
  const path = testRepository({ 'a.txt': 'a\n' })
  gitIn(path, 'remote', 'add', 'origin', 'https://ada:secret@git.test/shop.git')
  expect(await resolveResource({ path })).toMatchObject({ source_url: 'https://git.test/shop.git' })
  gitIn(path, 'remote', 'set-url', 'origin', 'ssh://git@git.test/shop.git')
  expect(await resolveResource({ path })).toMatchObject({
    source_url: 'ssh://git@git.test/shop.git',
  })
})
