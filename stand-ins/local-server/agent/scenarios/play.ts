import type { Agent, Outcome, Stage, Task } from '../agent'
import { done } from '../agent'
import type { Scenario } from './director'
import { direct, play } from './director'
import { hello } from './hello'
import { question } from './question'

export const scenarios: readonly Scenario[] = [hello, question]

const ASKED = /^\s*\/scenario(?:\s+(\S+))?/

/** Plays the scenario that the message names. Any other message learns that nobody is there. */
export function playScenario(task: Task, stage: Stage, speed: number): Promise<Outcome> {
  const asked = ASKED.exec(task.input)
  const scenario = scenarios.find(({ name }) => name === asked?.[1]?.toLowerCase())
  const agent: Agent = scenario ? play(scenario, speed) : tellWhatToTry(asked?.[1], speed)
  return agent(task, stage)
}

const tellWhatToTry =
  (unknown: string | undefined, speed: number): Agent =>
  async (_task, stage) => {
    const opening = unknown
      ? `There is no scenario called “${unknown}”.`
      : 'No model is connected, so nobody has read your message.'
    const rows = scenarios.map(({ name, shows }) => `- \`/scenario ${name}\` ${shows}`)
    await direct(stage, speed).say(
      [
        `${opening} To get real answers, add a provider key or the address of a model server under **Settings → Models**.`,
        `Until then I can show you what working here looks like. Send one of these:`,
        rows.join('\n'),
      ].join('\n\n'),
    )
    return done
  }
