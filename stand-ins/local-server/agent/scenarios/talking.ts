import { randomUUID } from 'node:crypto'
import { namesIn } from '../../../files'
import type { Scenario } from './director'

const MOST_LISTED = 8

const hello: Scenario = {
  name: 'hello',
  shows: 'looks around and answers',
  async play({ think, work, say, pause }, { projectFolder }) {
    await pause(400)
    await think('A greeting. A look at the project first makes the answer more useful.')
    const names = (await namesIn(projectFolder)).filter((name) => !name.startsWith('.'))
    await work('List files', {}, names.join('\n') || 'No files', { ms: 900 })
    const more = names.length > MOST_LISTED ? [`${names.length - MOST_LISTED} more`] : []
    const list = [...names.slice(0, MOST_LISTED), ...more].map((name) => `- ${name}`)
    await say(
      names.length === 0
        ? 'Hello! I looked into your project, and it is still empty.\n\nWhat I make for you will stand there, beside the files that you add.'
        : `Hello! I looked into your project. This is in it:\n\n${list.join('\n')}`,
    )
  },
}

const EXPENSES = [
  { time: 'June', team: 'Shop', size: 480, what: 'A new till' },
  { time: 'May', team: 'Bakehouse', size: 1250, what: 'A seal for the oven' },
  { time: 'April', team: 'Market', size: 360, what: 'The stall' },
  { time: 'March', team: 'Bakehouse', size: 210, what: 'Proofing baskets' },
]

const question: Scenario = {
  name: 'question',
  shows: 'asks you something before it goes on',
  async play({ think, say, stage }) {
    await think('The order of the report is a matter of taste. I had better ask.')
    const options = [
      { value: 'time', label: 'By date', detail: 'The newest month first' },
      { value: 'team', label: 'By team', detail: 'One after the other' },
      { value: 'size', label: 'By amount', detail: 'The largest items first' },
    ]
    const { status, values, text } = await stage.ask({
      prompt: 'How should I order the report on the bakery’s expenses?',
      options,
    })
    const [order] = values
    const choice = options.find(({ value }) => value === order)?.label
    const rows = EXPENSES.toSorted((a, b) => {
      if (order === 'team') return a.team.localeCompare(b.team)
      return order === 'size' ? b.size - a.size : 0
    }).map(
      ({ time, team, size, what }) =>
        `| ${time} | ${team} | ${what} | ${size.toLocaleString('en')} |`,
    )
    const opening =
      status !== 'answered'
        ? 'You left that open, so here is the report by date.'
        : choice
          ? `Good, **${choice}** it is. Here is the report.`
          : `“${text}” is more than this scene can do, so here is the report by date.`
    await say(
      `${opening}\n\n| Month | Team | What | Amount |\n|---|---|---|--:|\n${rows.join('\n')}`,
    )
  },
}

const choices: Scenario = {
  name: 'choices',
  shows: 'asks a question with several answers',
  async play({ say, stage }) {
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
    await say(
      chosen.length > 0
        ? `The summer menu:\n\n${chosen.map(({ label }) => `1. ${label}`).join('\n')}`
        : 'Then the menu stays as it is.\n\nYou can change your mind at any time.',
    )
  },
}

const approval: Scenario = {
  name: 'approval',
  shows: 'asks for your approval before a step that cannot be undone',
  async play({ think, say, stage }) {
    await think('The order is ready. Sending it costs money, so this step is not mine to take.')
    const { values } = await stage.ask({
      id: `browser:approve:${stage.browser.id}:${randomUUID()}`,
      prompt: [
        '**Approve this browser step?**',
        'It may buy, send, delete or submit something, and runs only if you approve.',
        '```\nhttps://mill.example/cart/checkout\nclick "Place order"\n```',
      ].join('\n'),
      options: [
        { value: 'approve', label: 'Approve', detail: 'Take this step once' },
        { value: 'cancel', label: 'Cancel', detail: 'Leave the page as it is' },
      ],
      allowCustom: false,
    })
    await say(
      values.includes('approve')
        ? 'Thank you. In a real task the order for 25 kg of flour would be on its way now.\n\nThis was a scene: no browser was open and nothing was bought.'
        : 'I left the cart as it is, so nothing was ordered.\n\nYou can place the order yourself whenever you like.',
    )
  },
}

export const talking = [hello, question, choices, approval]
