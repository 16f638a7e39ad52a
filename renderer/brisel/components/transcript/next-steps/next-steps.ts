/** What could come after an answer, by what it brought. */
import { classifyStartKind } from '../../../lib/task-modes/start-kinds'
import { sampleStartingText } from '../../../lib/task-modes/samples'
import { sampleUsesOwnData } from '../../../lib/task-modes/task-modes'
import type { DisplayMessage, TurnStep } from '../../../lib/turn/types'
import { hasMarkdownTable } from './markdown-table'

/**
 * An answer can be of several kinds at once; classifyResultKinds sets their rank.
 */
export type ResultKind = 'example' | 'file' | 'artifact' | 'table' | 'research' | 'other'
export type NextStep = 'own_data' | 'another_file' | 'make_page' | 'schedule'

/** What the person asked for, and what they got. */
export interface Exchange {
  readonly prompt: DisplayMessage
  readonly answer: DisplayMessage
  readonly isFirst: boolean
}

/** Some servers write the time before what was said. */
const textOf = ({ content = '' }: DisplayMessage): string =>
  content.replace(/^\[\d{4}-\d\d-\d\d \d\d:\d\d\]\s*/, '').trim()

export const promptOf = ({ prompt }: Exchange): string => textOf(prompt)

/**
 * An empty answer counts as open too, and holds back all next steps.
 */
const isOpenQuestion = (step: TurnStep): boolean => step.badge === 'AskUser' && !step.data.answer
/** What the person fills in comes as a message of its own. */
const hasForm = (answer: DisplayMessage): boolean =>
  /^ {0,3}(?:```|~~~)[`~]*\s*data-vault-form\b/m.test(textOf(answer))
const hasArtifact = ({ steps = [] }: DisplayMessage): boolean =>
  steps.some(({ badge }) => badge === 'Artifact')

/** The newest exchange, once it is through and nothing in it waits for the person. */
export function finishedExchange(
  messages: readonly DisplayMessage[],
  hasEarlier: boolean,
): Exchange | null {
  // The answer must be the very last message, so a failure or a new prompt after it ends the
  // offer. The prompt is the newest one of the user, wherever it stands.
  const answer = messages.at(-1)
  const prompts = messages.filter(({ role }) => role === 'user')
  const prompt = prompts.at(-1)
  if (!prompt || answer?.role !== 'assistant' || answer.incompleteReason) return null
  // An answer without words still counts if it made an artifact.
  if (textOf(answer) === '' && !hasArtifact(answer)) return null
  if (answer.steps?.some(isOpenQuestion) || hasForm(answer)) return null
  // Messages not loaded yet count as well: one prompt in view is not the first if there are
  // earlier ones.
  return { prompt, answer, isFirst: prompts.length === 1 && !hasEarlier }
}

const hasFiles = ({ prompt }: Exchange): boolean => Boolean(prompt.attachments?.length)

/**
 * Stops at white space, quotes and closing brackets, so the address in a Markdown link ends before
 * its bracket.
 */
const ADDRESSES = /https?:\/\/[^\s)\]>"']+/g

/**
 * Counts different addresses. Punctuation at the end is cut first, or the same address at the end
 * of a sentence would count twice.
 */
const countAddresses = (text: string): number =>
  new Set((text.match(ADDRESSES) ?? []).map((address) => address.replace(/[.,;:!?]+$/, ''))).size

/**
 * Lists all kinds that fit, in a fixed order, and never returns an empty list. The order matters,
 * as pickNextSteps reports the first: a table made from an attached file gives file, then table.
 */
export function classifyResultKinds(exchange: Exchange): readonly ResultKind[] {
  const { answer, isFirst } = exchange
  const text = textOf(answer)
  const isExample = isFirst && classifyStartKind(promptOf(exchange)).start_kind === 'example'
  const kinds: readonly (ResultKind | false)[] = [
    isExample && 'example',
    hasFiles(exchange) && 'file',
    hasArtifact(answer) && 'artifact',
    hasMarkdownTable(text) && 'table',
    countAddresses(text) >= 2 && 'research',
  ]
  const known = kinds.filter((kind) => kind !== false)
  return known.length > 0 ? known : ['other']
}

const MOST = 3

export function pickNextSteps(exchange: Exchange): {
  readonly resultKind: ResultKind
  readonly steps: readonly NextStep[]
} {
  const kinds = classifyResultKinds(exchange)
  const isExample = kinds.includes('example')
  const sample = isExample ? sampleStartingText(promptOf(exchange)) : null
  const couldBePage =
    (kinds.includes('table') || kinds.includes('research')) && !kinds.includes('artifact')
  // A schedule gets only the text of the prompt, so that text must stand alone: no earlier talk,
  // no files, and not empty.
  const couldRepeat = exchange.isFirst && !hasFiles(exchange) && promptOf(exchange) !== ''
  // The order here is the order of the buttons. The first two exclude each other through
  // isExample.
  const steps: readonly (NextStep | false | null)[] = [
    sample && sampleUsesOwnData(sample) && 'own_data',
    hasFiles(exchange) && !isExample && 'another_file',
    couldBePage && 'make_page',
    couldBePage && couldRepeat && 'schedule',
  ]
  // Steps that do not apply are dropped before the cut, so they take up no place.
  return {
    resultKind: kinds[0] ?? 'other',
    steps: steps.filter((step) => typeof step === 'string').slice(0, MOST),
  }
}
