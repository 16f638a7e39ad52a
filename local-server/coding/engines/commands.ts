import { SCENES } from '../../practice/engine/practice'

const COMMANDS = [
  ['fork', 'Fork task', 'Go on from here in a second task'],
  ['controls', 'Task settings', 'Model, permissions and access'],
  ['terminal', 'Terminal', 'Open a terminal in the task’s folder'],
  ['skills', 'Skills', 'See what this task has learnt'],
  ['mcp', 'MCP servers', 'See what this task is connected to'],
] as const

/** Slash commands that the page carries out itself. */
export const clientCommands = COMMANDS.map(([name, label, description]) => ({
  name,
  label,
  description,
  argument_hint: '',
  action: 'client' as const,
  client_action: name,
}))

/** Slash commands that go to the practice agent as a message. */
export const practiceCommands = SCENES.map(({ name, label, description }) => ({
  name,
  label,
  description,
  argument_hint: '',
  action: 'agent' as const,
}))
