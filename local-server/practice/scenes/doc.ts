/*
 * Creates a document from markdown and then changes it step by step, with pauses between the steps
 * as if an agent were at work. The findings come first, then a chart that draws on their table,
 * then a heading with a pending block that is at last replaced by the proposal. The id of the
 * document ties the steps together, and block ids tie the chart to its table and the proposal to
 * its place.
 */
import { createBlock, newDocId } from '../../../shared/documents/new-block'
import type { DocOp } from '../../../shared/documents/operations/operation'
import type { Scenario } from './director'

/**
 * The chart finds its columns by the headers "Reason given" and "Left", so these must stay the
 * same in both places. The counts add up to the 45 notes named in the closing words: 31 + 6 + 5 +
 * 3.
 */
const OPENING = `
Team is the one plan where more customers left after the June change.

## Why they left

Of those who left, most **did not object to the price**. They have two or three people and did not want to pay for five seats.

| Reason given | Left | Last note | Follow-up |
|---|---|---|---|
| Seat minimum of five | 31 | 2026-07-31 | In progress |
| No shared folders | 6 | 2026-07-24 | Not started |
| The price itself | 5 | 2026-07-18 | Done |
| Closed the business | 3 | 2026-07-09 |  |
`

const PROPOSAL = `
Three changes, the cheapest first:

1. Sell Team from two seats
2. Let customers *pause* a seat they do not use
3. Offer shared folders in Solo

> We are three people. Two of those five seats would only ever hold coats.

- [ ] Ask billing what two seats would cost us
- [ ] Write to the 31 customers
`

/** Writes a document while the person looks on, and can write in it too. */
export const doc: Scenario = {
  name: 'doc',
  shows: 'writes a doc with a table and a chart, in which you can write at the same time',
  async play({ think, work, say, pause, stage }) {
    await think('The note should lead with the reason that most customers give.')
    const id = await stage.documents.create('Why Team customers left in July', OPENING)
    const write = async (...operations: readonly DocOp[]) => {
      await stage.documents.change(id, operations)
    }
    // Made ahead of its insertion, because its id is needed again for the replacement.
    const section = createBlock('pending', { intent: 'What we could change, cheapest first' })
    await work('Write doc', {}, 'Wrote the findings', { ms: 2000 })
    // The table was made from markdown, so its id has to be read back from the document.
    const table = stage.documents.read(id)?.tabs[0]?.blocks.find(({ type }) => type === 'table')
    const chart = createBlock('chart', {
      id: newDocId(),
      chart: 'hbar',
      title: 'What the exit notes name',
      unit: 'customers',
      source: { table: table?.id ?? '', x: 'Reason given', y: ['Left'] },
    })
    await write({ op: 'insert', position: 'end', blocks: [chart] })
    await work('Write doc', {}, 'Drew the reasons', { ms: 1500 })
    await write(
      {
        op: 'insert',
        position: 'end',
        blocks: [createBlock('heading', { text: 'What we could change' })],
      },
      { op: 'insert', position: 'end', blocks: [section] },
    )
    await pause(3000)
    // Aims at the block's id and not at a position, so text that the person adds meanwhile does
    // not shift the target.
    await write({ op: 'replace', target: section.id, markdown: PROPOSAL })
    await say(
      'The note is open beside the chat. It leads with the seat minimum, since 31 of 45 exit notes name it.',
    )
  },
}
