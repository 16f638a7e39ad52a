import { hasModel } from '../../agent/choose'
import type { Stores } from '../../store/stores'
import type { Session } from '../records'
import type { Engine } from '../work/turn'
import { practiceEngine, SCENES } from './practice/practice'

/** Who can do the work, by the names that the page reads. */
export interface Engines {
  readonly all: () => readonly object[]
  readonly modelsOf: (engineId: string) => Promise<readonly string[]>
  readonly engineOf: (session: Session) => Engine
}

const COMMANDS = [
  ['fork', 'Fork task', 'Go on from here in a second task'],
  ['controls', 'Task settings', 'Model, permissions and access'],
  ['terminal', 'Terminal', 'Open a terminal in the task’s folder'],
  ['skills', 'Skills', 'See what this task has learnt'],
] as const

const clientCommands = COMMANDS.map(([name, label, description]) => ({
  name,
  label,
  description,
  argument_hint: '',
  action: 'client',
  client_action: name,
}))

const practiceCommands = SCENES.map(({ name, label, description }) => ({
  name,
  label,
  description,
  argument_hint: '',
  action: 'agent',
}))

const SUPPORTED = {
  adapter_version: '1',
  supports_steering: true,
  supports_approvals: true,
  supports_reasoning: true,
  supports_diff_events: true,
  supports_models: true,
  supports_terminal: false,
  features: { planning: 'supported' },
} as const

const PRACTICE = 'practice'

export function openEngines(stores: Stores, speed: number): Engines {
  const practice = practiceEngine(speed)
  return {
    all() {
      const isReady = hasModel(stores)
      const reason =
        'Codex works with a model of your own. Set one up under “Models” in the settings.'
      return [
        {
          id: 'codex',
          label: 'Codex',
          ...SUPPORTED,
          available: isReady,
          reason: isReady ? null : reason,
          commands: clientCommands,
        },
        {
          id: PRACTICE,
          label: 'Practice agent',
          ...SUPPORTED,
          available: true,
          reason: null,
          commands: [...practiceCommands, ...clientCommands],
        },
      ]
    },
    modelsOf: async () => [PRACTICE],
    engineOf: () => practice,
  }
}
