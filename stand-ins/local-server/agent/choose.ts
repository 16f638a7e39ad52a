import type { Stores } from '../server'
import type { Agent } from './agent'
import { playScenario } from './scenarios/play'

type Environment = Readonly<Record<string, string | undefined>>

/** Decides for each task who answers it: a scenario asked for by name, or else nobody yet. */
export function createAgent(env: Environment): (stores: Stores) => Agent {
  const speed = Number(env.BRISEL_AGENT_SPEED ?? 1) || 1
  return () => (task, stage) => playScenario(task, stage, speed)
}
