import {
  askUserAnswerSummary,
  askUserStepView,
  isPositionClickApproval,
} from '../../../lib/turn/browser-approvals'
import type {
  AddonStep,
  AskUserAnswer,
  AskUserRequest,
  AskUserStep,
  ImageStep,
  MessageStep,
  TurnStep,
} from '../../../lib/turn/types'

export interface StepsSegment {
  readonly kind: 'steps'
  readonly key: string
  readonly steps: readonly TurnStep[]
  readonly startedAt: number | null
  readonly endedAt?: number | null
}
export interface QuestionSegment {
  readonly kind: 'question'
  readonly key: string
  readonly step: AskUserStep
  /** Nobody waits for its answer any more. */
  readonly expired: boolean
  /** The agent gave up waiting, but the person can still answer with a message. */
  readonly reopened: boolean
  /** What the person answered once the agent had given up waiting. */
  readonly lateAnswer: AskUserAnswer | null
}
export type TurnSegment =
  | StepsSegment
  | QuestionSegment
  | { readonly kind: 'message'; readonly key: string; readonly step: MessageStep }
  | { readonly kind: 'image'; readonly key: string; readonly step: ImageStep }
  | { readonly kind: 'addon'; readonly key: string; readonly step: AddonStep }

export interface SegmenterOptions {
  readonly startedAt?: number | null
  readonly endedAt?: number | null
  /** The conversation's turn runs. */
  readonly conversationLive?: boolean
  /** A question that timed out can be answered with a message. */
  readonly reopenable?: boolean
  /** What the person wrote after this turn. */
  readonly reply?: string | null
}

const isQuestion = (step: TurnStep): step is AskUserStep => step.badge === 'AskUser'

/** The question with which a turn ended, while a message can still answer it. */
export function lateQuestion(steps: readonly TurnStep[]): AskUserStep | undefined {
  const last = steps.findLast(isQuestion)
  const answer = last?.data.answer
  const isLate =
    last?.data.question_id.startsWith('ask:') === true && (!answer || answer.status === 'timeout')
  return isLate ? last : undefined
}

/** How the questions of a turn stand that are not simply answered. */
function readQuestions(steps: readonly TurnStep[], options: SegmenterOptions) {
  const last = steps.findLast(isQuestion)
  const open = steps.findLast((step) => isQuestion(step) && !step.data.answer)
  const late = lateQuestion(steps)
  return {
    last,
    open,
    late,
    reopened: options.reopenable ? late : undefined,
    lateAnswer: late && options.reply ? matchLateAnswer(late.data, options.reply) : null,
  }
}

/**
 * Cuts the steps of a turn into runs of ordinary steps, and what stands between them on its own.
 * Runs may be empty: their keys count them.
 */
export function TranscriptSegmenter(
  steps: readonly TurnStep[] | null | undefined,
  options: SegmenterOptions = {},
): readonly TurnSegment[] {
  const all = Array.isArray(steps) ? (steps as readonly TurnStep[]) : []
  const { conversationLive = false, reopenable = false } = options
  const questions = readQuestions(all, options)
  const segments: TurnSegment[] = []
  let run: TurnStep[] = []
  let key = 'seg-0'
  let startedAt = options.startedAt ?? null

  const closeRun = (end: Pick<StepsSegment, 'endedAt'> = {}) => {
    const isFirst = segments.length === 0
    const from = startedAt ?? (isFirst ? null : (run[0]?.startedAt ?? null))
    segments.push({ kind: 'steps', key, steps: run, startedAt: from, ...end })
  }
  const standAlone = (segment: Exclude<TurnSegment, StepsSegment>) => {
    closeRun()
    segments.push(segment)
    run = []
    key = `seg-${segments.length}`
    startedAt = segment.step.completedAt ?? null
  }

  for (const step of all) {
    if (isQuestion(step)) {
      if (step.data.answer && isPositionClickApproval(step.data)) continue
      const stillTheirs = step === questions.last && (conversationLive || reopenable)
      const told = askUserStepView(step, { stillTheirs }) ?? askUserAnswerSummary(step)
      if (told) {
        run.push(told)
        continue
      }
      const reopened = step === questions.reopened
      const isOpen = conversationLive && step === questions.open
      standAlone({
        kind: 'question',
        key: step.id,
        step,
        expired: !reopened && !step.data.answer && !isOpen,
        reopened,
        lateAnswer: step === questions.late ? questions.lateAnswer : null,
      })
    } else if (step.badge === 'Addon') {
      // What a turn had not taken by its end waits in the queue.
      const isLeft = !conversationLive && step.data.state === 'sending'
      if (!isLeft) standAlone({ kind: 'addon', key: step.id, step })
    } else if (step.badge === 'Image') standAlone({ kind: 'image', key: step.id, step })
    else if (step.badge === 'Message') standAlone({ kind: 'message', key: step.id, step })
    else run.push(step)
  }
  closeRun({ endedAt: options.endedAt ?? null })
  return segments
}

/** The run of steps that grows while the turn runs: the one before the question that is open. */
export function liveSegmentIndex(segments: readonly TurnSegment[]): number {
  const end = segments.length - 1
  const at = segments.findLastIndex(({ kind }) => kind === 'question')
  const question = segments[at]
  const isOpen = question?.kind === 'question' && !question.step.data.answer
  return isOpen ? at - 1 : end
}

type Choices = Pick<AskUserRequest, 'options' | 'select'>

/** Reads a message that the person wrote after a question had timed out as its answer. */
export function matchLateAnswer({ options, select }: Choices, reply: string): AskUserAnswer {
  const values = new Map(options.map(({ label, value }) => [label || value, value]))
  const only = values.get(reply)
  const [reading, another] =
    select === 'many' ? readLabels([...values.keys()], reply) : only === undefined ? [] : [[reply]]
  const chosen = reading && !another ? reading : []
  return {
    status: 'answered',
    values: chosen.flatMap((label) => values.get(label) ?? []),
    text: chosen.length > 0 ? '' : reply,
  }
}

/** The ways to read a text as labels that are joined by commas: at most two, as one is enough. */
function readLabels(labels: readonly string[], text: string): readonly (readonly string[])[] {
  const readings: (readonly string[])[] = []
  const read = (rest: string, before: readonly string[]): void => {
    for (const label of labels) {
      if (readings.length > 1) return
      if (rest === label) readings.push([...before, label])
      else if (label !== '' && rest.startsWith(`${label}, `)) {
        read(rest.slice(label.length + 2), [...before, label])
      }
    }
  }
  read(text, [])
  return readings
}
