import sharp from 'sharp'
import { expect, test } from 'vitest'
import { asList, asRecord, type JsonRecord, recordsOf } from '../../../shared/json'
import { startTestServer, textOf, turnEvents } from '../../testing'
import type { TurnEvent } from '../agent'
import {
  calls,
  finish,
  piece,
  says,
  startTestProvider,
  streamOf,
  withRoomFor,
} from '../../models/test-provider'

const noticesIn = (events: readonly TurnEvent[]) =>
  events.flatMap(({ notice }) => (typeof notice === 'string' ? [notice] : []))

async function startWith(answers: Parameters<typeof startTestProvider>[0], language = 'en') {
  const provider = await startTestProvider(answers)
  const server = await startTestServer({ language })
  await server.json('PUT', '/settings/openai_base_url', { value: provider.url })
  return { ...server, provider }
}

test.each([true, false])(
  'what is too long for a model never ends a task (figures: %s)',
  async (figures) => {
    const { say, provider } = await startWith(withRoomFor(4096, figures))
    const told = []
    for (const input of [
      'Hello',
      `Sum this up: ${'long '.repeat(40_000)} to the end`,
      'Thanks',
      'a'.repeat(9000),
      'b'.repeat(9000),
    ]) {
      const events = await say(input, { conversation: 'task-1' })
      expect(events.at(-1)?.type).toBe('response.completed')
      expect(textOf(events)).toBe('Understood')
      told.push(noticesIn(events))
    }
    expect(told).toEqual([[], ['messageShortened'], ['beginningLeftOut'], [], []])
    const shortened = provider.seen
      .map(({ body }) => JSON.stringify(body.messages))
      .findLast((asked) => asked.includes('Sum this up'))
    expect(shortened).toContain('to the end')
    expect(provider.seen.length).toBeLessThan(25)
  },
)

test('strict providers can read a text that was cut within an emoji', async () => {
  const { say, provider } = await startWith(() => says('Hello'))
  await say('Hello \uD83D')
  const asked = JSON.stringify(provider.seen[0]?.body.messages)
  expect(asked).toContain('Hello \uFFFD')
})

test('a provider that is busy, or breaks off, in the middle of a task is asked again', async () => {
  const broken = { says: streamOf([piece({ content: 'Half an ans' })]), ends: 'cut' } as const
  const { say, json, provider } = await startWith([
    calls('list_files', {}),
    broken,
    finish('function_call_filter: MALFORMED_FUNCTION_CALL'),
    says('Nothing is there'),
  ])
  const events = await say('What is there?', { conversation: 'task-1' })
  expect(events.at(-1)?.type).toBe('response.completed')
  expect(provider.seen).toHaveLength(4)
  const { items } = await json('GET', '/conversations/task-1/items')
  expect(recordsOf(items)[1]?.content).toBe('Nothing is there')
})

test('of steps that have no more room a model knows what they were, also in files of one line', async () => {
  const fits = withRoomFor(40_000, true)
  let read = 0
  const { say, json, provider } = await startWith((request) => {
    const answer = fits(request)
    if ('status' in answer) return answer
    read += 1
    const part = calls('read_file', { file: 'long.txt', from: read * 50_000 })
    return read < 6 ? part : says('Read')
  })
  const form = new FormData()
  const text = 'Rye bread is good. '.repeat(20_000)
  form.append('files', new Blob([text], { type: 'text/plain' }), 'long.txt')
  const { list: files } = await json('POST', '/attachments/general/task-1/upload', form)
  const ids = recordsOf(files).map(({ id }) => id)
  const events = await say('Read all of it', { conversation: 'task-1', attachment_ids: ids })
  expect(textOf(events)).toBe('Read')
  const last = JSON.stringify(provider.seen.at(-1)?.body.messages)
  expect(last).toContain(String.raw`read_file {\"file\":\"long.txt\",\"from\":50000}: `)
})

