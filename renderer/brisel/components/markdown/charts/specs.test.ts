/*
 * Pins down how chart and diagram texts are read, limited and coloured. The chart half feeds JSON
 * through the parser and ready configurations through the theming, while the diagram half checks
 * node counting, label quoting, limits and the contrast of the palette. Both halves share one
 * translator, and expected errors are mostly written out as its English words. Themes are read
 * with null in place of an element, so the expected colours come from the theme object itself.
 */
import { describe, expect, test } from 'vitest'
import { sharedTranslator } from '../../../../lib/i18n'
import { contrastRatio } from '../../../../lib/look/colour'
import { chartIntentError, parseChartSpec } from './chart-spec'
import { readChartTheme, themeChartConfig } from './chart-theme'
import { countDiagramNodes, parseDiagramSpec, withQuotedLabels } from './diagram-spec'
import { diagramColours } from './diagram-theme'

const t = sharedTranslator('chat')
/**
 * Builds the smallest bar chart text, with the same data repeated in every set: `chart([1], 6)`
 * has six sets of one point.
 */
const chart = (data: readonly unknown[], sets = 1): string =>
  JSON.stringify({
    type: 'bar',
    data: { datasets: Array.from({ length: sets }, () => ({ data })) },
  })

describe('a chart', () => {
  // Spaces after the JSON change its size but not its meaning. The text is plain ASCII, so its
  // length equals its bytes.
  const padded = (bytes: number): string => {
    const text = chart([1])
    return `${text}${' '.repeat(bytes - text.length)}`
  }
  // An undefined third value means that the text must pass. Five sets of 100 points make 500 and
  // pass, while 501 points in a single set do not.
  test.each([
    ['as large as may be', padded(50_000), undefined],
    ['a byte too large', padded(50_001), / 50 KB$/],
    ['with all its points', chart(Array(100).fill(1), 5), undefined],
    ['with a point too many', chart(Array(501).fill(1)), /points \(501\); the limit is 500/],
    ['with a set too many', chart([1], 6), /datasets \(6\); the limit is 5/],
    ['without a type', '{"data": {}}', 'Missing chart type'],
    ['without sets', '{"type": "bar", "data": {"datasets": []}}', 'Invalid chart specification'],
    ['without points', '{"type": "bar", "data": {"datasets": [1]}}', 'Invalid chart specification'],
    ['that is a list', '[]', 'Invalid chart specification'],
    ['that is half there', '{"type": ', 'Invalid JSON in chart specification'],
  ])('%s', (_, text, error) => {
    const spec = parseChartSpec(text, t)
    // The absence of an error is checked apart, since toMatch takes only strings; a plain string
    // there matches as a part of the message.
    if (error === undefined) expect(spec.error).toBeUndefined()
    else expect(spec.error).toMatch(error)
  })

  test('may be fenced again and hold remarks, but nothing that runs', () => {
    // Covers a second fence, both kinds of remarks, trailing text after a comma and keys that must
    // vanish. The slashes inside the label have to survive, because they are within a string.
    const text = `\`\`\`json
      { "type": "bar", /* why */ "plugins": [1], // here
        "data": { "datasets": [{ "data": [1, "x => x"], "label": "see http://a // b" }] },
        "options": { "onClick": "async function () {}", "__proto__": 1, "a": "no function" } }
      \`\`\``
    // A function text in a list becomes null, so the points after it would keep their places,
    // whereas under a key the whole entry goes. "no function" stays, as the word alone does not
    // make a function.
    expect(parseChartSpec(text, t)).toEqual({
      config: {
        type: 'bar',
        data: { datasets: [{ data: [1, null], label: 'see http://a // b' }] },
        options: { a: 'no function' },
      },
    })
  })

  test('in the short form says why it is not drawn', () => {
    // A bar is a supported type and still gets an error, unlike the area below, which is refused
    // by its name.
    expect(chartIntentError('{"type": "bar"}', t)).toMatch(/requires a backend/)
    expect(chartIntentError('{"type": "area"}', t)).toMatch(/"area". Supported: bar, line, pie, sc/)
    // The text null is valid JSON but holds no object, and it gets the same message as broken
    // JSON.
    expect(chartIntentError('null', t)).toBe('Invalid JSON in chart specification')
  })

  test('takes the colours of the page where it has none', () => {
    const theme = readChartTheme(null)
    const pie = { type: 'pie', data: { datasets: [{ data: [1, 2] }] } }
    // A pie takes one series colour for each slice, so two points use the first two.
    const [accent, sage] = theme.series
    expect(themeChartConfig(pie, theme)).toMatchObject({
      data: { datasets: [{ backgroundColor: [accent, sage], borderColor: theme.surface }] },
    })
    // The set brings its own fill but no border: the fill must stay red and the border comes from
    // the theme.
    const bar = { type: 'bar', data: { datasets: [{ backgroundColor: 'red' }] } }
    const options = { responsive: false, devicePixelRatio: 9, scales: { x: {} } }
    const themed = themeChartConfig({ ...bar, options }, theme)
    expect(themed).toMatchObject({
      data: { datasets: [{ backgroundColor: 'red', borderColor: accent }] },
      options: { responsive: true, scales: { x: { grid: { color: theme.line } } } },
    })
    // toMatchObject ignores extra keys, so the dropped option needs a check of its own.
    expect(themed['options']).not.toHaveProperty('devicePixelRatio')
  })

  test('hides no data behind an area, and no line behind bars', () => {
    const theme = readChartTheme(null)
    // Three cases in one chart: a line with an area, a line without, and bars among the lines.
    // Lines get order -1, which Chart.js draws above the bars with their default of 0.
    const datasets = [{ data: [1], fill: '+1' }, { data: [1] }, { data: [1], type: 'bar' }]
    const seeThrough = expect.stringContaining('transparent')
    const area = (target: string) => ({ fill: { target, above: seeThrough, below: seeThrough } })
    const lines = themeChartConfig({ type: 'line', data: { datasets } }, theme)
    expect(lines).toMatchObject({
      data: { datasets: [{ ...area('+1'), order: -1 }, { order: -1 }, { type: 'bar' }] },
    })
    // A line that asked for no area must not gain one.
    expect(lines).not.toHaveProperty('data.datasets.1.fill')
    expect(lines).not.toHaveProperty('data.datasets.2.order')
    const radar = { type: 'radar', data: { datasets: [{ data: [1] }] } }
    expect(themeChartConfig(radar, theme)).toMatchObject({ data: { datasets: [area('start')] } })
  })
})

