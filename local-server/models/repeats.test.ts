import { expect, test } from 'vitest'
import { repeatedEnd, watchCircles, watchForRepeats } from './repeats'

const page = Array.from({ length: 60 }, (_, at) => `<p>Paragraph ${at * at}</p>\n`).join('')
const table = Array.from({ length: 900 }, (_, at) => `${at},${at % 7},0,0,0,0\n`).join('')

test.each([
  ['copies of a page', `Intro:${page.repeat(12)}`, page.length * 11],
  ['one phrase', `Well:${'and so on'.repeat(2000)}`, 17_991],
  ['a page after a page', page.repeat(4), 0],
  ['many cells that are alike', `<main>${'<div class="cell"></div>'.repeat(400)}`, 0],
  ['a long table', table, 0],
])('%s', (_, text, repeated) => {
  expect(repeatedEnd(text)).toBe(repeated)
})

test('notices it while the text comes in pieces', () => {
  const heard = watchForRepeats()
  const pieces = page.repeat(97).match(/[^]{1,17}/g) ?? []
  const noticed = pieces.findIndex((piece) => heard(piece) > 0)
  expect(noticed * 17).toBeLessThan(page.length * 12)
  expect(noticed).toBeGreaterThan(0)
})

test.each([
  ['a list that never ends', (at: number) => `${at}. Milk and bread for the party\n`, true],
  ['a long list', (at: number) => `${at}. Guest ${at} brings bread\n`, false],
])('%s is told from others', (_, itemAt, isRepeated) => {
  const heard = watchForRepeats()
  const items = Array.from({ length: 1500 }, (__, at) => itemAt(at + 1))
  expect(items.some((item) => heard(item) > 0)).toBe(isRepeated)
})

test.each([
  ['ten entries in one form', (round: number) => ['open', `type ${round}`, 'send'], -1],
  ['two pages that lead to each other', () => ['open', 'back'], 3],
])('follows a task through %s', (_, stepsOf, stuckIn) => {
  const progress = watchCircles()
  const rounds = Array.from({ length: 10 }, (__, round) => stepsOf(round).map(progress))
  const stuck = rounds.findIndex((seen) => seen.includes('stuck'))
  expect(stuck).toBe(stuckIn)
})
