import { expect, test } from 'vitest'
import { rows, startTestServer } from '../../testing'

test('what was said is found, and shown without its marks', async () => {
  const { json, say } = await startTestServer()
  await say('/scenario chart')
  const find = async (words: string) =>
    rows((await json('GET', `/search?q=${encodeURIComponent(words)}`)).results).map(
      ({ subtitle }) => subtitle,
    )
  expect(await find('the bakery')).toEqual([
    'Sales Since May the bakery sells about a fifth more than last year. A third of it is rye:',
  ])
  expect(await find('Cardamom')).toEqual([expect.stringMatching(/^….*Cardamom.*…$/)])
})