test('an answer that was cut off goes on as often as the person lets it', async () => {
  const cutOff = (content: string) => [piece({ content }), ...finish('length')]
  const { say, json, provider } = await startWith([cutOff('One, '), says('two.'), cutOff('One, ')])
  expect(textOf(await say('Count'))).toBe('One, two.')
  expect(JSON.stringify(provider.seen[1]?.body)).toContain('Go on exactly where it stopped')
  await json('PUT', '/settings/max_continuations', { value: '0' })
  expect(asRecord(asRecord((await say('Count')).at(-1)?.response).incomplete_details).reason).toBe(
    'max_output_tokens',
  )
})

test('a task ends where its tokens do', async () => {
  const usage = { prompt_tokens: 900_000, completion_tokens: 1 }
  const { say, json } = await startWith(() => [...calls('list_files', {}), { choices: [], usage }])
  await json('PUT', '/settings/max_turn_tokens', { value: '1000000' })
  const events = await say('Look around')
  expect(asRecord(asRecord(events.at(-1)?.response).incomplete_details).reason).toBe(
    'spend_ceiling',
  )
})

const page = Array.from({ length: 60 }, (_, at) => `<p>Paragraph ${at * at}</p>\n`).join('')

/** A model server that ends each answer after so many characters of a call. */
function withLittleRoom(
  room: number,
  goOn: (kept: string) => object,
): (request: JsonRecord) => object[] {
  const write = (args: object) => {
    const written = JSON.stringify(args)
    const given = { name: 'create_file', arguments: written.slice(0, room) }
    return [
      piece({ tool_calls: [{ index: 0, id: 'a', function: given }] }),
      ...finish(written.length > room ? 'length' : 'tool_calls'),
    ]
  }
  return ({ messages }) => {
    const last = asRecord(asList(messages).at(-1))
    if (last.role !== 'tool') return write({ filename: 'index.html', title: 'Page', content: page })
    const [, length] = /first (\d+) characters/.exec(String(last.content)) ?? []
    return length ? write(goOn(page.slice(0, Number(length)))) : says('Here it is')
  }
}

test.each([
  [
    'in parts',
    (kept: string) => ({
      filename: 'index.html',
      continues: true,
      // It begins with what it wrote last.
      content: page.slice(Math.max(0, kept.length - 40)),
    }),
    page,
  ],
  ['shorter', () => ({ filename: 'index.html', content: '<p>Short</p>' }), '<p>Short</p>'],
])('a file for which a model has no room in one answer is written %s', async (_, goOn, whole) => {
  const { say, call, json, provider } = await startWith(withLittleRoom(600, goOn))
  const events = await say('A page, please', { conversation: 'task-1' })
  expect(events.at(-1)?.type).toBe('response.completed')
  expect(textOf(events)).toBe('Here it is')
  const [made] = recordsOf((await json('GET', '/artifacts/')).list)
  const path = encodeURIComponent(String(made?.path))
  const preview = await call('GET', `/artifacts/preview?path=${path}`)
  expect(await preview.json()).toMatchObject({ content: whole })
  // It sees what it has written so far.
  expect(JSON.stringify(provider.seen[1]?.body.messages)).toContain('Paragraph 1<')

  await json('PUT', '/settings/max_continuations', { value: '1' })
  const more = await say('Another page')
  const { incomplete_details: why } = asRecord(more.at(-1)?.response)
  expect(asRecord(why).reason).toBe(whole === page ? 'handback_budget' : undefined)
})

test('a model that calls a file ready whose end is missing hears that it is not saved', async () => {
  const begun = { name: 'create_file', arguments: '{"title":"A","filename":"a.md","content":"On' }
  const { say, json } = await startWith([
    [piece({ tool_calls: [{ index: 0, id: 'a', function: begun }] }), ...finish('length')],
    says('It is ready.'),
    calls('create_file', { title: 'A', filename: 'a.md', continues: true, content: 'e' }),
    says('Now it is.'),
  ])
  await say('A file, please')
  expect((await json('GET', '/artifacts/')).list).toMatchObject([{ primary: 'a.md' }])
})

