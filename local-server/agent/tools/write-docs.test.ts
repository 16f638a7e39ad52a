import { expect, test } from 'vitest'
import { asList, asRecord, asText, recordsOf } from '../../../shared/json'
import { startTestServer } from '../../testing'
import { calls, says, startTestProvider } from '../../models/test-provider'

const NOTE = 'Most name the *seats*.\n\n| Reason | Left |\n|---|---|\n| Seats | 31 |\n| Price | 5 |'

test('a model writes a doc, reads it by its blocks, and changes only those that it names', async () => {
  const answers = [calls('create_doc', { title: 'Why they left', markdown: NOTE }), says('Done')]
  const provider = await startTestProvider(answers)
  const { json, say } = await startTestServer()
  await json('PUT', '/settings/openai_base_url', { value: provider.url })
  await say('Write it down', { conversation: 'task-1' })
  const [card] = recordsOf((await json('GET', '/artifacts')).list)
  const path = `/docs/general/${asText(card?.id)}`
  const blocksNow = async () =>
    recordsOf(asRecord(recordsOf(asRecord((await json('GET', path)).doc).tabs)[0]).blocks)
  const [words, table] = await blocksNow()

  answers.push(
    calls('read_doc', { doc: 'Why they left' }),
    calls('change_doc', {
      doc: asText(card?.id),
      changes: [
        { action: 'replace', block: words?.id, markdown: 'Nearly all name the **seats**.' },
        {
          action: 'chart',
          block: table?.id,
          chart: { title: 'Reasons', x: 'Reason', y: ['Left'] },
        },
        { action: 'insert', markdown: '## Next' },
      ],
    }),
    calls('change_doc', {
      doc: asText(card?.id),
      changes: [{ action: 'delete', block: 'b_gone' }],
    }),
    says('Done'),
  )
  const docContext = { artifactId: card?.id, selection: { blockIds: [words?.id], quote: 'seats' } }
  await say('Say how many', { conversation: 'task-1', doc_context: docContext })
  const asked = JSON.stringify(provider.seen.at(-1)?.body)
  expect(asked).toContain('Selected there: “seats”')
  expect(asked).toContain(`[${asText(words?.id)}] Most name the *seats*.`)
  expect(asked).toContain('There is no block b_gone.')
  const after = await blocksNow()
  expect(after.map(({ type }) => type)).toEqual(['paragraph', 'table', 'chart', 'heading'])
  expect(after[0]).toMatchObject({ id: words?.id, text: 'Nearly all name the **seats**.' })
  expect(asList(asRecord(after[2]?.source).y)).toEqual(['Left'])

  // It is known by the name that the person gives it, and is no file to write in.
  await json('POST', `${path}/ops`, { ops: [{ op: 'rename_doc', title: 'July' }] })
  answers.push(
    calls('change_file', { file: 'July', changes: [{ old: 'seats', new: 'x' }], summary: 'x' }),
    calls('read_doc', { doc: 'July' }),
    calls('change_doc', { doc: 'July', version: 1 }),
    says('Done'),
  )
  await say('Undo all that', { conversation: 'task-1' })
  const told = JSON.stringify(provider.seen.at(-1)?.body)
  expect(told).toContain('July is a doc')
  expect(told).toContain('1: you changed')
  expect(await blocksNow()).toEqual([words, table])
})
