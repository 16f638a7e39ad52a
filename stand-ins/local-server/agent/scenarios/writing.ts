import type { Scenario } from './director'
import answer from './files/answer.md?raw'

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
  async play({ think, say }) {
    await think('Sales over months are a line; shares of products are a ring.')
    const sales = {
      type: 'line',
      data: {
        labels: ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun'],
        datasets: [
          { label: 'This year', data: [14.2, 13.9, 15.8, 16.4, 19.7, 20.3], tension: 0.35 },
          { label: 'Last year', data: [12.8, 13.1, 13.6, 14.9, 16.2, 17], tension: 0.35 },
        ],
      },
      options: { plugins: { title: { display: true, text: 'Sales in thousands' } } },
    }
    const shares = {
      type: 'doughnut',
      data: {
        labels: ['Rye', 'Baguette', 'Cardamom knots', 'Seeded loaf', 'Other'],
        datasets: [{ data: [34, 22, 19, 14, 11] }],
      },
      options: { plugins: { title: { display: true, text: 'Shares of sales in percent' } } },
    }
    await say(
      [
        '## Sales',
        'Since May the bakery sells about a fifth more than last year.',
        fence('chartjs', JSON.stringify(sales, null, 2)),
        'A third of it is rye:',
        fence('chartjs', JSON.stringify(shares, null, 2)),
      ].join('\n\n'),
    )
  },
}

const diagram: Scenario = {
  name: 'diagram',
  shows: 'draws a diagram',
  async play({ think, say }) {
    await think('The way of an order has one decision in it. A flowchart, from left to right.')
    await say(
      [
        '## The way of an order',
        fence(
          'mermaid',
          [
            'flowchart LR',
            '  order[Order] --> stock{Flour?}',
            '  stock -->|yes| bake[Mix and bake]',
            '  stock -->|no| mill[Call the mill]',
            '  mill --> bake',
            '  bake --> shop[Shop at seven]',
            '  bake --> market[Market on Saturday]',
          ].join('\n'),
        ),
        'Only one step can hold an order up: the call to the mill. Two more sacks in stock would take it away.',
      ].join('\n\n'),
    )
  },
}

export const writing = [markdown, chart, diagram]