test('a model that repeats itself is stopped, and its answer is kept once', async () => {
  const { say, json } = await startWith([
    [
      piece({ content: 'Here it is: ' }),
      ...Array.from({ length: 97 }, () => piece({ content: page })),
    ],
  ])
  const events = await say('A page, please', { conversation: 'task-1' })
  expect(events.at(-1)).toMatchObject({ type: 'response.failed', code: 'model_repeats' })
  const { items } = await json('GET', '/conversations/task-1/items')
  expect(recordsOf(items)[1]?.content).toBe(`Here it is: ${page}`)
})

test.each([
  [
    'in a file',
    [
      piece({
        tool_calls: [
          { index: 0, id: 'a', function: { name: 'create_file', arguments: page.repeat(97) } },
        ],
      }),
    ],
  ],
  [
    'by writing a file again and again',
    calls('create_file', { title: 'Page', filename: 'index.html', content: page }),
  ],
  ['by asking for what there is not', calls('fly', {})],
])('a model that repeats itself %s is stopped', async (_, answer) => {
  const { say, provider } = await startWith(() => answer)
  const events = await say('A page, please')
  expect(events.at(-1)).toMatchObject({ type: 'response.failed', code: 'model_repeats' })
  expect(provider.seen.length).toBeLessThan(6)
})

test('what cannot be used of the attached files is told to the person, in their language', async () => {
  const { say, json, provider } = await startWith(
    (request) =>
      JSON.stringify(request).includes('image_url')
        ? { status: 400, body: { error: 'image input is not supported' } }
        : says('Gut'),
    'de',
  )
  const picture = sharp({ create: { width: 9, height: 9, channels: 3, background: '#a50' } })
  const form = new FormData()
  const attach = (name: string, type: string, bytes: Uint8Array<ArrayBuffer>) =>
    form.append('files', new Blob([bytes], { type }), name)
  attach('lied.mp3', 'audio/mpeg', new Uint8Array([0, 1, 2]))
  attach('bild.png', 'image/png', new Uint8Array(await picture.png().toBuffer()))
  attach('brief.txt', 'text/plain', Buffer.from('Gr\xfc\xdfe', 'latin1'))
  const { list: files } = await json('POST', '/attachments/general/task-1/upload', form)
  const ids = recordsOf(files).map(({ id }) => id)
  const first = await say('Was steht da?', { conversation: 'task-1', attachment_ids: ids })
  expect(first.flatMap(({ notice, content }) => (notice ? [content] : []))).toEqual([
    '> Ich kann lied.mp3 nicht lesen und mache ohne weiter.',
    '> Dieses Modell kann keine Bilder sehen und antwortet ohne sie.',
  ])
  expect(JSON.stringify(provider.seen.at(-1)?.body)).toContain('Grüße')
  expect(JSON.stringify(provider.seen.at(-1)?.body)).toContain('Their app is in German')
  expect(noticesIn(await say('Und jetzt?', { conversation: 'task-1' }))).toEqual([])
})

