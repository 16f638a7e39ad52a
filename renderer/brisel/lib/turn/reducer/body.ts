/**
 * What the agent writes. Before it calls a tool it thinks aloud: that is a note, not the answer, and
 * only what looks like an answer, or stands when the turn ends, becomes one.
 */
import { sharedTranslator } from '../../../../lib/i18n'
import { hashOf } from '../../digest'
import type { BodyTextMap, FirstTake, NoteStep, TextRange, TurnActivity, TurnStep } from '../types'
import { appendStep, change } from './activity'
import { patchStep, runningNoteIndex } from './steps'

export const EMPTY_MAP: BodyTextMap = { sourceLength: 0, ranges: [] }

export const CLEARED_FIRST_TAKE: FirstTake = Object.freeze({ text: '', done: true, cleared: true })

/** The first take, where there is one to show. */
export const visibleFirstTake = (take: FirstTake | null | undefined): FirstTake | null =>
  take && !take.cleared && take.text !== '' ? take : null

/** The map after more text of the agent went into the body. */
export function growMap({ sourceLength, ranges }: BodyTextMap, length: number): BodyTextMap {
  const end = sourceLength + length
  const last = ranges.at(-1)
  const grown: readonly TextRange[] =
    last?.[1] === sourceLength ? ranges.with(-1, [last[0], end]) : [...ranges, [sourceLength, end]]
  return { sourceLength: end, ranges: grown }
}

/** The map after text was put in front of everything. */
export function growMapInFront({ sourceLength, ranges }: BodyTextMap, length: number): BodyTextMap {
  const moved = ranges.map(([start, end]): TextRange => [start + length, end + length])
  const [first, ...rest] = moved
  return {
    sourceLength: sourceLength + length,
    ranges: first?.[0] === length ? [[0, first[1]], ...rest] : [[0, length], ...moved],
  }
}

/** A heading, a list, a table, a quotation or a block of code. */
const STRUCTURE = /^[^\S\r\n]*(?:#{1,6} |[-*+] |\d+[.)] |\||>|```)/m
const ANSWER_LENGTH = 280
/** Agents announce at length what they are about to do, so an opening text must be longer. */
const OPENING_ANSWER_LENGTH = 800

export const isOpening = (steps: readonly TurnStep[]): boolean =>
  steps.every(({ badge }) => badge === 'Note')

export function looksLikeAnswer(text: string, opening: boolean): boolean {
  const trimmed = text.trim()
  if (STRUCTURE.test(trimmed)) return true
  if (opening) return trimmed.length >= OPENING_ANSWER_LENGTH
  return trimmed.length >= ANSWER_LENGTH || /\n[^\S\n]*\n/.test(trimmed)
}

/** The steps without the running note, whose text is shown elsewhere from now on. */
export function withoutRunningNote(steps: readonly TurnStep[]): readonly TurnStep[] {
  const index = runningNoteIndex(steps)
  return index === -1 ? steps : steps.toSpliced(index, 1)
}

export function promoteBodyToAnswer(activity: TurnActivity): TurnActivity {
  if (activity.bodyIsAnswer || activity.bodyText.trim() === '') return activity
  return change(activity, {
    bodyIsAnswer: true,
    steps: withoutRunningNote(activity.steps),
    takeBeforeAnswer: visibleFirstTake(activity.firstTake),
    firstTake: CLEARED_FIRST_TAKE,
  })
}

const OPENING_PHRASES = [
  '0',
  '1',
  '2',
  '3',
  '4',
  '5',
  '6',
  '7',
  '8',
  '9',
  '10',
  '11',
  '12',
  '13',
  '14',
  '15',
  '16',
  '17',
  '18',
  '19',
] as const

/** What stands for the first note while a first take is shown. One turn always gets the same. */
export function openingPhrase(seed: string | number | null): string {
  const phrase = OPENING_PHRASES[hashOf(String(seed ?? '')) % OPENING_PHRASES.length] ?? '0'
  return sharedTranslator('projects')(`messages.responseStream.standIn.${phrase}`)
}

const phraseOf = ({ responseId, conversationId, startedAt }: TurnActivity): string =>
  openingPhrase(responseId ?? conversationId ?? startedAt)

function makeNote(activity: TurnActivity, label: string, at: number): NoteStep {
  return {
    id: `note-${activity.steps.length + 1}`,
    label,
    badge: 'Note',
    icon: 'note',
    status: 'in_progress',
    startedAt: at,
    completedAt: null,
    data: null,
    output: null,
    result: null,
  }
}

/**
 * Shows the body as the running note. Steps may have come after that note without ending it, such as
 * a message that was added meanwhile; it still is the one note of this text.
 */
export function noteStepFromBody(
  activity: TurnActivity,
  text: string,
  at: number,
): readonly TurnStep[] {
  const { steps, firstTake } = activity
  const label = text.trim()
  const running = steps[runningNoteIndex(steps)]
  if (running) return patchStep(steps, running, { label })
  const note = makeNote(activity, label, at)
  const hasStandIn = steps.length === 0 && visibleFirstTake(firstTake) !== null
  return appendStep(steps, hasStandIn ? { ...note, standIn: phraseOf(activity) } : note)
}

/** A tool begins: what was written so far was a note, even if it had been taken for the answer. */
export function foldBodyBeforeTool(activity: TurnActivity, at: number): TurnActivity {
  const { steps, bodyText, bodyIsAnswer, bodyTextMap, takeBeforeAnswer, currentThought } = activity
  const label = bodyText.trim()
  if (label === '') {
    const isSettled = currentThought === null && !bodyIsAnswer && takeBeforeAnswer === null
    return isSettled
      ? activity
      : change(activity, { currentThought: null, bodyIsAnswer: false, takeBeforeAnswer: null })
  }
  const restored = bodyIsAnswer ? takeBeforeAnswer : null
  const completed = { label, status: 'completed', completedAt: at } as const
  const running = steps[runningNoteIndex(steps)]
  const standIn = steps.length === 0 && restored ? { standIn: phraseOf(activity) } : {}
  return change(activity, {
    steps: running
      ? patchStep(steps, running, completed)
      : appendStep(steps, { ...makeNote(activity, label, at), ...completed, ...standIn }),
    currentThought: null,
    bodyText: '',
    bodyIsAnswer: false,
    bodyTextMap: { ...bodyTextMap, ranges: [] },
    takeBeforeAnswer: null,
    firstTake: restored ?? activity.firstTake,
  })
}
