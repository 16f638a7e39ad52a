import type { Scenario } from './director'
import answer from './files/answer.md?raw'
import { sceneTextsIn } from './texts/scene-texts'

const markdown: Scenario = {
  name: 'markdown',
  shows: 'writes a long answer with code, tables, lists and formulas',
  async play({ think, say }) {
    await think('A long answer. Headings will help to find things again.')
    await say(answer)
  },
}

const fence = (language: string, body: string) => `\`\`\`${language}\n${body}\n\`\`\``

const chart: Scenario = {
  name: 'chart',
  shows: 'draws charts',
  async play({ think, conclude }, { locale }) {
    const { chart: texts } = sceneTextsIn(locale)
    const month = new Intl.DateTimeFormat(locale, { month: 'short', timeZone: 'UTC' })
    await think(texts.thought)
    const titled = (text: string) => ({ plugins: { title: { display: true, text } } })
    const sales = {
      type: 'line',
      data: {
        labels: Array.from({ length: 6 }, (_, at) => month.format(Date.UTC(2026, at))),
        datasets: [
          { label: texts.thisYear, data: [14.2, 13.9, 15.8, 16.4, 19.7, 20.3] },
          { label: texts.lastYear, data: [12.8, 13.1, 13.6, 14.9, 16.2, 17] },
        ],
      },
      options: titled(texts.salesTitle),
    }
    const shares = {
      type: 'doughnut',
      data: { labels: texts.breads, datasets: [{ data: [34, 22, 19, 14, 11] }] },
      options: titled(texts.sharesTitle),
    }
    await conclude(
      [
        `## ${texts.heading}`,
        texts.intro,
        fence('chartjs', JSON.stringify(sales, null, 2)),
        texts.between,
        fence('chartjs', JSON.stringify(shares, null, 2)),
      ].join('\n\n'),
    )
  },
}

const diagram: Scenario = {
  name: 'diagram',
  shows: 'draws a diagram',
  async play({ think, conclude }, { locale }) {
    const { diagram: texts } = sceneTextsIn(locale)
    await think(texts.thought)
    const flow = [
      // Wider than an answer, it would be cut.
      'flowchart TB',
      `  order[${texts.order}] --> stock{${texts.flour}}`,
      `  stock -->|${texts.yes}| bake[${texts.bake}]`,
      `  stock -->|${texts.no}| mill[${texts.mill}]`,
      '  mill --> bake',
      `  bake --> shop[${texts.shop}]`,
      `  bake --> market[${texts.market}]`,
    ]
    await conclude(
      [`## ${texts.heading}`, fence('mermaid', flow.join('\n')), texts.closing].join('\n\n'),
    )
  },
}

export const writing = [markdown, chart, diagram]
