import { describe, expect, test } from 'vitest'
import { escapeInlineText } from './escape'
import { inlineHtml, inlineText } from './render'
import { readRuns, type InlineRun, type Mark } from './runs'
import { joinInline, writeInline } from './write'

const chipText = (kind: string, value: string) =>
  kind === 'user' && value === 'me' ? 'You' : value
const html = (source: string) => inlineHtml(source, chipText)

describe('markup', () => {
  test.each([
    ['**bold** and __bold__', '<strong>bold</strong> and <strong>bold</strong>'],
    ['w*or*d w_or_d', 'w<em>or</em>d w_or_d'],
    ['~a~ ~~b~~ ~~~c~~~', '~a~ <s>b</s> ~~~c~~~'],
    ['*a**', '<em>a</em>*'],
    ['***a***', '<em><strong>a</strong></em>'],
    ['**a *b* c**', '<strong>a <em>b</em> c</strong>'],
    ['* a * b', '* a * b'],
    ['`*a*` ` `` x', '<code>*a*</code> <code> </code>` x'],
    ['a\\*b\\* \\q', 'a*b* \\q'],
    ['a\nb', 'a<br>b'],
    ['<b>"&', '&lt;b&gt;&quot;&amp;'],
  ])('%s', (source, expected) => expect(html(source)).toBe(expected))

  const link = (href: string, text: string) =>
    `<a href="${href}" target="_blank" rel="noopener noreferrer">${text}</a>`

  test.each([
    ['[a](https://x.y/z)', link('https://x.y/z', 'a')],
    ['[a](MAILTO:me@x.y)', link('MAILTO:me@x.y', 'a')],
    [
      '[](https://x.y) [a](ftp://x) [a](https://x y)',
      '[](https://x.y) [a](ftp://x) [a](https://x y)',
    ],
    ['[[a](https://x) b](https://y)', `[${link('https://x', 'a')} b](https://y)`],
    ['**[a](https://x)**', `<strong>${link('https://x', 'a')}</strong>`],
    ['*a [b*](https://x) c*', `<em>a ${link('https://x', 'b*')} c</em>`],
    ['[a](https://x/"y")', link('https://x/&quot;y&quot;', 'a')],
    ['[a](javascript:alert)', '[a](javascript:alert)'],
  ])('%s', (source, expected) => expect(html(source)).toBe(expected))

  test('chips', () => {
    expect(html('{{ user : me }}')).toBe(
      '<span contenteditable="false" data-chip="user:me" class="doc-chip doc-chip--user">You</span>',
    )
    expect(html('{{status:Done}}')).toContain('doc-tone--green')
    expect(html('{{date:}} {{USER:me}} {{date:a}b}}')).toBe('{{date:}} {{USER:me}} {{date:a}b}}')
    expect(inlineText('by **{{user:me}}** `x`', chipText)).toBe('by You x')
  })
})

describe('writing', () => {
  test.each([
    ['2*3', '2\\*3'],
    ['snake_case _start end_', 'snake_case \\_start end\\_'],
    ['a~b~~c', 'a~b\\~\\~c'],
    ['{{date:x}}', '\\{{date:x}}'],
    ['[a] [b](c)', '\\[a] \\[b](c)'],
    ['a\\b', 'a\\\\b'],
  ])('text %s', (text, expected) => expect(escapeInlineText(text)).toBe(expected))

  test.each([
    ['**a**', '**b**', '**ab**'],
    ['x *a*', '*b* y', 'x *ab* y'],
    ['~~a~~', '~~b~~', '~~ab~~'],
    ['[a](https://x)', '[b](https://x)', '[ab](https://x)'],
    ['**a**', 'b', '**a**b'],
    ['{{date:1}}', '{{date:2}}', '{{date:1}}{{date:2}}'],
  ])('joins %s and %s', (a, b, joined) => expect(joinInline(a, b)).toBe(joined))

  test('space at the edges of a mark goes outside, and between words stays within', () => {
    const bold = (text: string): InlineRun => ({ kind: 'text', text, marks: ['strong'] })
    expect(writeInline([bold(' a b ')])).toBe(' **a b** ')
    expect(writeInline([bold('a'), bold(' '), bold('b')])).toBe('**a b**')
    expect(writeInline([bold(' ')])).toBe(' ')
  })

  test('a backtick within code is kept', () => {
    expect(html(writeInline([{ kind: 'code', text: 'a`b', marks: [] }]))).toBe(
      '<code>a</code>`<code>b</code>',
    )
  })

  /** Numbers that look random and are the same in every run. */
  const numbers = (seed: number) => () => {
    seed = (seed * 1_103_515_245 + 12_345) % 2_147_483_648
    return seed / 2_147_483_648
  }

  test('whatever is written reads as the same text with the same marks', () => {
    const random = numbers(7)
    const pick = <Item>(items: readonly Item[]): Item =>
      items[Math.floor(random() * items.length)] as Item
    const texts = [
      'a',
      'word ',
      ' b',
      '*',
      '_',
      '~',
      '~~',
      '[',
      '](',
      '{{',
      '`',
      '\\',
      '.',
      '日',
      '1',
    ]
    const marks: readonly (readonly Mark[])[] = [
      [],
      [],
      ['strong'],
      ['em'],
      ['s'],
      ['strong', 'em'],
      ['strong', 'em', 's'],
      [{ href: 'https://x.y/(a b)' }],
      [{ href: 'https://x.y' }, 'strong'],
    ]
    const shown = (runs: readonly InlineRun[], kept: (mark: Mark) => boolean) => {
      return runs.flatMap((run) => {
        const names = run.marks
          .filter(kept)
          .map((mark) => (typeof mark === 'object' ? 'link' : mark))
          .toSorted()
        return run.text.split('').map((one) => (one.trim() ? `${one} ${names.join()}` : one))
      })
    }
    let slanted = 0
    const ROUNDS = 3000
    for (let round = 0; round < ROUNDS; round += 1) {
      const runs = Array.from({ length: 1 + Math.floor(random() * 5) }, () => ({
        kind: 'text' as const,
        text: pick(texts),
        marks: pick(marks),
      }))
      const source = writeInline(runs)
      const read = readRuns(source)
      const upright = (mark: Mark) => mark !== 'em'
      expect(shown(read, upright), source).toEqual(shown(runs, upright))
      if (shown(read, () => true).join() === shown(runs, () => true).join()) slanted += 1
    }
    expect(slanted / ROUNDS).toBeGreaterThan(0.99)
  })
})
