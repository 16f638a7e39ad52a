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

test('words are found however they are written', async () => {
  const { json, say } = await startTestServer()
  // Titles are looked through by themselves.
  const title = 'In a long message '.repeat(9)
  await say(
    String.raw`/scenario chart ${title} "Crème" für C:\Rezepte, 会議の資料, ヴィラのバゲット, Việt, 회의록 자료`,
  )
  const wanted = [
    'creme',
    'CRÈME',
    'cre\u0300me" fur',
    String.raw`c:\rez`,
    '会議の',
    'の資',
    'viet',
    'ウィラのハケ',
    'バゲット'.normalize('NFD'),
    '회의',
    '의록 자',
    '회',
    '의로',
  ]
  for (const words of wanted) {
    const { results } = await json('GET', `/search?q=${encodeURIComponent(words)}`)
    expect(recordsOf(results), words).toEqual([
      expect.objectContaining({ subtitle: expect.stringContaining('資料') }),
    ])
  }
})

test('a page is found beside many tasks of its name', async () => {
  const { json, say } = await startTestServer()
  await say('/scenario page')
  const { title } = recordsOf((await json('GET', '/artifacts/')).list)[0] ?? {}
  for (let at = 0; at < 50; at += 1) await json('POST', '/conversations', { topic: title })
  const { results } = await json('GET', `/search?q=${encodeURIComponent(String(title))}`)
  expect(recordsOf(results)).toHaveLength(40)
  expect(recordsOf(results)).toContainEqual(expect.objectContaining({ type: 'artifact', title }))
})

test('an excerpt has its arithmetic, and no other asterisks', () => {
  expect(excerpt('So **3*4** is 12, *not* 2**3', 'so')).toBe('So 3*4 is 12, not 2**3')
})

test('a file is found by its name, and leads to the task that it was given to', async () => {
  const { call, json, say } = await startTestServer()
  const form = new FormData()
  form.append('files', new Blob(['Rent: 900'], { type: 'text/plain' }), 'Lease Café.txt')
  const upload = await json('POST', '/attachments/general/task-1/upload', form)
  const [{ id } = {}] = recordsOf(upload.list)
  for (const again of ['', ' again']) {
    await say(`/scenario chart${again}`, { conversation: 'task-1', attachment_ids: [id] })
  }
  const find = async () => recordsOf((await json('GET', '/search?q=lease%20cafe')).results)
  expect(await find()).toMatchObject([
    { type: 'attachment', id, title: 'Lease Café.txt', sessionId: 'task-1' },
  ])
  await call('DELETE', `/attachments/general/task-1/${String(id)}`)
  expect(await find()).toEqual([])
})
