/*
 * Measures in the running App whether typing, new lines, opening and memory grow with the length
 * of a document. costsOf makes one document, opens it and works in it; beside then divides the
 * costs of a long one by those of a short one. This is done for reports of text blocks and for a
 * table, all in the same App and strictly one after the other, so the measurements don't disturb
 * each other.
 */
import { rm } from 'node:fs/promises'
import type { DocBlock } from '../../shared/documents/document'
import { createBlock } from '../../shared/documents/new-block'
import { type JourneyApp, startApp } from '../journeys/tools/app'
import { setUp } from '../journeys/tools/set-up-home'
import { openMadeDocument, PAINTED, untilQuiet, workOf } from './tools/app-document'
import type { Measured } from './tools/page'
import { valueAt } from './tools/tasks'

const KEYS = 40
const LINES = 11

/** A report as people write one: mostly text, some lists, a heading now and then. */
const reportOf = (count: number): readonly DocBlock[] =>
  Array.from({ length: count }, (_, at) => {
    const text = `In week ${at} the **Team** plan lost ${at % 9} customers; most notes name the seats, and \`${at}\` of them the price.`
    // Of ten blocks one is a heading, one a task, two are bullets and six are paragraphs. The mix
    // is the same at 30 and at 10,000, so only the length differs.
    if (at % 10 === 0) return createBlock('heading', { text: `Week ${at}` })
    if (at % 10 === 1) return createBlock('task', { text, done: at % 20 === 1 })
    return createBlock(at % 10 < 4 ? 'bullet' : 'paragraph', { text })
  })

const tableOf = (count: number): readonly DocBlock[] => [
  createBlock('paragraph', { text: 'All customers' }),
  createBlock('table', {
    columns: [
      { id: 'c_name', name: 'Name', kind: 'text' },
      { id: 'c_seats', name: 'Seats', kind: 'number' },
      { id: 'c_state', name: 'Status', kind: 'status', options: [{ name: 'Done', tone: 'green' }] },
    ],
    rows: Array.from({ length: count }, (_, at) => ({
      id: `r_${at}`,
      cells: { c_name: `Customer ${at}`, c_seats: String(at % 90), c_state: 'Done' },
    })),
  }),
]

interface Costs {
  readonly open: number
  /** From a key to its picture. */
  readonly key: number
  /** A line that is begun below, with all that follows until it is saved. */
  readonly line: number
  readonly held: number
}

async function costsOf(
  app: JourneyApp,
  blocks: readonly DocBlock[],
  field: string,
): Promise<Costs> {
  const open = await openMadeDocument(app, blocks)
  // Read before the typing, so it is the memory with the document just opened.
  const held = await app.heldBytes()
  await app.click(field)
  // From the end of the line, Enter begins a new one and does not split the text.
  await app.press('End')
  // Work that the opening and the click set going would otherwise be charged to the first key.
  await untilQuiet(app)
  const keys: number[] = []
  for (let at = 0; at < KEYS; at += 1) {
    const before = await app.workedMs()
    // Five letters and a space, again and again: 40 keys hold 6 spaces.
    await app.press(at % 6 === 5 ? 'Space' : 'a')
    await app.evaluate(PAINTED)
    // The cost is what workedMs gained from just before the key until its picture was there.
    keys.push((await app.workedMs()) - before)
  }
  const lines: number[] = []
  for (let at = 0; at < LINES; at += 1) {
    const line = await workOf(app, async () => {
      await app.press('Enter')
      await app.evaluate(PAINTED)
    })
    lines.push(line)
  }
  return { open, key: valueAt(0.5, keys), line: valueAt(0.5, lines), held }
}

/**
 * The limits are for the ratio, not for milliseconds: a key of 6 ms in the long document beside 4
 * ms in the short one just reaches 1.5.
 */
const beside = (long: Costs, short: Costs, what: string): readonly Measured[] => [
  { name: `a key in ${what}`, ratio: long.key / short.key, atMost: 1.5 },
  { name: `a new line in ${what}`, ratio: long.line / short.line, atMost: 2 },
  { name: `opening ${what}`, ratio: long.open / short.open, atMost: 3 },
  { name: `memory with ${what}`, ratio: long.held / short.held, atMost: 1.6 },
]

/** What length costs in the running App, with all that stands around a document there. */
export async function run(): Promise<readonly Measured[]> {
  const app = await startApp({ size: { width: 1200, height: 800 } })
  // The App runs from here on, so whatever fails below still has to end it and remove its home.
  try {
    await setUp(app)
    // Block 3 is a bullet near the top at either length. The space at the end keeps "In week 30"
    // from matching.
    const reports = (count: number) => costsOf(app, reportOf(count), 'In week 3 ')
    const tables = (count: number) => costsOf(app, tableOf(count), 'Customer 3')
    // The first one loads what all of them need.
    await reports(30)
    // The entries of the array are awaited from left to right, the short document before the long
    // one.
    const [short, long] = [await reports(30), await reports(10_000)]
    const [small, large] = [await tables(50), await tables(50_000)]
    return [
      ...beside(long, short, '10,000 blocks, beside 30'),
      ...beside(large, small, 'a table of 50,000 rows, beside 50'),
    ]
  } finally {
    // The App has to end before its folder is removed, or it could still write there.
    await app.quit()
    await rm(app.home, { recursive: true, force: true, maxRetries: 5 })
  }
}
