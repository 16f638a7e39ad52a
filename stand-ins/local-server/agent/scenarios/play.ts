import type { Agent, Outcome, Stage, Task } from '../agent'
import { done } from '../agent'
import type { Scenario } from './director'
import { direct, play } from './director'
import { flood } from './flood'
import { report } from './report'
import { talking } from './talking'
import { things } from './things'
import { trouble } from './trouble'
import { working } from './working'
import { writing } from './writing'

const groups: Readonly<Record<string, readonly Scenario[]>> = {
  'See it work': [...talking, ...working],
  'See what it makes': [...things, ...writing],
  'See what can go wrong': [...trouble, report, flood],
}
export const scenarios = Object.values(groups).flat()

const ASKED = /^\s*\/scenario\b(?:\s+(\S+))?/

export const isScenario = (input: string) => ASKED.test(input)

/** Plays the scenario that the message names. Any other message learns that nobody is there. */
export function playScenario(task: Task, stage: Stage, speed: number): Promise<Outcome> {
  const asked = ASKED.exec(task.input)?.[1]?.toLowerCase()
  const scenario = scenarios.find(({ name }) => name === asked)
  const agent = scenario ? play(scenario, speed) : tellWhatToTry(task, speed)
  return agent(task, stage)
}

const tellWhatToTry = ({ input }: Task, speed: number): Agent => {
  const asked = ASKED.exec(input)
  const opening = !asked
    ? 'No model is connected yet, so nobody has read your message. Add a provider’s key, or the address of a model server on your machine, under **Settings → Agent**, and send it again.\n\nUntil then I can show you what working here is like.'
    : asked[1]
      ? `There is no scenario called “${asked[1]}”.`
      : 'These are all the scenarios.'
  const lists = Object.entries(groups).map(([title, members]) => {
    const rows = members.map(({ name, shows }) => `- \`/scenario ${name}\` ${shows}`)
    return `**${title}**\n\n${rows.join('\n')}`
  })
  // Whoever only wants to see something gets three ideas; the whole list is for those who ask.
  const ideas = ['research', 'question', 'page'].flatMap((name) => {
    const scenario = scenarios.find((candidate) => candidate.name === name)
    return scenario ? [`- \`/scenario ${name}\` ${scenario.shows}`] : []
  })
  const rest = asked
    ? lists.join('\n\n')
    : `Send one of these:\n\n${ideas.join('\n')}\n\n\`/scenario\` alone lists them all.`
  return async (_task, stage) => {
    await direct(stage, speed).say(`${opening} ${asked ? '\n\n' : ''}${rest}`)
    return done
  }
}
