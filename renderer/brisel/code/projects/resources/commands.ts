/** What is started for a resource: to set it up, to check it, and to run it. */
import type { CodeProjectResource, ProjectCommand } from '../../../api/coding/records/projects'
import { joinCommandLine, splitCommandLine } from '../settings/command-line'

export const PHASES = ['setup', 'validate', 'run'] as const
export type Phase = (typeof PHASES)[number]

/** Kept by the server, in the language of its files. */
const LABELS: Readonly<Record<Phase, string>> = {
  setup: 'Set up',
  validate: 'Validate',
  run: 'Run',
}

/** What was typed since the settings opened, by resource and phase. All else is as it was saved. */
export type CommandDrafts = Readonly<Record<string, string>>

export const draftKey = (resourceId: string, phase: Phase): string => `${resourceId}:${phase}`

const commandOf = ({ commands }: CodeProjectResource, phase: Phase): ProjectCommand | undefined =>
  commands.find((command) => command.phase === phase)

export const commandText = (
  drafts: CommandDrafts,
  resource: CodeProjectResource,
  phase: Phase,
): string =>
  drafts[draftKey(resource.id, phase)] ?? joinCommandLine(commandOf(resource, phase)?.argv ?? [])

/**
 * Commands that nobody touched stay as they are, also those that the settings don't show.
 * @throws an error fit to show, where a command cannot be read
 */
export function withCommands(
  resource: CodeProjectResource,
  drafts: CommandDrafts,
): CodeProjectResource {
  const typed = PHASES.flatMap((phase) => {
    const text = drafts[draftKey(resource.id, phase)]
    return text === undefined ? [] : { phase, text, saved: commandOf(resource, phase) }
  })
  const edited = new Set(typed.map(({ saved }) => saved))
  const written = typed.flatMap(({ phase, text, saved }) => {
    if (text.trim() === '') return []
    const { id, label } = saved ?? { id: `${resource.id}-${phase}`, label: LABELS[phase] }
    return { id, label, argv: splitCommandLine(text), phase }
  })
  const others = resource.commands.filter((command) => !edited.has(command))
  const commands = [...written, ...others].toSorted((one, two) => orderOf(one) - orderOf(two))
  return typed.length === 0 ? resource : { ...resource, commands }
}

const orderOf = ({ phase }: ProjectCommand): number => PHASES.findIndex((known) => known === phase)
