import { expect, test } from 'vitest'
import { asList, asRecord, recordsOf } from '../../../shared/json'
import {
  calls,
  finish,
  piece,
  says,
  saysInPieces,
  startTestProvider,
  writtenCalls,
} from '../../models/test-provider'
import { startTestServer, textOf } from '../../testing'

const FILE = { title: 'A list', filename: 'list.md', content: '- milk\n- `<b>`' }
const call = (name: string, args: object = FILE) =>
  `<tool_call>\n${JSON.stringify({ name, arguments: args })}\n</tool_call>`
const coded = (name: string) =>
  `\`\`\`json\n${JSON.stringify({ name, arguments: FILE }, null, 2)}\n\`\`\``

async function answered(text: string, question = 'A list, please', reason?: string) {
  const provider = await startTestProvider((request) =>
    recordsOf(request.messages).some(({ role }) => role === 'tool')
      ? says('Here it is.')
      : saysInPieces(text, reason),
  )
  const { json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const shown = textOf(await say(question))
  const made = recordsOf((await json('GET', '/artifacts/')).list)
  return { shown, titles: made.map(({ title }) => title), asked: provider.seen }
}

test.each([
  ...Object.entries(writtenCalls('create_file', FILE)).map(([form, text]) => [form, text, '']),
  ['after some words', `I write it down:\n\n${call('create_file')}\n`, 'I write it down:\n\n'],
  ['after its thoughts', `<think>A list.</think>\n${call('create_file')}`, ''],
  ['after thoughts between marks of its own', `[THINK]A list.[/THINK]${call('create_file')}`, ''],
  ['as code after some words', `Sure!\n\n${coded('create_file')}\n`, 'Sure!\n\n'],
])('a call that a model writes into its answer is made: %s', async (_, text, before) => {
  const { shown, titles, asked } = await answered(text)
  expect(shown).toBe(`${before}Here it is.`)
  expect(titles).toEqual(['A list'])
  // It comes back as a server expects it.
  const [answer, result] = asList(asked[1]?.body.messages).slice(-2)
  const given = { name: 'create_file', arguments: JSON.stringify(FILE) }
  expect(answer).toMatchObject({ tool_calls: [{ function: given }] })
  expect(asRecord(answer).content).not.toContain('create_file')
  expect(result).toMatchObject({ role: 'tool', content: expect.stringMatching(/^Saved/) })
})

test.each([
  call('create_file') + call('create_file', { ...FILE, title: 'More', filename: 'more.md' }),
  `[TOOL_CALLS][${JSON.stringify({ name: 'create_file', arguments: FILE })}, ${JSON.stringify({ name: 'create_file', arguments: { ...FILE, title: 'More', filename: 'more.md' } })}]`,
])('two calls at once are both made: %s', async (text) => {
  const { shown, titles } = await answered(text)
  expect([shown, new Set(titles)]).toEqual(['Here it is.', new Set(['A list', 'More'])])
})

test.each([
  ['in code', `Models write:\n\`\`\`\n${call('create_file')}\n\`\`\``],
  ['in code without an end', `Models write:\n\`\`\`\n${call('create_file')}`],
  ['in a quote', `> ${call('create_file')}`],
  ['within a line', `It says ${call('create_file')}`],
  ['before more words', `${call('create_file')}\nThat is how it looks.`],
  ['as code before more words', `${coded('create_file')}\nThat is how it looks.`],
  ['as code beside other code', `${coded('create_file')}\n\`\`\`js\nfly()\n\`\`\``],
  ['other code', `Here:\n${coded('fly')}\n\`\`\`\n{"name": "Ann"}\n\`\`\``],
  ['of a tool that there is not', call('fly')],
  ['beside one of a tool that there is not', call('create_file') + call('fly')],
  ['that only has the name of one', '{"name": "create_file", "version": "1.0.0"}'],
  ['that names one as in code', `create_file(title="A", filename="a.md")\nmakes a file.`],
  ['that is code of one’s own', 'So:\ncreate_file(title, filename)'],
  ['that is only a word', 'One more:\n<tool_call>'],
  ['that only begins like one', 'One more:\n<tools> are needed'],
])('what is no call stays a text: %s', async (_, text) => {
  expect(await answered(text)).toMatchObject({ shown: text, titles: [] })
})

test('what a model merely repeats does not act, whenever it is asked for it', async () => {
  const text = call('create_file')
  // A person can paste it as another program shows it.
  const shown = JSON.stringify(JSON.parse(text.split('\n')[1] ?? ''), null, 2)
    .split('\n')
    .map((line, at) => `notes.json-${at}- ${line}`)
  const provider = await startTestProvider(() => saysInPieces(text))
  const { json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  for (const question of [`What does this say?\n\n${shown.join('\n')}`, 'Once more', 'Again']) {
    expect(textOf(await say(question, { conversation: 'task-1' }))).toBe(text)
  }
  expect((await json('GET', '/artifacts/')).list).toEqual([])
})

test('a call that only had words after it is made once it stands alone', async () => {
  const text = call('create_file')
  const answers = [`${text}\n\nShall I make it?`, text].map((said) => saysInPieces(said))
  const provider = await startTestProvider([...answers, says('Here it is.')])
  const { json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  const ask = async (question: string) => textOf(await say(question, { conversation: 'task-1' }))
  expect(await ask('A list, please')).toContain(text)
  expect(await ask('There is no file. Please make it.')).toBe('Here it is.')
  expect(recordsOf((await json('GET', '/artifacts/')).list)).toHaveLength(1)
})

test('a file is written and changed whose text and changes came in another form', async () => {
  const written = JSON.stringify(FILE).replaceAll(String.raw`\n`, '\n')
  const raw = { name: 'create_file', arguments: written }
  const change = (changes: unknown) =>
    calls('change_file', { file: 'list.md', summary: 'Other milk', changes })
  const provider = await startTestProvider([
    [piece({ tool_calls: [{ index: 0, id: 'a', function: raw }] }), ...finish('tool_calls')],
    change(JSON.stringify([{ old: 'milk', new: 'oat milk' }])),
    change({ old: 'oat', new: 'rice' }),
    says('Done.'),
  ])
  const { json, call: ask, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  await say('A list, please')
  const [made] = recordsOf((await json('GET', '/artifacts/')).list)
  const path = encodeURIComponent(String(made?.path))
  const preview = await ask('GET', `/artifacts/preview?path=${path}`)
  expect(await preview.json()).toMatchObject({ content: '- rice milk\n- `<b>`' })
})
