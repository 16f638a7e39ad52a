import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { unzipSync } from 'fflate'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { asText, recordsOf } from '../../../shared/json'
import { calls, says, startTestProvider } from '../../models/test-provider'
import { startTestServer, type TestServer } from '../../testing'

const make = (filename: string, content: string) =>
  calls('create_file', { title: filename, filename, content })

const change = (file: string, old: string, next: string) =>
  calls('change_file', { file, summary: next, changes: [{ old, new: next }] })

const SAVED = new URL('../../../tests/journeys/document-previews/', import.meta.url)

async function attach({ json }: TestServer, name: string, content: Uint8Array<ArrayBuffer>) {
  const form = new FormData()
  form.append('files', new Blob([content]), name)
  const { list: files } = await json('POST', '/attachments/general/task-1/upload', form)
  return recordsOf(files).map(({ id }) => id)
}

test('a letter and a sheet that the person attached are changed as copies, and keep their look', async () => {
  const provider = await startTestProvider([
    change('proposal.docx', '3 March 2026', '4 March 2026'),
    change('charts.xlsx', 'Jun,20300', 'Jun,20400'),
    says('Done.'),
  ])
  const server = await startTestServer()
  const { json, say } = server
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const names = ['proposal.docx', 'charts.xlsx']
  const ids = names.map((name) =>
    attach(server, name, new Uint8Array(readFileSync(new URL(name, SAVED)))),
  )
  const attachment_ids = (await Promise.all(ids)).flat()
  await say('Make it tomorrow, and June a little better', {
    conversation: 'task-1',
    attachment_ids,
  })
  const made = recordsOf((await json('GET', '/artifacts/')).list).map(({ path }) => asText(path))
  const partsOf = (ending: string) =>
    unzipSync(readFileSync(made.find((path) => path.endsWith(ending)) ?? ''))
  const letter = Buffer.from(partsOf('.docx')['word/document.xml'] ?? []).toString()
  expect(letter).toMatch(/<w:drawing/)
  expect(letter).toContain('4 March 2026')
  expect(Object.keys(partsOf('.xlsx'))).toContain('xl/charts/chart1.xml')
})

test('a change that does not fit what the person attached leaves no copy of it', async () => {
  const provider = await startTestProvider([
    change('notes.md', 'rye bread', 'spelt'),
    says('I could not.'),
    change('notes.md', 'Rye', 'Spelt'),
    says('Done.'),
  ])
  const server = await startTestServer()
  const { json, say } = server
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const attachment_ids = await attach(server, 'notes.md', new TextEncoder().encode('Rye, 4'))
  await say('Spelt, please', { conversation: 'task-1', attachment_ids })
  expect((await json('GET', '/artifacts/')).list).toEqual([])
  await say('Try again', { conversation: 'task-1' })
  const [made] = recordsOf((await json('GET', '/artifacts/')).list)
  expect(readFileSync(asText(made?.path), 'utf8')).toBe('Spelt, 4')
})

test('a file that comes again is read as it came, and as it was changed from then on', async () => {
  const provider = await startTestProvider([
    make('notes.md', 'Rye, 4'),
    says('Done.'),
    calls('read_file', { file: 'notes.md' }),
    change('notes.md', 'Spelt', 'Oats'),
    calls('read_file', { file: 'notes.md' }),
    says('Done.'),
  ])
  const server = await startTestServer()
  const { json, say } = server
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  await say('My notes, please', { conversation: 'task-1' })
  const attachment_ids = await attach(server, 'notes.md', new TextEncoder().encode('Spelt, 5'))
  await say('What do they say now?', { conversation: 'task-1', attachment_ids })
  const told = provider.seen.map(({ body }) => asText(recordsOf(body.messages).at(-1)?.content))
  expect(told).toContainEqual(expect.stringMatching(/^Spelt, 5/))
  expect(told).toContainEqual(expect.stringMatching(/^Oats, 5/))
})

test('what the model makes can show the pictures that the person attached', async () => {
  const provider = await startTestProvider([
    make('index.html', '<h1>Nordlicht</h1><img src="Our%20&amp;%20logo%20(2).png">'),
    make('offer.docx', '![Logo](<Our & logo (2).png>)\n\n# Offer\n\nDear Ms Kaya,'),
    calls('create_doc', { title: 'Notes', markdown: '![Logo](<Our & logo (2).png>)' }),
    change('offer.docx', 'Kaya', 'Aydin'),
    says('Done.'),
  ])
  const server = await startTestServer()
  const { json, say } = server
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const background = '#b9652f'
  const logo = await sharp({ create: { width: 40, height: 20, channels: 3, background } })
    .png()
    .toBuffer()
  const ids = await attach(server, 'Our & logo (2).png', new Uint8Array(logo))
  await say('A page and an offer with our logo', { conversation: 'task-1', attachment_ids: ids })

  expect(JSON.stringify(provider.seen[0]?.body)).toContain('Our & logo (2).png')
  const made = recordsOf((await json('GET', '/artifacts/')).list).map(({ path }) => asText(path))
  const pathOf = (ending: string) => made.find((path) => path.endsWith(ending)) ?? ''
  for (const ending of ['index.html', '.cdoc.json']) {
    expect(readFileSync(join(dirname(pathOf(ending)), 'Our & logo (2).png'))).toEqual(logo)
  }
  const letter = unzipSync(readFileSync(pathOf('.docx')))
  expect(Object.keys(letter)).toContain('word/media/image1.png')
  expect(Buffer.from(letter['word/document.xml'] ?? []).toString()).toMatch(/<w:drawing[^]*Aydin/)
})

test('what a page or a doc only mentions does not go along with it', async () => {
  const provider = await startTestProvider([
    make(
      'index.html',
      '<p title="a > b">From "pay.csv" (pay.csv)</p><a href="plan.csv">Plan</a><script>fetch("sums.csv")</script>',
    ),
    calls('create_doc', {
      title: 'Notes',
      markdown: 'From "pay.csv" (pay.csv) and `("pay.csv")`: [the plan](plan.csv)',
    }),
    says('Done.'),
  ])
  const server = await startTestServer()
  const { json, say } = server
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const names = ['pay.csv', 'plan.csv', 'sums.csv']
  const ids = await Promise.all(names.map((name) => attach(server, name, Buffer.from('a,b'))))
  await say('Show our plan', { conversation: 'task-1', attachment_ids: ids.flat() })
  const made = recordsOf((await json('GET', '/artifacts/')).list).map(({ path }) => asText(path))
  const besideOf = (ending: string) =>
    readdirSync(dirname(made.find((path) => path.endsWith(ending)) ?? '')).filter((name) =>
      names.includes(name),
    )
  expect(besideOf('index.html')).toEqual(['plan.csv', 'sums.csv'])
  expect(besideOf('.cdoc.json')).toEqual(['plan.csv'])
})

test('a page that is named by its place in the folder is changed there', async () => {
  const provider = await startTestProvider([
    calls('create_file', { title: 'Shop', filename: 'index.html', content: '<h1>Old</h1>' }),
    says('Done.'),
    change('artifacts/shop/index.html', 'Old', 'New'),
    says('Done.'),
  ])
  const { json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  await say('Make a shop', { conversation: 'task-1' })
  await say('Make it new', { conversation: 'task-2' })
  const [shop, ...others] = recordsOf((await json('GET', '/artifacts/')).list)
  expect([shop?.title, others]).toEqual(['Shop', []])
  expect(readFileSync(asText(shop?.path), 'utf8')).toContain('New')
})
