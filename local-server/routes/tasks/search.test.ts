import { expect, test } from 'vitest'
import { recordsOf } from '../../../shared/json'
import { startTestServer } from '../../testing'
import { excerpt } from './search'

test('what was said is found, and shown without its marks', async () => {
  const { json, say } = await startTestServer()
  await say('/scenario chart')
  const find = async (words: string) =>
    recordsOf((await json('GET', `/search?q=${encodeURIComponent(words)}`)).results).map(
      ({ subtitle }) => subtitle,
    )
  expect(await find('the bakery')).toEqual([
    'Sales Since May the bakery sells about a fifth more than last year. A third of it is rye:',
  ])
  expect(await find('Cardamom')).toEqual([expect.stringMatching(/^….*Cardamom.*…$/)])
  await say('/scenario key')
  expect(await find('primary')).toEqual([])
  expect(await find('stock list')).toEqual([
    'Your stock list is in Airtable. A key that may read is enough.',
  ])
})

test('what was found in Korean stands in the excerpt', () => {
  const text = `${'가나다라마바사아자차 '.repeat(9)}만족도 조사 ${'가나다라마바사아자차 '.repeat(9)}`
  expect(excerpt(text, '만족도'.normalize('NFD'))).toContain('만족도 조사')
})
