/*
 * Supplies the prompts for small games as constant data, with no logic of its own. No entry sets
 * plain or ownData, so each prompt has to be complete as it stands and must not wait for material
 * from the person.
 */
import type { TaskSample } from './types'

/**
 * Renaming a label changes its slug. A handoff that carries 'celestial-merge-2048' would then find
 * no sample, and readConsoleEntry would give null for it. The tests also compare the labels with
 * the catalogue in order, so a move or a new name has to be made in both places.
 */
export const GAMES: readonly TaskSample[] = [
  {
    label: 'Classic snake game',
    prompt:
      'Make the classic snake game for a coffee break. The snake speeds up as it grows, the edges lead to the other side, and the best score stays for next time. It should run with the arrow keys and by swiping on a phone, and pause when I look away.',
  },
  {
    label: 'Neon falling blocks',
    prompt:
      'Make a game of falling blocks that glow like neon signs. Show the next three pieces, let me keep one for later, and make cleared lines feel great with light and a little sound that can be switched off. It gets faster every ten lines and works by keyboard and touch.',
  },
  {
    label: 'Firefly memory sequence',
    prompt:
      'Make a memory game in a summer meadow at night. Fireflies light up one after another, each with its own tone; I repeat the sequence, and it grows by one. Three mistakes end the game. Make it calm and pretty, and playable without sound too.',
  },
  {
    label: 'Celestial merge 2048',
    prompt:
      'Make a merging game on a four by four grid in which two equal stars join: dust becomes an asteroid, a moon, a planet and at last a sun. Pieces slide with the arrow keys or by swiping, I can take back one move, and the best score is kept. Animate every merge so that I can follow it.',
  },
  {
    label: 'Paper plane tap flyer',
    prompt:
      'Make a game in which I keep a paper plane in the air through an office by tapping or pressing the space bar. Fans lift it, open windows push it, and shelves end the flight. Collect paper clips for points. A new try begins at once, and the first ten seconds are easy for everybody.',
  },
]
