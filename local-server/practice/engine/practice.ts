import type { Speak } from '../../speak'
import { IS_FIX } from '../../workbench/delivery-records'
import type { Engine } from '../../workbench/turn'
import { IS_MERGE, mergeTheirs } from './merge'
import { writeNotes } from './notes'
import { proposePlan } from './plan'
import { answerThread, IS_THREAD, mendCheck } from './pull-request'
import { answerNote, isReviewNote } from './review-note'
import { mendSample } from './sample'
import { openStage } from './stage'
import type { Scene } from './stage'
import { giveUp, makeMany, meetTrouble, workLong } from './trouble'

interface PracticeScene {
  readonly name: string
  readonly label: string
  readonly description: string
  readonly play: Scene
}

/** Each is asked for by its name, as a slash command. */
export const SCENES: readonly PracticeScene[] = [
  {
    name: 'notes',
    label: 'Write project notes',
    description: 'Reads, asks, runs commands and changes files, in any folder',
    play: writeNotes,
  },
  {
    name: 'sample',
    label: 'Make and mend a sample project',
    description: 'A small project with tests, one of which fails until it is mended',
    play: mendSample,
  },
  {
    name: 'trouble',
    label: 'Run into trouble',
    description: 'Failing commands, a lost connection, a forbidden file, and how it goes on',
    play: meetTrouble,
  },
  {
    name: 'long',
    label: 'Work for a while',
    description: 'Time to steer, to queue messages, to stop it, or to quit',
    play: workLong,
  },
  { name: 'fail', label: 'Give up', description: 'Ends in the middle', play: giveUp },
  {
    name: 'many',
    label: 'Fill the timeline',
    description: 'Thousands of steps within seconds',
    play: makeMany,
  },
]

const tellScenes: Scene = (stage) =>
  stage.say(
    SCENES.map(({ name, description }) => `- \`/${name}\`: ${stage.words(description)}`).join('\n'),
  )

function sceneFor(prompt: string, isPlan: boolean): Scene {
  const name = /^\/([\w-]+)/.exec(prompt.trim())?.[1]
  if (name === 'scenes') return tellScenes
  if (isPlan) return proposePlan
  if (IS_MERGE.test(prompt)) return mergeTheirs
  if (IS_FIX.test(prompt)) return mendCheck
  if (IS_THREAD.test(prompt)) return answerThread
  if (isReviewNote(prompt)) return answerNote
  return SCENES.find((scene) => scene.name === name)?.play ?? writeNotes
}

/**
 * Plays a scene that was asked for by name, else the one that suits every project.
 * @param speaker speaks the person's language of the moment
 */
export const practiceEngine =
  (speed: number, speaker: () => Speak): Engine =>
  async (turn) => {
    const scene = sceneFor(turn.message().prompt, turn.session().task_mode === 'plan')
    await scene(openStage(turn, speed, speaker()))
  }
