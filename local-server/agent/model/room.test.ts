import { expect, test } from 'vitest'
import { openBrief, resultsIn, withRound } from './brief'
import { withoutOldResults } from './room'

const picture = { mime: 'image/png', data: '' } as const

test('what a model saw long ago makes room, and what it works with stays', () => {
  const given = { tools: [], needsTools: false, instructions: '', files: [], said: [] }
  const rounds = ['1', '2', '3', '4']
  const brief = rounds.reduce(
    (before, id) =>
      withRound(
        { brief: before, calls: [], echo: [] },
        [{ id, text: 'The page', ok: true, images: [picture] }],
        [],
      ),
    openBrief({ ...given, room: 20_000 }),
  )
  const seen = withoutOldResults(brief).rounds.flatMap(resultsIn)
  expect(seen.map(({ images }) => images?.length)).toEqual([0, 0, 1, 1])
})
