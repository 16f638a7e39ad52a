/*
 * Checks the way of a figure from the server's payload to its mark in the answer. A payload is
 * parsed into a table, joined with the steps of the turn and worded as a sentence; apart from
 * that, figures are moved along with a cut answer or found again in a reshaped one. The expected
 * positions are offsets into the literal strings, so a change to a string moves them.
 */
import { describe, expect, test } from 'vitest'
import {
  answerFromRanges,
  figureSourceLabel,
  figureSourcesForSteps,
  hasDisplayableFigure,
  locateFigureSources,
  parseFigureSources,
} from './figure-sources'
import type { Figure, TurnStep } from './types'

const figure = (text: string, start: number, more: Partial<Figure> = {}): Figure => ({
  text,
  start,
  end: start + text.length,
  origin: 'none',
  sources: [],
  ...more,
})

describe('the server’s table', () => {
  // The first entry for s1 wins over the second, s2 has a wrong value in each field, and the last
  // two entries have no id to be known by.
  const steps = [
    { tool_use_id: 's1', kind: 'file', label: 'sales.csv', path: 'data/sales.csv' },
    { tool_use_id: 's1', kind: 'web' },
    {
      tool_use_id: 's2',
      kind: 'odd',
      path: '../secret',
      url: 'https://a:b@x.example',
      attachment_id: 'a/b',
    },
    { tool_use_id: 's3', path: 'C:\\x', url: 'file:///etc', queries: ['select 1', '', 5] },
    { kind: 'web' },
    null,
  ]

  test('keeps what is whole and leads nowhere else', () => {
    // One figure is left of three: 'guess' is no known origin and 0.5 is no whole position. Its
    // source 'x' goes too, because no step has that id.
    const table = parseFigureSources({
      project_id: '',
      steps,
      figures: [
        {
          start: 0,
          end: 2,
          text: '12',
          origin: 'step',
          sources: [{ tool_use_id: 's1', page: 2 }, { tool_use_id: 'x' }],
        },
        { start: 0, end: 2, text: '12', origin: 'guess' },
        { start: 0.5, end: 2, text: '12', origin: 'none' },
      ],
    })
    expect(table?.steps).toMatchObject([
      { tool_use_id: 's1', kind: 'file', path: 'data/sales.csv' },
      { tool_use_id: 's2', kind: 'step', path: null, url: null, attachment_id: null },
      { tool_use_id: 's3', path: null, url: null, queries: ['select 1'] },
    ])
    expect(table?.figures).toEqual([
      figure('12', 0, { origin: 'step', sources: [{ tool_use_id: 's1', page: 2 }] }),
    ])
    expect(parseFigureSources({ steps })).toBeNull()
  })

  test('names the source of each figure', () => {
    const sources = (...ids: readonly string[]) =>
      ids.map((id) => ({ tool_use_id: id, page: null }))
    const table = parseFigureSources({
      steps: [...steps, { tool_use_id: 'q', kind: 'query' }],
      figures: [
        figure('1', 0, { origin: 'step', sources: [{ tool_use_id: 's1', page: 2 }] }),
        figure('2', 0, { origin: 'step', sources: sources('q', 's1', 's2') }),
        figure('3', 0, { origin: 'earlier_answer' }),
        figure('4', 0, { origin: 'step' }),
      ],
    })
    // Only 'q' has a step in the turn, so the second figure gets 'step-4' for its first source and
    // null for the other two.
    const tool = { id: 'step-4', badge: 'Tool', _toolUseId: 'q', _isToolCall: true } as TurnStep
    const figures = figureSourcesForSteps(table, [tool]) ?? []
    expect(figures.map(figureSourceLabel)).toEqual([
      'From sales.csv, page 2',
      'From a query and 2 more',
      'Repeated from an earlier answer',
      '',
    ])
    expect(figures[1]?.sources.map(({ stepId }) => stepId)).toEqual(['step-4', null, null])
    expect(hasDisplayableFigure(figures.slice(3))).toBe(false)
    expect(hasDisplayableFigure(figures)).toBe(true)
  })

  test('moves with an answer that is a part of what was written', () => {
    const written = 'Note 10. Then 20 and 30.'
    // 'n 20' starts at 12, before the range that begins at 14, so it is dropped although its
    // digits are kept.
    const table = {
      project_id: null,
      steps: [],
      figures: [figure('10', 5), figure('20', 14), figure('30', 21), figure('n 20', 12)],
    }
    const map = (...ranges: readonly (readonly [number, number])[]) => ({
      sourceLength: written.length,
      ranges,
    })
    // The first range drops 14 characters, which puts 20 at 0. The second drops 21 - 3 = 18, which
    // puts 30 at 3.
    const moved = answerFromRanges(table, written, '20 30.', map([14, 17], [21, 24]))
    expect(moved?.figures).toEqual([figure('20', 0), figure('30', 3)])
    expect(answerFromRanges(table, written, written, map([0, written.length]))).toBe(table)
    expect(answerFromRanges(table, written, '20 31.', map([14, 17], [21, 24]))).toBeNull()
    // The map was made for 24 characters and 'Note' has 4.
    expect(answerFromRanges(table, 'Note', 'Note', map([0, 4]))).toBeNull()
    expect(answerFromRanges(table, null, '', map())).toBeNull()
  })
})

describe('the place of a figure', () => {
  test.each([
    ['12', 'In 2012 it was 12', 15],
    ['12', 'It was __12__.', 9],
    ['12', 'It was a__12__', null],
    ['3', 'See page 3.', 9],
    ['1.5', 'x1.5 and 1.50', null],
    ['20', 'From 10-20 loaves', 8],
    ['20', 'From US$10-20', 11],
    ['20', 'The ABC-20', null],
    ['30', 'Call 10-20-30', null],
    ['1,000', '1,000,000 or 1,000', 13],
    ['234', '1,234,567', null],
    ['5', 'Größe5 or ５5', null],
  ])('%s in "%s" is at %s', (text, answer, place) => {
    // Where it was recorded says nothing: the text was another one.
    const found = locateFigureSources(answer, [figure(text, 999)])
    expect(found[0]?.start ?? null).toBe(place)
  })

  test('is the same one in order in a reshaped text', () => {
    const original = '12 apples, 12 pears'
    const locate = (answer: string, skipped: readonly { start: number; end: number }[] = []) =>
      locateFigureSources(answer, [figure('12', 11), figure('12', 0)], { original, skipped })
    expect(locate('**12** apples, **12** pears')).toEqual([
      { index: 1, start: 2, end: 4 },
      { index: 0, start: 17, end: 19 },
    ])
    // The first 12 has an exact place, but a skipped one, so it gets no mark instead of moving on
    // to the other 12.
    expect(locate('`12` or 12', [{ start: 0, end: 4 }])).toEqual([{ index: 0, start: 8, end: 10 }])
    // Three places against two in the original leave no order to trust, so both figures go to the
    // nearest free place.
    expect(locate('12, 12 and 12').map(({ index, start }) => [index, start])).toEqual([
      [1, 0],
      [0, 11],
    ])
  })
})
