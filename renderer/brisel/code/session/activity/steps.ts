/** What a line of the agent's log says. */
import { textOf } from '../../../../../shared/json'
import { cut } from '../../../../lib/cut'
import { sharedTranslator } from '../../../../lib/i18n'
import { lastPart } from '../../../../lib/last-part'
import type { CodingEvent, CodingEventType } from '../../../api/coding/records/events'
import { fileChangeLabel, fileChangesOf } from '../diffs/file-changes'
import { isPlanUpdate, planStepsOf, reasoningText } from '../timeline/readers'
import { displayCommand, onlyActionOf } from './commands'
import { isCompaction } from './kinds'

export type StepIcon =
  | 'read'
  | 'search'
  | 'list'
  | 'command'
  | 'edit'
  | 'tool'
  | 'image'
  | 'thought'
  | 'compact'
  | 'plan'
  | 'retry'
  | 'approval'

export interface StepLabel {
  readonly icon: StepIcon
  readonly verb: string
  readonly target: string
}

/** The longest headline that is taken from a thought's first sentence. */
const STEP_SUMMARY_MAX = 80

/** What a thought is about: what the agent set in bold, or how it begins. */
export function reasoningHeadline(event: CodingEvent): string {
  const text = reasoningText(event).trim()
  // The first bold stretch wins, wherever it stands in the text. It can't span lines or hold an
  // asterisk.
  const bold = /\*\*([^*\n]+)\*\*/.exec(text)?.[1]
  if (bold !== undefined) return bold.trim()
  // The limit of 1 leaves a single piece, which join only unwraps. The lookbehind keeps the
  // closing mark: "Check it. Then go on" gives "Check it."
  const sentence = text
    .split(/(?<=[.!?])\s|\n/, 1)
    .join('')
    .trim()
  return cut(sentence, STEP_SUMMARY_MAX)
}

const t = sharedTranslator('code')

function editLabel(event: CodingEvent): StepLabel {
  // This list has at least one entry, even for an edit without details, so the count below is
  // reached only with two files or more.
  const changes = fileChangesOf(event)
  const [only] = changes
  if (changes.length === 1 && only) return { icon: 'edit', ...fileChangeLabel(only) }
  const target = t('activity.step.files', { count: changes.length })
  return { icon: 'edit', verb: t('activity.step.edited'), target }
}

const thoughtLabel = (event: CodingEvent): StepLabel => ({
  icon: 'thought',
  verb: '',
  target: reasoningHeadline(event) || t('activity.thoughtItThrough'),
})

function planLabel(event: CodingEvent): StepLabel {
  const steps = planStepsOf(event)
  // With two of four steps completed this gives done 2 and total 4. A plan without steps gets an
  // empty target instead of "0 of 0".
  const done = steps.filter(({ status }) => status === 'completed').length
  const target =
    steps.length > 0 ? t('activity.step.planProgress', { done, total: steps.length }) : ''
  return { icon: 'plan', verb: t('activity.step.updatedPlan'), target }
}

function retryLabel({ text }: CodingEvent): StepLabel {
  // Takes the first pair of numbers such as "2/5" from the error's text. Without one, the label
  // leaves the attempt out.
  const attempt = /\d+\/\d+/.exec(text)?.[0]
  const target = attempt
    ? t('activity.step.retryTargetAttempt', { attempt })
    : t('activity.step.retryTarget')
  return { icon: 'retry', verb: t('activity.step.retried'), target }
}

function approvalLabel({ title, text }: CodingEvent): StepLabel {
  // The text is passed on as if it were the command of an event without actions, so that only the
  // shell around it is removed: `/bin/bash -lc 'ls'` becomes `ls`. An empty text falls back to the
  // title.
  const target = displayCommand({ title, data: { command: text } }) || title
  return { icon: 'approval', verb: t('activity.step.askedToRun'), target }
}

function toolLabel(event: CodingEvent): StepLabel {
  const { title, data } = event
  const [tool, server] = [textOf(data['tool']), textOf(data['server'])]
  // Compaction is a tool event as well, so it has to be tested before the general cases or it
  // would be labelled as an ordinary tool call.
  if (isCompaction(event)) {
    return { icon: 'compact', verb: t('activity.step.compacted'), target: '' }
  }
  if (data['type'] === 'imageView') {
    const target = lastPart(title) || t('activity.step.anImage')
    return { icon: 'image', verb: t('activity.step.viewed'), target }
  }
  if (tool) {
    // Tool "find" on server "docs" reads "docs · find"; without a server the tool's name stands
    // alone.
    const target = server ? `${server} · ${tool}` : tool
    return { icon: 'tool', verb: t('activity.step.called'), target }
  }
  return { icon: 'tool', verb: t('activity.step.used'), target: title || t('activity.step.aTool') }
}

function commandLabel(event: CodingEvent): StepLabel {
  // A command with several actions comes back with an empty type, and so falls to the default
  // case, which shows the command itself.
  const { type, name, path, query } = onlyActionOf(event)
  switch (type) {
    case 'read': {
      // From the most telling to the least: the given name, the last part of the path, then the
      // whole command.
      const target = name || lastPart(path) || displayCommand(event)
      return { icon: 'read', verb: t('activity.step.read'), target }
    }
    case 'search': {
      // Without a query the verb has to stand by itself, because the target is then empty.
      const verb = t(query ? 'activity.step.searchedFor' : 'activity.step.searched')
      return { icon: 'search', verb, target: query }
    }
    case 'listFiles': {
      const target = path || t('activity.step.filesWord')
      return { icon: 'list', verb: t('activity.step.listed'), target }
    }
    default:
      return { icon: 'command', verb: t('activity.step.ran'), target: displayCommand(event) }
  }
}

const LABELS: Partial<Record<CodingEventType, (event: CodingEvent) => StepLabel>> = {
  file_change: editLabel,
  reasoning: thoughtLabel,
  error: retryLabel,
  approval: approvalLabel,
  tool: toolLabel,
}

export function activityStep(event: CodingEvent): StepLabel {
  // Plan updates are recognised by their own test and not by the table, so this must come first.
  // Event types without an entry in the table, commands among them, are labelled as commands.
  if (isPlanUpdate(event)) return planLabel(event)
  return (LABELS[event.type] ?? commandLabel)(event)
}
