import type { Engine } from '../../work/turn'
import { writeNotes } from './notes'
import { openStage } from './stage'
import type { Scene } from './stage'

export interface PracticeScene {
  readonly name: string
  readonly label: string
  readonly description: string
  readonly play: Scene
}

export const SCENES: readonly PracticeScene[] = [
  {
    name: 'notes',
    label: 'Write project notes',
    description: 'Reads, asks, runs commands and changes files, in any folder',
    play: writeNotes,
  },
]

/** Plays a scene that was asked for by name, else the one that suits every project. */
export const practiceEngine =
  (speed: number): Engine =>
  async (turn) => {
    const stage = openStage(turn, speed)
    const name = /^\/([\w-]+)/.exec(turn.message().prompt.trim())?.[1]
    const scene = SCENES.find((one) => one.name === name)
    await (scene?.play ?? writeNotes)(stage)
  }