describe('a diagram', () => {
  // Counted are distinct names, not mentions: B stands in two lines of the first case and the
  // result is still 3. Edge words, labels, remarks, the subgraph name and message text add
  // nothing.
  test.each([
    ['A-->B\nB-->C', 3],
    ['A & B --> C', 3],
    ['A -- yes --> B', 2],
    ['A[Start] --> B(End)', 2],
    ['A -->|no| B{Is "it" so?}', 2],
    ['subgraph X\nA --> B %% C --> D\nend', 2],
    ['participant Alice\nAlice->>Bob: hi Carol', 2],
  ])('%j names so many things', (lines, count) => {
    expect(countDiagramNodes(`graph TD\n${lines}`)).toBe(count)
  })

  test('has quotes around labels with brackets', () => {
    // The last label already has a bracket as part of its shape, `[(`, so it must come through
    // without quotes.
    const written = 'graph TD\nA[Start (now)] -->|yes (x)| B{OK (so far)?} --> C[(Sales)]'
    expect(withQuotedLabels(written)).toBe(
      'graph TD\nA["Start (now)"] -->|"yes (x)"| B{"OK (so far)?"} --> C[(Sales)]',
    )
  })

  // Yields one bare node a line, n0 to n99 for a length of 100, which is exactly the limit.
  const chain = (length: number): string =>
    ['graph TD', ...Array.from({ length }, (_, at) => `n${at}`)].join('\n')
  test.each([
    ['\n \n', 'The diagram is empty'],
    [chain(100), undefined],
    [chain(101), 'Too many nodes (101); the limit is 100'],
    [`graph TD\n%%${'x'.repeat(20_000)}`, t('markdown.chart.tooLarge', { limit: 20 })],
  ])('is drawn within its limits', (text, error) => {
    expect(parseDiagramSpec(text, t).error).toBe(error)
  })

  test.each([
    ['light', {}],
    ['dark', { surface: 'rgb(14, 21, 36)', ink: 'rgb(238, 242, 250)' }],
  ])('has colours of its own for each part, with readable words on them: %s', (_, look) => {
    // The light case keeps the default theme; the dark one replaces surface and ink.
    const theme = { ...readChartTheme(null), ...look }
    const colours = diagramColours(theme)
    expect(new Set(colours).size).toBe(12)
    // The dark value is rgb(14, 21, 36) written in hex, so contrast is measured against the same
    // surface.
    const surface = 'surface' in look ? '#0e1524' : '#ffffff'
    for (const colour of colours) expect(contrastRatio(colour, surface)).toBeGreaterThan(4.5)
  })
})
