// A spreadsheet and a letter, as models write them who know nothing of this app, are changed on request.
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { calls, says, startTestProvider } from '../../local-server/models/test-provider'
import { readPackage } from '../../local-server/reading/office/package'
import { recordsOf } from '../../shared/json'
import { journey, type JourneyApp } from './tools/app'

/**
 * The first sheet has no heading line, yet the summary calls it 'Sheet 1', the name it has when
 * read again. Prices are text with a currency sign that the formulas must still reckon with: 20 ×
 * €1.35 is €27.00 and 4 × €0.80 is €3.20. With salt for €0.90 the total is €31.10, and it moves
 * from row 4 to row 5.
 */
const COSTS = `Item,Quantity,Price,Total
Flour,20,"€1.35",=B2*C2
Yeast,4,"€0.80",=B3*C3
Total,,,=SUM(D2:D3)

[Sheet Summary]
What,Amount
All,='Sheet 1'!D4
Flour,"=SUMIF('Sheet 1'!A2:A3,""Flour"",'Sheet 1'!D2:D3)"`

/** As it is read again: the formulas below the new row have followed. */
const COSTS_WITH_SALT = `[Sheet Sheet 1]
Item,Quantity,Price,Total
Flour,20,€1.35,=B2*C2 → €27.00
Yeast,4,€0.80,=B3*C3 → €3.20
Salt,2,€0.45,=B4*C4 → €0.90
Total,,,=SUM(D2:D4) → €31.10
[Sheet Summary]
What,Amount
All,='Sheet 1'!D5 → €31.10
Flour,"=SUMIF('Sheet 1'!A2:A4,""Flour"",'Sheet 1'!D2:D4) → €27.00"`

/**
 * The name stands in bold and occurs once, so the change has to reach inside a formatted run and
 * leave the rest alone.
 */
const OFFER = `# Offer for your summer party

Dear Ms **Miller**,

thank you for asking. We would bake:

- Rye bread
- Plum cake

## Prices

| Item | Price |
|------|------:|
| Rye bread | €64.00 |
| Plum cake | €88.50 |

Kind regards`

/**
 * The old text is replaced whole, which is why the salt change repeats 'Total,,,' at its end. Its
 * own formula already says row 4, where the new line comes to stand.
 */
const change = (file: string, old: string, next: string) =>
  calls('change_file', { file, summary: 'Changed', changes: [{ old, new: next }] })

/** What the model does when it is asked for this. */
const WORK = {
  'What does the baking cost?': calls('create_file', {
    title: 'Costs',
    filename: 'costs.xlsx',
    content: COSTS,
  }),
  'Salt is missing': change('costs.xlsx', 'Total,,,', 'Salt,2,€0.45,=B4*C4\nTotal,,,'),
  'Write an offer': calls('create_file', {
    title: 'Offer',
    filename: 'offer.docx',
    content: OFFER,
  }),
  'Her name is Muller': change('offer.docx', '**Miller**', '**Muller**'),
}

type Question = keyof typeof WORK

/**
 * Finds the first file below an artifacts folder whose path ends in the name. Without a match the
 * path is the home folder itself, and reading that fails.
 */
async function textOf({ home }: JourneyApp, name: string): Promise<string | null> {
  const files = await readdir(home, { recursive: true })
  const file = files.find((one) => one.includes('artifacts') && one.endsWith(name)) ?? ''
  return readPackage(await readFile(join(home, file)))
}

async function makeAndChange(app: JourneyApp, first: Question, then: Question): Promise<void> {
  await app.press('Control+n')
  await app.see('Create slides')
  await app.type(first)
  await app.press('Enter')
  await app.see('That is done.')
  await app.click('.chat-artifact-title')
  await app.click('Ask for a change')
  await app.type(then)
  await app.press('Enter')
  // Waiting for the second revision keeps a caller of textOf from reading the file as it was
  // before the change.
  await app.see('Draft · Revision 2')
  await app.see('.artifact-viewer .document-preview:not(:has(.document-preview-loading)) iframe')
}

test('a spreadsheet keeps its formulas and currency when it is changed, and a letter its layout', async () => {
  // A question as the last message gets its tool call. After the call the last message is no
  // longer the user's, so the model says it is done and the turn ends.
  const { url } = await startTestProvider(({ messages }) => {
    const last = recordsOf(messages).at(-1)
    const asked = JSON.stringify(last?.content)
    const found = Object.entries(WORK).find(([question]) => asked.includes(question))
    return last?.role === 'user' && found ? found[1] : says('That is done.')
  })
  await journey('office files', { isSetUp: true, ownModel: url }, async (app) => {
    await makeAndChange(app, 'What does the baking cost?', 'Salt is missing')
    expect(await textOf(app, 'costs.xlsx')).toBe(COSTS_WITH_SALT)
    await app.click('Close')
    await app.notSee('.artifact-viewer')

    await makeAndChange(app, 'Write an offer', 'Her name is Muller')
    // The letter comes back as it was written but for the table's ruler, which is read in one
    // plain form without the alignment.
    const changed = OFFER.replace('Miller', 'Muller').replace('|------|------:|', '| --- | --- |')
    expect(await textOf(app, 'offer.docx')).toBe(changed)
  })
})
