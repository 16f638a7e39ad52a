import { isRecord, recordsOf, textOf } from '../../../../../shared/json'
import type { CodingEvent } from '../../../api/coding/records/events'

/** What a command does, where the agent's engine knows it. */
export interface CommandAction {
  readonly type: string
  readonly command: string
  readonly name: string
  readonly path: string
  readonly query: string
}

export const commandActionsOf = ({ data }: Pick<CodingEvent, 'data'>): readonly CommandAction[] =>
  recordsOf(data['commandActions']).map(({ type, command, name, path, query }) => ({
    type: textOf(type),
    command: textOf(command),
    name: textOf(name),
    path: textOf(path),
    query: textOf(query),
  }))

const NO_ACTION: CommandAction = { type: '', command: '', name: '', path: '', query: '' }

/** What a command does that does a single thing. Empty for others. */
export function onlyActionOf(event: Pick<CodingEvent, 'data'>): CommandAction {
  const [only = NO_ACTION, ...others] = commandActionsOf(event)
  return others.length === 0 ? only : NO_ACTION
}

/** Engines run their commands through a shell, which says nothing about them. */
const SHELL_WRAPPER = /^\/bin\/(?:ba|z)?sh\s+-l?c\s+(['"])([\s\S]*)\1$/

const unwrapped = (line: string): string => {
  const [, quote, script = line] = SHELL_WRAPPER.exec(line) ?? []
  return quote === '"' ? script.replace(/\\(["\\$`])/g, '$1') : script
}

/** The command as a person would type it. */
export function displayCommand(event: Pick<CodingEvent, 'data' | 'title'>): string {
  const line = textOf(event.data['command']) || event.title
  return onlyActionOf(event).command || unwrapped(line.trim())
}

export const outputOf = ({ data, text }: CodingEvent): string =>
  (textOf(data['aggregatedOutput']) || text).replace(/[\r\n]+$/, '')

/** What a tool answered, as far as it is text. */
export function toolOutputOf({ data: { result } }: CodingEvent): string {
  if (!isRecord(result)) return ''
  return recordsOf(result['content'])
    .map((part) => textOf(part['text']))
    .join('\n')
}
