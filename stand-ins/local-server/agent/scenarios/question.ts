import type { Scenario } from './director'

export const question: Scenario = {
  name: 'question',
  shows: 'asks you something before it goes on',
  async play({ think, say, stage }) {
    await think('The order of the report is a matter of taste. I had better ask.')
    const answer = await stage.ask({
      prompt: 'How should I order the report?',
      options: [
        { value: 'time', label: 'By date', detail: 'The newest month first' },
        { value: 'team', label: 'By team', detail: 'One section for each team' },
        { value: 'size', label: 'By amount', detail: 'The largest items first' },
      ],
    })
    const choice = answer.text || answer.values.join(', ')
    await say(
      answer.status === 'answered'
        ? `Good, **${choice}** it is. The report will follow that order.\n\nAnything else I should know?`
        : 'You left the question open, so I will order the report by date.\n\nTell me if you would like it otherwise.',
    )
  },
}
