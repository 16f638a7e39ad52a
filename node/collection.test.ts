import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openCollection } from './collection'

test('what the disk refuses is not listed, and what it holds stays', async () => {
  const root = await mkdtemp(join(tmpdir(), 'brisel-collection-'))
  onTestFinished(() => rm(root, { recursive: true }))
  const notes = openCollection(root, 'notes')
  await notes.put({ id: 'a', text: 'kept' })

  // No file can take the place of a folder, for whoever asks.
  await rm(join(root, 'notes.json'))
  await mkdir(join(root, 'notes.json', 'in the way'), { recursive: true })
  const changes = [
    notes.put({ id: 'a', text: 'changed' }),
    notes.put({ id: 'a', text: 'changed again' }),
    notes.put({ id: 'b', text: 'new' }),
    notes.remove(({ id }) => id === 'a'),
  ]
  expect((await Promise.allSettled(changes)).map(({ status }) => status)).toEqual(
    changes.map(() => 'rejected'),
  )
  expect(notes.all()).toEqual([{ id: 'a', text: 'kept' }])

  await rm(join(root, 'notes.json'), { recursive: true })
  await notes.put({ id: 'c' })
  expect(openCollection(root, 'notes').all()).toEqual([{ id: 'a', text: 'kept' }, { id: 'c' }])
})
