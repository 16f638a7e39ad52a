import { expect, test } from 'vitest'
import { asRecord } from '../../../shared/json'
import { startTestServer, textOf } from '../../testing'

test('what the practice agent makes is in the language of whoever watches', async () => {
  const { say } = await startTestServer({ language: 'de' })
  const titles: unknown[] = []
  for (const scene of ['page', 'app', 'game', 'slides', 'spreadsheet']) {
    const events = await say(`/scenario ${scene}`)
    const made = events.find(({ type }) => type === 'response.artifact_created')
    titles.push(asRecord(made?.artifact).title)
  }
  expect(titles).toEqual([
    'Bäckerei Nordlicht',
    'Backen am Morgen',
    'Über dem Regen',
    'Brot am Hafen',
    'Budget, erstes Halbjahr',
  ])
})

test.each([
  ['page', '**Live edit**'],
  ['spreadsheet', '**Open**'],
  ['doc', 'click into the document'],
])('who wants an open %s changed hears how they can do it', async (scene, way) => {
  const { say } = await startTestServer()
  const home = { conversation: 'task-1' }
  const made = await say(`/scenario ${scene}`, home)
  const artifact = made.find(({ type }) => type === 'response.artifact_created')?.artifact
  const note = `(About the artifact \`${String(asRecord(artifact).slug)}\`.)`
  expect(textOf(await say(`Shorter, please.\n\n${note}`, home))).toContain(way)
})
