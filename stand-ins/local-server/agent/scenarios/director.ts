import { setTimeout as wait } from 'node:timers/promises'
import type { Fields } from '../../http/calls'
import type { Agent, Outcome, Stage, Task } from '../agent'
import { done } from '../agent'

/** One scene that can be played by its name. */
export interface Scenario {
  readonly name: string
  /** What it shows, in the words of the list of scenarios. */
  readonly shows: string
  readonly play: (director: Director, task: Task) => Promise<Outcome | void>
}

/** Plays an agent's part in the time that an agent would take. */
export interface Director {
  readonly stage: Stage
  readonly pause: (ms: number) => Promise<void>
  /** Thinks aloud, a few words at a time. */
  readonly think: (text: string) => Promise<void>
  /** Writes into the answer as a model does: in pieces, at the speed of a fast reader. */
  readonly say: (text: string) => Promise<void>
  /** Uses a tool, and shows what came of it. Answers the id that figure sources name. */
  readonly work: (
    name: string,
    args: Fields,
    result: string,
    options?: ToolTiming,
  ) => Promise<string>
}

interface ToolTiming {
  readonly ms?: number
  readonly steps?: readonly string[]
  readonly ok?: boolean
}

const TOKENS_PER_S = 90
const THOUGHTS_PER_S = 60

export function direct(stage: Stage, speed: number): Director {
  const pause = async (ms: number) => {
    stage.signal.throwIfAborted()
    // A stopped wait rejects with the platform's own error; the reason of the stop is what counts.
    await wait(ms / speed, undefined, { signal: stage.signal }).catch(() => {
      stage.signal.throwIfAborted()
    })
  }
  const inPieces = async (text: string, perSecond: number, put: (piece: string) => void) => {
    const pieces = text.match(/\s*\S{1,12}/g) ?? []
    const tail = text.slice(pieces.join('').length)
    // Below a few milliseconds a timer costs more than it waits, so fast plays take longer steps.
    const batch = Math.max(1, Math.round((perSecond * speed) / 200))
    for (let at = 0; at < pieces.length; at += batch) {
      put(pieces.slice(at, at + batch).join(''))
      await pause((1000 / perSecond) * batch)
    }
    if (tail) put(tail)
  }
  return {
    stage,
    pause,
    think: (text) => inPieces(`${text}\n`, THOUGHTS_PER_S, stage.think),
    say: (text) => inPieces(text, TOKENS_PER_S, stage.write),
    async work(name, args, result, { ms = 1200, steps = [], ok = true } = {}) {
      const tool = stage.startTool({ name, args })
      for (const step of steps) {
        await pause(ms / (steps.length + 1))
        tool.progress(step)
      }
      await pause(ms / (steps.length + 1))
      tool.end(result, ok)
      return tool.id
    },
  }
}

export const play = (scenario: Scenario, speed: number): Agent => {
  return async (task, stage) => (await scenario.play(direct(stage, speed), task)) ?? done
}
