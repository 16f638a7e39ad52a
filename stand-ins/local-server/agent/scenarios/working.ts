import { SALES_BY_DAY, LABELS, layOut, read, writeLabel } from './bakery'
import type { Scenario } from './director'

const research: Scenario = {
  name: 'research',
  shows: 'reads several sources and says where each figure came from',
  async play(director, task) {
    const { think, work, say, cite, stage, pause } = director
    stage.emit({
      type: 'response.first_take.delta',
      delta: 'Rye has become dearer; I am checking by how much.',
    })
    stage.emit({ type: 'response.first_take.done' })
    await think('Two things are needed: what the bakery paid, and what the market did meanwhile.')
    const file = await read(director, task, 'flour.csv', { steps: ['Reading 11 months'] })
    await say('The purchases are clear. Now the market.')
    const web = await work(
      'Search the web',
      { query: 'rye flour wholesale price 2026' },
      'Grain report, autumn 2026: rye up 21 % on the year after a wet harvest.',
      { ms: 2200, steps: ['Searching', 'Reading the grain report'] },
    )
    await pause(300)
    await say(
      [
        '## Flour prices this year',
        'Rye rose from **0.92** to **1.18** a kilo, which is 28 % more. The market rose by 21 %, so about a quarter of the increase is the supplier’s own.',
        '| | January | November |\n|---|--:|--:|\n| Rye | 0.92 | 1.18 |\n| Spelt | 1.41 | 1.43 |',
        'A second offer would be worth the call: at 1.5 tonnes a year the difference comes to roughly 100. The bakery and the grain report are made up.',
      ].join('\n\n'),
    )
    cite(
      [
        { tool_use_id: file, kind: 'file', label: 'flour.csv', path: 'bakery/flour.csv' },
        {
          tool_use_id: web,
          kind: 'web',
          label: 'Grain report',
          url: 'https://grain.example/autumn',
          requests: ['rye flour wholesale price 2026'],
        },
      ],
      [
        { text: '0.92', from: file },
        { text: '1.18', from: file },
        { text: '21 %', from: web },
        { text: '0.92', from: file },
        { text: '1.18', from: file },
        { text: '1.41', from: file },
        { text: '1.43', from: file },
        { text: '100', from: 'none' },
      ],
    )
  },
}

const WEEK = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']

/** What the code below prints. */
const averages = WEEK.map((name, at) => {
  const sales = SALES_BY_DAY.filter(({ date }) => (date.getUTCDay() + 6) % 7 === at)
  const sum = sales.reduce((total, day) => total + day.sales, 0)
  return { name, sales: Math.round(sum / sales.length) }
})

const code: Scenario = {
  name: 'code',
  shows: 'runs a calculation, gets it wrong and mends it',
  async play({ think, run, say }, task) {
    await think('Averages by weekday. A few lines of code are quicker than reading the table.')
    const path = await layOut(task, 'sales.csv')
    const description = 'Average sales by weekday'
    const work = `import csv
from datetime import date

week = {}
for row in csv.DictReader(open('${path}')):
    day = date.fromisoformat(row['Date']).strftime('%a')
    week.setdefault(day, []).append(float(row['Sales, in euros']))
for day in '${WEEK.join(' ')}'.split():
    print(day, round(mean(week[day])))`
    const errors = "NameError: name 'mean' is not defined"
    await run({ description, code: work, output: '', errors, ms: 700 })
    await run({
      description,
      code: `from statistics import mean\n${work}`,
      output: averages.map(({ name, sales }) => `${name} ${sales}\n`).join(''),
    })
    const others = averages.filter(({ name }) => name !== 'Sat').map(({ sales }) => sales)
    const saturday = averages.find(({ name }) => name === 'Sat')?.sales.toLocaleString('en')
    await say(
      `Saturday brings in about **twice as much** as any other day: ${saturday} euros against ${Math.min(...others)} to ${Math.max(...others)}.\n\nIf you bake one batch more, bake it on Friday night.`,
    )
  },
}

const long: Scenario = {
  name: 'long',
  shows: 'works for a minute, so that you can add a message or stop it',
  async play({ think, work, say, pause, stage }, task) {
    const path = await layOut(task, 'labels.csv')
    const wrong = LABELS.filter(([, label, recipe]) => label !== recipe)
    const allergens = new Set(LABELS.flatMap(([, , recipe]) => recipe.split(', ')))
    const written = await Promise.all(wrong.map((label) => writeLabel(task, label)))
    const stages = [
      ['Read the recipes', `${LABELS.length} recipes`],
      ['Look up allergens', [...allergens].join(', ')],
      ['Check the labels', `${wrong.length} labels lack sesame`],
      ['Write new labels', written.join('\n'), 'bakery/labels'],
      ['Check the new labels', 'All of them name sesame', 'bakery/labels'],
    ] as const
    for (const [name, result, place = path] of stages) {
      await think(`Next: ${name.toLowerCase()}.`)
      await work(name, { path: place }, result, {
        ms: 9000,
        steps: [`3 of ${LABELS.length} breads`, `6 of ${LABELS.length} breads`],
      })
      for (const added of stage.takeAddons())
        await say(`I read “${added}”. A scene goes on as it is written; a model would mind it.`)
      await pause(800)
    }
    const names = wrong.map(([name]) => `- ${name}`).join('\n')
    await say(
      `All labels are checked. These lacked **sesame** and have new ones in \`bakery/labels\`:\n\n${names}`,
    )
  },
}

export const working = [research, code, long]
