/** The words for what the agent does. */
import { isRecord, type JsonRecord, textOf } from '../../../../../shared/json'
import { cut } from '../../../../lib/cut'
import { sharedTranslator } from '../../../../lib/i18n'
import { parseWebUrl, siteName } from '../../web-url'
import type { TurnStep } from '../types'

/**
 * The order is a priority: the first key that yields a non-blank line gives the label, so a call
 * with both `command` and `path` is named by its command.
 */
const TELLING_ARGUMENTS = ['command', 'code', 'path', 'pattern', 'query', 'url', 'content']

/** Names a tool with the first thing that tells what it was called for. */
export function toolStepLabel(name: string, args: JsonRecord): string {
  for (const key of TELLING_ARGUMENTS) {
    const value = args[key]
    // Falsy values such as 0 or null count as absent, and other values that are not text are shown
    // as JSON.
    const text = typeof value === 'string' ? value : value ? JSON.stringify(value) : ''
    // A dot does not match a line break, so this takes the first non-blank line without its
    // indent: "\n  ls -la\npwd" gives "ls -la". Blank text has no match, and the next key is
    // tried.
    const line = /\S.*/.exec(text)?.[0]
    if (line !== undefined) return `${name}: ${cut(line, 70, 67)}`
  }
  return name
}

/** The last line of what the agent thinks right now. */
export function thoughtSummary(thought: string): string {
  const text = thought.trimEnd()
  // Without a line break `lastIndexOf` gives -1, so the slice starts at 0 and keeps the whole
  // text.
  const line = text.slice(text.lastIndexOf('\n') + 1).trim()
  return line === ''
    ? sharedTranslator('projects')('messages.responseStream.reasoning')
    : cut(line, 80, 77)
}

export const stepTitle = (step: Pick<TurnStep, 'standIn' | 'label'>): string =>
  step.standIn || step.label || ''

/** Says what the agent does in the browser. */
export function browserStepLabel(content: JsonRecord): string {
  const t = sharedTranslator('projects')
  const { action, step } = content
  const goal = action === 'run' ? textOf(content.goal).replace(/\s+/g, ' ').trim() : ''
  if (goal !== '') return cut(goal, 120, 119)
  // The address of a `navigate` step is a fallback, used when `content.url` gives no page.
  const visited = isRecord(step) && step.action === 'navigate' ? step.url : null
  const page = parseWebUrl(content.url) ?? parseWebUrl(visited)
  if (page) return t('messages.browserSteps.open', { site: siteName(page) })
  switch (action) {
    case 'page':
      return t('messages.browserSteps.read')
    case 'screenshot':
      return t('messages.browserSteps.look')
    case 'act':
      return t('messages.browserSteps.act')
    case 'hand_to_user':
      return t('messages.browserSteps.handOver')
    default:
      return t('messages.browserSteps.generic')
  }
}
