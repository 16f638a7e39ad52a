import type { Scenario } from './director'

export const hello: Scenario = {
  name: 'hello',
  shows: 'thinks, looks something up and answers',
  async play({ think, work, say, pause }) {
    await pause(400)
    await think('A greeting. I could look at the project first, so that the answer is of use.')
    await work('List files', { path: '.' }, 'notes.md\nplan.md\nbudget.csv', { ms: 900 })
    await say(
      'Hello! I looked into your project: there are notes, a plan and a budget.\n\n' +
        '- **Notes** were changed last.\n- **The plan** has no dates yet.\n\n' +
        'Shall I turn the plan into a timeline?',
    )
  },
}
