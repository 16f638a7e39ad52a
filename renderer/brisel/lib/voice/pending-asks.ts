/** What a task waits for, as it is told to somebody on the phone, and the answers that they may give. */
import {
  parseApprovalPrompt,
  parseHandOverPrompt,
  isHandOverQuestion,
} from '../turn/browser-approvals'
import { isForApp } from '../turn/open-question'
import type { AskUserRequest, TurnStep } from '../turn/types'
import { clipSpoken } from './spoken-text'

/**
 * Ready to be spoken and compared: `pendingAskOf` fills the gaps, so readers need no checks for
 * missing fields.
 */
export interface AskOption {
  readonly value: string
  readonly label: string
  /**
   * Empty when there is none, and `optionPhrase` then leaves out the colon too.
   */
  readonly detail: string
}

export interface PendingAsk {
  readonly questionId: string
  /** `handOver`: the person has to do something in the browser. */
  readonly kind: 'handOver' | 'approval' | 'question'
  /** Where, if that is known. */
  readonly site: string
  /**
   * A single line shortened by `clipSpoken`: the reason for a hand-over, the action of an
   * approval, or the whole prompt of a question.
   */
  readonly text: string
  /** The agent sees by itself when the person is done there. */
  readonly watching: boolean
  readonly options: readonly AskOption[]
}

/** The one answer to an approval that can be given aloud. */
export const CANCEL = 'cancel'

/**
 * Cancel is required, since it is the one thing that can be said aloud. Beside it there must be an
 * `approve` option or a telling id: `cancel` alone with the id `write:1` is an approval, but with
 * `q1` it is a question.
 */
export function isApprovalAsk({ question_id: id, options }: AskUserRequest): boolean {
  const values = options.map(({ value }) => value)
  return (
    values.includes(CANCEL) &&
    (values.includes('approve') || /^(?:write|browser:approve):/.test(id))
  )
}

/**
 * Gives null for a step that waits for nobody here: another badge, an answer already given, no id
 * to answer to, or a question meant for the App. The hand-over is tried before the approval, and
 * whatever fits neither is a question.
 */
function pendingAskOf(step: TurnStep): PendingAsk | null {
  if (step.badge !== 'AskUser' || step.data.answer || !step.data.question_id) return null
  if (isForApp(step)) return null
  const { question_id: questionId, prompt } = step.data
  // Values that are not strings are dropped, because `matchSpokenOption` lowercases them. `||`
  // rather than `??` lets an empty label fall back to the value as well.
  const options = step.data.options
    .filter(({ value }) => typeof value === 'string')
    .map(({ value, label, detail }) => ({ value, label: label || value, detail: detail ?? '' }))
  const ask = { questionId, options, site: '', watching: false }
  // If the id fits but the prompt cannot be parsed, this is null and the step is still reported,
  // as an approval or a question.
  const handOver = isHandOverQuestion(step.data) ? parseHandOverPrompt(prompt) : null
  if (handOver) {
    const { site, reason, watching } = handOver
    return { ...ask, kind: 'handOver', site, text: clipSpoken(reason), watching }
  }
  if (!isApprovalAsk(step.data)) return { ...ask, kind: 'question', text: clipSpoken(prompt) }
  const approval = parseApprovalPrompt(prompt)
  // Used when the prompt does not parse. From "\n**Send the order?**\nTo the mill" it takes the
  // second line, and the asterisks go next, leaving "Send the order?".
  const firstLine = prompt.split('\n').find((line) => line.trim() !== '') ?? ''
  const text = clipSpoken(approval?.action ?? firstLine.replaceAll('**', ''))
  return { ...ask, kind: 'approval', site: approval?.site ?? '', text }
}

/**
 * Steps that wait for nothing become an empty list and vanish in the flattening, and the others
 * keep their order.
 */
export const pendingAsks = (steps: readonly TurnStep[] = []): readonly PendingAsk[] =>
  steps.flatMap((step) => pendingAskOf(step) ?? [])

const optionPhrase = ({ label, detail }: AskOption): string =>
  `"${clipSpoken(label)}"${detail ? `: ${clipSpoken(detail)}` : ''}`

/**
 * Brings its own leading space, so callers put it straight after a word and get no gap when the
 * site is unknown.
 */
const where = ({ site }: PendingAsk): string => (site ? ` on ${site}` : '')

/**
 * Phrased for the voice agent, who speaks about the user in the third person. An empty title
 * leaves out the task rather than quoting nothing.
 */
export function spokenAskPrompt(ask: PendingAsk, agent: string, title: string): string {
  const inTask = title ? ` in "${title}"` : ''
  switch (ask.kind) {
    case 'handOver': {
      const tail = ask.watching
        ? `${agent} carries on by himself once it's done, or they can say they're done`
        : "they can say when they're done"
      return `${agent} needs the user to do something only they can do${where(ask)}${inTask}: "${ask.text}". The browser beside the chat is theirs for it; ${tail}.`
    }
    case 'approval':
      return `${agent} is waiting for the user's OK to take a step${where(ask)}${inTask}: "${ask.text}". They approve it on the screen; by voice they can only cancel it.`
    case 'question': {
      // Each entry starts with its own line break, which is why they are joined with nothing
      // between them.
      const options = ask.options.map((option) => `\n- ${optionPhrase(option)}`)
      const list = options.length > 0 ? ` Options:${options.join('')}` : ''
      return `${agent} asks the user${inTask}: "${ask.text}".${list}`
    }
  }
}

export interface AskingTask {
  readonly id: string
  readonly title: string
  readonly asks: readonly PendingAsk[]
}

/** The same for who decides what the App does on a call. */
export const askDataPrompt = (tasks: readonly AskingTask[]): readonly string[] =>
  tasks
    .filter(({ asks }) => asks.length > 0)
    .flatMap(({ id, title, asks }) => [
      `Vekko is waiting on the user in task ${id} ("${title || 'Untitled'}"), as data:`,
      ...asks.flatMap(dataLines),
    ])

/**
 * The names in brackets, such as `cancel_step`, tell the reader which action fits the user's
 * reply. The switch has no default, so under strict null checks a new kind fails to compile until
 * it is handled.
 */
function dataLines(ask: PendingAsk): readonly string[] {
  switch (ask.kind) {
    case 'handOver':
      return [
        `- a browser hand-over (once they say they did it: browser_done)${where(ask)}: ${ask.text}`,
      ]
    case 'approval':
      return [
        `- a step to approve (they approve it on the screen; if they say no or cancel: cancel_step)${where(ask)}: ${ask.text}`,
      ]
    case 'question': {
      const choice = ask.options.length > 0 ? ', with one of the options below' : ''
      return [
        `- a question (answer_question${choice}): ${ask.text}`,
        ...ask.options.map((option) => `  - option ${optionPhrase(option)}`),
      ]
    }
  }
}

/** Nobody is taken to mean what they only half said. */
export function matchSpokenOption({ options }: PendingAsk, spoken: string): AskOption | undefined {
  // Spaces go first so that the quotes are at the very ends. A full stop is dropped only at the
  // end, together with a closing quote: ` “rye FLOUR.” ` becomes `rye flour`.
  const said = spoken
    .trim()
    .replace(/^["'“”‘’]+|["'“”‘’.]+$/g, '')
    .toLowerCase()
  // Silence or bare punctuation must not choose an option, not even one whose value is empty. With
  // duplicate labels the first one wins.
  return said === ''
    ? undefined
    : options.find(({ label, value }) => [label, value].some((one) => one.toLowerCase() === said))
}
