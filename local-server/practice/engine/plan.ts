import { titleOf } from '../../workbench/create'
import type { Scene } from './stage'

/** Reads, changes nothing, and says what it would do. Each wish that came since is a step of it. */
export const proposePlan: Scene = async (stage) => {
  const { turn } = stage
  await stage.think('**Planning** I look around first, and change nothing yet.')
  await stage.list()
  await stage.search('TODO')
  await stage.listen()
  const wishes = turn
    .earlier()
    .filter(({ type, phase }) => type === 'user_message' && phase === 'completed')
    .map(({ text }) => `1. See to what you asked for: “${titleOf(text ?? '')}”`)
  const plan = [
    '## Write notes for newcomers',
    [
      ...wishes,
      '1. Count the files and find the commands of this project',
      '1. Write both into `PROJECT-NOTES.md`, with the latest commits',
      '1. Link the notes from the readme, and run the tests',
    ].join('\n'),
    'Two files change. To undo it, discard them in the review.',
  ].join('\n\n')
  turn.tell({ type: 'plan', text: stage.words(plan), phase: 'completed' })
}
