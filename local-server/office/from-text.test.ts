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

test('amounts are numbers, however the file writes them', () => {
  const german =
    'Posten;Netto;Steuer;Art.\nBrot;1.200,50 €;7 %;0123\nMehl;950;19 %;1.000\nSumme;=SUM(B2:B3);;'
  expect(written('kosten.xlsx', german)).toBe(
    '[Sheet Sheet 1]\nPosten,Netto,Steuer,Art.\nBrot,1200.5,0.07,0123\nMehl,950,0.19,1000\nSumme,2150.5,,',
  )
  expect(written('costs.xlsx', 'Item,Net\nBread,"$1,200.50"\nFlour,1.25')).toContain(
    'Bread,1200.5\nFlour,1.25',
  )
})

test('a document has its headings, points and tables, and slides their points', () => {
  const text =
    '# Offer\nDear *all*,\nhello **there**.\n\n- one\n- two\n\n| A | B |\n|---|---|\n| 1 | 2 |\n\n## End\nBye'
  expect(written('offer.docx', text)).toBe(
    '# Offer\n\nDear *all*, hello **there**.\n\n- one\n- two\n\n| A | B |\n| --- | --- |\n| 1 | 2 |\n\n## End\n\nBye',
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