test('files go out once in full, and pictures as large as models see them', async () => {
  const large = { width: 4000, height: 3000, channels: 3, background: '#a50' } as const
  const photo = await sharp({ create: large }).png().toBuffer()
  const { say, json, provider } = await startWith((request) => {
    const { length } = asList(request.messages)
    const error = 'The image exceeds 5 MB'
    const isRefused = length > 4 && JSON.stringify(request).includes('image_url')
    return isRefused ? { status: 400, body: { error } } : says('Rye')
  })
  const form = new FormData()
  form.append('files', new Blob([new Uint8Array(photo)], { type: 'image/png' }), 'loaf.png')
  form.append('files', new Blob(['long '.repeat(4000)], { type: 'text/plain' }), 'notes.txt')
  const { list: files } = await json('POST', '/attachments/general/task-1/upload', form)
  const ids = recordsOf(files).map(({ id }) => id)
  await say('What is it?', { conversation: 'task-1', attachment_ids: ids })
  await say('Thanks, shorter', { conversation: 'task-1' })
  const [first = '', second = ''] = provider.seen.map(({ body }) => JSON.stringify(body))
  const [, data = ''] = /base64,([^"]+)/.exec(first) ?? []
  expect(await sharp(Buffer.from(data, 'base64')).metadata()).toMatchObject({ width: 1568 })
  expect(first).toContain('long long')
  expect(second).not.toContain('long long')
  expect(second).toContain('notes.txt was attached here')

  const refused = await say('Once more', { conversation: 'task-1' })
  expect(refused.flatMap(({ notice, content }) => (notice ? [content] : []))).toEqual([
    expect.stringContaining('The image exceeds 5 MB'),
  ])
})

test('a file goes out as what it is, and not as what it is called', async () => {
  const { say, json, provider } = await startWith(() => says('Rye'))
  const photo = sharp({ create: { width: 90, height: 60, channels: 3, background: '#a50' } })
  const form = new FormData()
  const attach = (name: string, type: string, bytes: Uint8Array) =>
    form.append('files', new Blob([new Uint8Array(bytes)], { type }), name)
  attach('IMG_0001', '', await photo.jpeg().toBuffer())
  attach('new.avif', 'image/avif', await photo.avif().toBuffer())
  // Phones write photos in a form that nobody else reads, and some programs rename them.
  attach('IMG_0002.jpg', 'image/jpeg', Buffer.from('\0\0\0\x18ftypheic\0\0\0\0mif1heic', 'latin1'))
  attach('notes.png', 'image/png', Buffer.from('Rye, 4'))
  const { list: files } = await json('POST', '/attachments/general/task-1/upload', form)
  const ids = recordsOf(files).map(({ id }) => id)
  const events = await say('What?', { conversation: 'task-1', attachment_ids: ids })
  expect(noticesIn(events)).toEqual([expect.stringContaining('IMG_0002.jpg')])
  const sent = JSON.stringify(provider.seen[0]?.body)
  expect(sent.match(/data:image/g)).toHaveLength(2)
  expect(sent).toContain('[Pictures: IMG_0001, new.avif]')
  expect(sent).toContain('Rye, 4')
})

test('a provider that takes few pictures gets the newest, however many colours they have', async () => {
  const noise = { type: 'gaussian', mean: 128, sigma: 40 } as const
  const art = await sharp({
    create: { width: 1800, height: 1800, channels: 3, background: '#777', noise },
  })
    .png()
    .toBuffer()
  const { say, json, provider } = await startWith((request) => {
    const pictures = JSON.stringify(request).split('base64,').slice(1)
    if (pictures.some((picture) => picture.length > 5_000_000)) return tooMany
    return pictures.length > 1 ? tooMany : says('Nice')
  })
  for (const name of ['one.png', 'two.png']) {
    const form = new FormData()
    form.append('files', new Blob([new Uint8Array(art)], { type: 'image/png' }), name)
    const { list } = await json('POST', '/attachments/general/task-1/upload', form)
    const ids = recordsOf(list).map(({ id }) => id)
    const events = await say(`And ${name}?`, { conversation: 'task-1', attachment_ids: ids })
    expect([textOf(events), noticesIn(events)]).toEqual(['Nice', []])
  }
  const last = asList(provider.seen.at(-1)?.body.messages).at(-1)
  expect(JSON.stringify(last)).toContain('image/jpeg')
})
const tooMany = { status: 400, body: { error: { message: 'Too many images provided' } } }

test('a drawing that calls itself a photo, and takes hours to draw, holds nobody up', async () => {
  const { say, json } = await startWith(() => says('Rye'))
  const noise = '<feTurbulence baseFrequency="0.9" numOctaves="9"/>'.repeat(300)
  const drawn = '<rect width="100%" height="100%" filter="url(#f)"/>'.repeat(50)
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="3500" height="3500"><filter id="f">${noise}</filter>${drawn}</svg>`
  const form = new FormData()
  form.append('files', new Blob([drawing], { type: 'image/png' }), 'loaf.png')
  const { list: files } = await json('POST', '/attachments/general/task-1/upload', form)
  const ids = recordsOf(files).map(({ id }) => id)
  const answer = await say('What is it?', { conversation: 'task-1', attachment_ids: ids })
  expect(textOf(answer)).toContain('Rye')
})

test('a scan goes out as a picture of each page', async () => {
  const { say, json, provider } = await startWith(() => says('Two pages'))
  const raw = { width: 60, height: 80, channels: 3, pageHeight: 40 } as const
  const scan = await sharp(Buffer.alloc(60 * 80 * 3, 200), { raw })
    .tiff()
    .toBuffer()
  const form = new FormData()
  form.append('files', new Blob([new Uint8Array(scan)], { type: 'image/tiff' }), 'scan.tif')
  const { list: files } = await json('POST', '/attachments/general/task-1/upload', form)
  const ids = recordsOf(files).map(({ id }) => id)
  await say('What is it?', { conversation: 'task-1', attachment_ids: ids })
  const sent = JSON.stringify(provider.seen[0]?.body)
  expect(sent.match(/data:image\/png;base64/g)).toHaveLength(2)
  expect(sent).toContain('The pages of scan.tif are attached')
})

test('a model reads and changes what another task made, as a new version', async () => {
  const { say, json, provider } = await startWith([
    calls('create_file', {
      title: 'Budget',
      filename: 'budget.xlsx',
      content: 'Month,Sales\nMay,5',
    }),
    calls('create_file', { title: 'Page', filename: 'index.html', content: '<h1>Hello</h1>' }),
    says('Made'),
    calls('read_file', { file: 'budget.xlsx' }),
    calls('change_file', {
      file: 'index.html',
      changes: [{ old: 'Bye', new: 'x' }],
      summary: 'Nothing',
    }),
    calls('change_file', {
      file: 'index.html',
      changes: [{ old: 'Hello', new: 'Good $& day' }],
      summary: 'Greets',
    }),
    says('Changed'),
    calls('read_file', { file: 'index.html' }),
    calls('change_file', { file: 'Page', revision: 1, summary: 'As before' }),
    says('Taken back'),
  ])
  await say('A budget and a page')
  const events = await say('Greet better')
  expect(events.find(({ type }) => type === 'response.artifact_created')).toMatchObject({
    artifact: { title: 'Page' },
  })
  const results = provider.seen.map(({ body }) => asRecord(asList(body.messages).at(-1)).content)
  expect(results.slice(4)).toEqual([
    '[Sheet Sheet 1]\nMonth,Sales\nMay,5',
    expect.stringContaining('Nothing was changed: old does not stand in the file.'),
    'Saved a new version of index.html.',
  ])
  const { list: artifacts } = await json('GET', '/artifacts/')
  const made = recordsOf(artifacts).find(({ title }) => title === 'Page')
  const workspace = `/artifacts/workspace/local/${String(made?.id)}`
  expect(await json('GET', workspace)).toMatchObject({
    content: '<h1>Good $& day</h1>',
    revisions: [{ summary: 'Greets' }, { summary: 'Created' }],
  })

  await say('Undo that')
  const { messages } = provider.seen.at(-1)?.body ?? {}
  expect(asRecord(asList(messages).at(-3)).content).toContain('2: Greets\n1: Created')
  expect(await json('GET', workspace)).toMatchObject({ content: '<h1>Hello</h1>' })
})

test('of its own files a model sees the latest, as they are now, and can read the others', async () => {
  const long = (word: string) => `<h1>${word}</h1>${`<p>${word}</p>`.repeat(1000)}`
  const write = (filename: string, content: string) =>
    calls('create_file', { title: filename, filename, content })
  const bread = { file: 'bread.md', changes: [{ old: 'Rye', new: 'Spelt' }], summary: 'Spelt' }
  const { say, provider } = await startWith([
    write('index.html', long('First')),
    write('other.html', long('Second')),
    write('bread.md', '# Rye'),
    says('Made'),
    calls('change_file', bread),
    write('index.html', '<h1>From memory</h1>'),
    calls('read_file', { file: 'index.html' }),
    write('index.html', '<h1>Short</h1>'),
    says('Done'),
  ])
  await say('Two pages and a list', { conversation: 'task-1' })
  await say('Spelt, and the first page shorter', { conversation: 'task-1' })
  const asked = provider.seen.slice(4).map(({ body }) => body)
  const [first = '', second = ''] = asked.map(({ messages }) =>
    String(asRecord(asList(messages)[0]).content),
  )
  expect(first).toContain('# Rye')
  expect(first).toMatch(/index\.html in this task\. It has \d+ characters: read_file/)
  expect(first).not.toContain('<h1>')
  expect(second).toContain('# Spelt')
  expect(second).not.toContain('Rye')
  const results = asked.slice(1).map(({ messages }) => asRecord(asList(messages).at(-1)).content)
  expect(results).toEqual([
    expect.stringMatching(/^Saved/),
    expect.stringMatching(/more than half of it \(“<h1>First.*You have not seen/),
    expect.stringContaining('<h1>First'),
    expect.stringMatching(/^Saved/),
  ])
})

test('a model hears what goes wrong where the person has its page open', async () => {
  const { call, json, provider } = await startWith([
    calls('create_file', { title: 'Page', filename: 'index.html', content: '<p>Hello' }),
    says('Made'),
  ])
  const errors = [{ message: 'No storage here', file: '', line: 3 }]
  for await (const event of turnEvents(await call('POST', '/responses', { input: 'A page' }))) {
    if (event.type !== 'response.artifact_check') continue
    expect(event.artifact_slug).toBe('page')
    const check = `/artifacts/checks/${String(event.check_id)}`
    expect(await json('POST', check, { status: 'failed', errors, ms: 5 })).toEqual({ status: 'ok' })
    expect((await call('POST', check, { status: 'passed' })).status).toBe(404)
  }
  expect(JSON.stringify(provider.seen[1]?.body)).toContain('No storage here (line 3)')
})

test('two hundred skills and years of memories leave room for the task', async () => {
  const room = { tokens: 64_000 }
  const { say, json, provider } = await startWith((request) => {
    const last = asRecord(asList(request.messages).at(-1))
    if (last.content === 'Look it up') return calls('read_file', { file: '/work-9' })
    return withRoomFor(room.tokens, true)(request)
  })
  for (let at = 0; at < 200; at += 1) {
    const declarative = `Rule ${at}. ${'How we do it. '.repeat(200)}`
    await json('POST', '/skills', { label: `work-${at}`, description: 'Work', declarative })
  }
  const saysLast = () => JSON.stringify(provider.seen.at(-1)?.body.messages)
  expect(noticesIn(await say('Hello'))).toEqual([])
  expect(saysLast()).not.toContain('Rule 7.')
  expect(noticesIn(await say('Do /work-7 now'))).toEqual([])
  expect(saysLast()).toContain('Rule 7.')
  await say('Look it up')
  expect(saysLast()).toContain('Rule 9.')

  await json('PUT', '/memory', { category: 'lessons', content: 'Learnt this. '.repeat(9000) })
  room.tokens = 8000
  expect(noticesIn(await say('Hello again'))).toEqual(['instructionsShortened'])
  expect(saysLast()).toContain('Hello again')
})
