import { expect, test } from 'vitest'
import { readPackage } from '../reading/office'
import { contentFor } from './from-text'

const written = (name: string, text: string) => {
  const file = contentFor(name, text)
  return file.ok ? readPackage(Buffer.from(file.content)) : file.reason
}

const budget = `Month,Sales,"Rent, light"
January,1200.5,=300+50
February,900,350
Total,=SUM(B2,B3),=SUM(C2:C3)
Left,=B4-C4,=ROUND(C4/B4*100;1)`

test('a spreadsheet has numbers, formulas and what they come to', () => {
  const sheets = written(
    'budget.xlsx',
    `${budget}\n[Sheet Other/one]\n| A | B |\n|---|--:|\n| 01 | **2** |`,
  )
  expect(sheets).toBe(
    `[Sheet Sheet 1]
Month,Sales,"Rent, light"
January,1200.5,350
February,900,350
Total,2100.5,700
Left,1400.5,33.3
[Sheet Other one]
A,B
01,2`,
  )
})

test('a document has its headings, points and tables, and slides their points', () => {
  const text =
    '# Offer\nDear *all*,\nhello **there**.\n\n- one\n- two\n\n| A | B |\n|---|---|\n| 1 | 2 |\n\n## End\nBye'
  expect(written('offer.docx', text)).toBe(
    'Offer\nDear all, hello there.\n•\u2002one\n•\u2002two\nA\tB\t\n1\t2\t\n\nEnd\nBye',
  )
  expect(written('talk.pptx', '# One\n\n# Two\n- a\n- b')).toBe(
    '[Slide 1]\nOne\n\n[Slide 2]\nTwo\na\nb',
  )
})

test.each([
  ['report.pdf', 'Hello', /cannot be written as text.*\.docx/],
  ['budget.xlsx', 'UEsDBBQABgAIAAAAIQ', /comma-separated/],
])('%s is refused in words that say what to do', (name, text, words) => {
  expect(written(name, text)).toMatch(words)
})
