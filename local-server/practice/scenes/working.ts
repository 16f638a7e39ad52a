import { SALES_BY_DAY, LABELS, layOut, read, writeLabel } from './bakery'
import type { Scenario } from './director'
import { fillIn, sceneTextsIn } from './texts/scene-texts'

/** Of rye and of spelt, in January and in November. */
const PRICES = [0.92, 1.18, 1.41, 1.43]

const research: Scenario = {
  name: 'research',
  shows: 'reads several sources and says where each figure came from',
  async play(director, task) {
    const { think, work, say, cite, stage, pause } = director
    const { research: texts } = sceneTextsIn(task.locale)
    const price = new Intl.NumberFormat(task.locale, { minimumFractionDigits: 2 })
    const [rye1 = '', rye2 = '', spelt1 = '', spelt2 = ''] = PRICES.map((amount) =>
      price.format(amount),
    )
    stage.emit({ type: 'response.first_take.delta', delta: texts.firstTake })
    stage.emit({ type: 'response.first_take.done' })
    await think(texts.thought)
    const file = await read(director, task, 'flour.csv', { steps: [texts.reading] })
    await say(texts.between)
    const query = { query: texts.query }
    const web = await work(texts.search, query, texts.found, { ms: 2200, steps: texts.searching })
    await pause(300)
    const { market } = texts
    await say(fillIn(texts.answer, { rye1, rye2, spelt1, spelt2, market }))
    const found = [rye1, rye2, market, rye1, rye2, spelt1, spelt2]
    cite(
      [
        { tool_use_id: file, kind: 'file', label: 'flour.csv', path: 'bakery/flour.csv' },
        {
          tool_use_id: web,
          kind: 'web',
          label: texts.source,
          url: 'https://grain.example/autumn',
          requests: [texts.query],
        },
      ],
      [
        ...found.map((text) => ({ text, from: text === market ? web : file })),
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
  async play({ think, run, conclude }, task) {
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
    await conclude(
      `Saturday brings in about **twice as much** as any other day: ${saturday} euros against ${Math.min(...others)} to ${Math.max(...others)}.\n\nIf you bake one batch more, bake it on Friday night.`,
    )
  },
}

const long: Scenario = {
  name: 'long',
  shows: 'works for a minute, so that you can add a message or stop it',
  async play({ think, work, say, conclude, pause, stage }, task) {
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
    await conclude(
      `All labels are checked. These lacked **sesame** and have new ones in \`bakery/labels\`:\n\n${names}`,
    )
  },
}

export const working = [research, code, long]
