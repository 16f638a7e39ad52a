import { expect, test } from 'vitest'
import { recordOf, startTestServer } from '../../testing'

test('what the practice agent makes is in the language of whoever watches', async () => {
  const { say } = await startTestServer({ language: 'de' })
  const titles: unknown[] = []
  for (const scene of ['page', 'app', 'game', 'slides', 'spreadsheet']) {
    const events = await say(`/scenario ${scene}`)
    const made = events.find(({ type }) => type === 'response.artifact_created')
    titles.push(recordOf(made?.artifact).title)
  }
  expect(titles).toEqual([
    'Bäckerei Nordlicht',
    'Backen am Morgen',
    'Über dem Regen',
    'Brot am Hafen',
    'Budget, erstes Halbjahr',
  ])
})
