import { randomUUID } from 'node:crypto'
import type { Scenario } from './director'

const hello: Scenario = {
  name: 'hello',
  shows: 'looks around and answers',
  async play({ think, work, say, pause }) {
    await pause(400)
    await think('A greeting. A look at the project first makes the answer more useful.')
    await work('List files', { path: '.' }, 'notes.md\nplan.md\nbudget.csv', { ms: 900 })
    await say(
      'Hello! I looked into your project: there are notes, a plan and a budget.\n\n' +
        '- **The notes** were changed last.\n- **The plan** has no dates yet.\n\n' +
        'Shall I turn the plan into a timeline?',
    )
  },
}

const question: Scenario = {
  name: 'question',
  shows: 'asks you something before it goes on',
  async play({ think, say, stage }) {
    await think('The order of the report is a matter of taste. I had better ask.')
    const options = [
      { value: 'time', label: 'By date', detail: 'The newest month first' },
      { value: 'team', label: 'By team', detail: 'One section for each team' },
      { value: 'size', label: 'By amount', detail: 'The largest items first' },
    ]
    const { status, values, text } = await stage.ask({
      prompt: 'How should I order the report?',
      options,
    })
    const choice = text || options.find(({ value }) => value === values[0])?.label
    await say(
      status === 'answered'
        ? `Good, **${choice}** it is. The report will follow that order.\n\nAnything else that I should know?`
        : 'You left that open, so I will order the report by date.\n\nTell me if you would like it otherwise.',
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
      id: `browser:approve:${stage.taskBrowser}:${randomUUID()}`,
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
