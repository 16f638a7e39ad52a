import { randomUUID } from 'node:crypto'
import { namesIn } from '../../../node/files'
import type { Scenario } from './director'
import { fillIn, sceneTextsIn } from './texts/scene-texts'

const MOST_LISTED = 8

const hello: Scenario = {
  name: 'hello',
  shows: 'looks around and answers',
  async play({ think, work, conclude, pause }, { projectFolder }) {
    await pause(400)
    await think('A greeting. A look at the project first makes the answer more useful.')
    const names = (await namesIn(projectFolder)).filter((name) => !name.startsWith('.'))
    await work('List files', {}, names.join('\n') || 'No files', { ms: 900 })
    const more = names.length > MOST_LISTED ? [`${names.length - MOST_LISTED} more`] : []
    const list = [...names.slice(0, MOST_LISTED), ...more].map((name) => `- ${name}`)
    await conclude(
      names.length === 0
        ? 'Hello! I looked into your project, and it is still empty.\n\nWhat I make for you will stand there, beside the files that you add.'
        : `Hello! I looked into your project. This is in it:\n\n${list.join('\n')}`,
    )
  },
}

/** The newest comes first: the month, and how much. */
const EXPENSES = [
  { month: 5, amount: 480 },
  { month: 4, amount: 1250 },
  { month: 3, amount: 360 },
  { month: 2, amount: 210 },
]

const question: Scenario = {
  name: 'question',
  shows: 'asks you something before it goes on',
  async play({ think, conclude, stage }, { locale }) {
    const { question: texts } = sceneTextsIn(locale)
    await think(texts.thought)
    const options = Object.entries(texts.options).map(([value, [label = '', detail = '']]) => ({
      value,
      label,
      detail,
    }))
    const { status, values, text } = await stage.ask({ prompt: texts.prompt, options })
    const [order] = values
    const choice = options.find(({ value }) => value === order)?.label
    const name = new Intl.DateTimeFormat(locale, { month: 'long', timeZone: 'UTC' })
    const rows = EXPENSES.map(({ month, amount }, at) => {
      const [team = '', what = ''] = texts.items[at] ?? []
      return { team, what, amount, month: name.format(Date.UTC(2026, month)) }
    })
      .toSorted((a, b) => {
        if (order === 'team') return a.team.localeCompare(b.team)
        return order === 'size' ? b.amount - a.amount : 0
      })
      .map(({ month, team, what, amount }) => [month, team, what, amount.toLocaleString(locale)])
    const answered = choice ? fillIn(texts.chosen, { choice }) : fillIn(texts.own, { text })
    const opening = status === 'answered' ? answered : texts.open
    const table = [texts.columns, ['---', '---', '---', '--:'], ...rows]
    await conclude(`${opening}\n\n${table.map((row) => `| ${row.join(' | ')} |`).join('\n')}`)
  },
}

const choices: Scenario = {
  name: 'choices',
  shows: 'asks a question with several answers',
  async play({ conclude, stage }) {
    const options = [
      { value: 'rye', label: 'Harbour rye' },
      { value: 'baguette', label: 'Sea salt baguette' },
      { value: 'knot', label: 'Cardamom knot' },
      { value: 'seeds', label: 'Seeded loaf' },
    ]
    const { values } = await stage.ask({
      prompt: 'Which of these should be on the summer menu?',
      options,
      many: true,
      allowCustom: false,
    })
    const chosen = options.filter(({ value }) => values.includes(value))
    await conclude(
      chosen.length > 0
        ? `The summer menu:\n\n${chosen.map(({ label }) => `1. ${label}`).join('\n')}`
        : 'Then the menu stays as it is.\n\nYou can change your mind at any time.',
    )
  },
}

const approval: Scenario = {
  name: 'approval',
  shows: 'asks for your approval before a step that cannot be undone',
  async play({ think, conclude, stage }, { locale }) {
    const { approval: texts } = sceneTextsIn(locale)
    await think(texts.thought)
    const { values } = await stage.ask({
      id: `browser:approve:${stage.browser.id}:${randomUUID()}`,
      prompt: [
        '**Approve this browser step?**',
        'It may buy, send, delete or submit something, and runs only if you approve.',
        `\`\`\`\nhttps://mill.example/cart/checkout\nclick "${texts.button}"\n\`\`\``,
      ].join('\n'),
      options: [
        { value: 'approve', label: 'Approve', detail: 'Take this step once' },
        { value: 'cancel', label: 'Cancel', detail: 'Leave the page as it is' },
      ],
      allowCustom: false,
    })
    await conclude(values.includes('approve') ? texts.sent : texts.kept)
  },
}

export const talking = [hello, question, choices, approval]
