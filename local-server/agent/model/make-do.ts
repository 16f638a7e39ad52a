import type { Texts } from '../texts/texts'
import { roundOf, systemOf } from './brief'
import type { Brief, Round } from './brief'
import { mostToolsIn, sizeOfAdded, withoutOdd, withoutSome } from './fewer-tools'
import { toldOfFiles } from './made-files'
import type { Tool } from '../tools/tool'
import type { ModelResult } from '../../models/model'
import { hasPictures, withNewestPictures, withoutPictures } from '../../models/pictures'
import type { Excess, Refused } from '../../models/refusals'
import {
  excessIn,
  leaveOut,
  lengthOfWords,
  SHORTEST,
  type Way,
  withoutFirstQuestion,
  withoutMiddle,
  withShorterQuestion,
  withShorterResults,
} from '../../models/room'

const RESULT_LEFT_OUT = '[A picture belongs here, which you cannot see. Go by the words.]'

export interface Less {
  readonly brief: Brief
  /** What the person should know of it. */
  readonly notice: keyof Texts['notices'] | null
  /** Of what the notice speaks. */
  readonly about?: readonly string[]
}

/**
 * Small models know no tools and no pictures, and have room for little. Their servers refuse what is
 * beyond them, and would refuse it with every message to come.
 *
 * @returns what to try next, or null when the refusal is about something else
 */
export function makeDo(brief: Brief, { refusal, excesses }: Refused): Less | null {
  const readable = withoutOdd(brief.tools, refusal)
  if (readable.length < brief.tools.length) {
    return { brief: { ...brief, tools: readable }, notice: null }
  }
  const most = mostToolsIn(refusal, brief.tools.length)
  const fewer = most !== null && withFewerTools(brief, brief.tools.length - most, () => 1)
  if (fewer) return { brief: fewer, notice: null }
  return excesses.reduce<Less | null>(
    (found, excess) => found ?? WITHOUT[excess](brief, refusal),
    null,
  )
}

const WITHOUT: Readonly<Record<Excess, (brief: Brief, refusal: string) => Less | null>> = {
  'older pictures': (brief) => quietly(withoutOlderPictures(brief)),
  'a picture': (brief, refusal) =>
    // What was said alone had passed.
    brief.rounds.some(showsPictures)
      ? quietly(withoutLooking(brief))
      : withoutWhatIsAttached(brief, 'picturesRefused', [refusal.trim()]),
  room: (brief, refusal) => withinRoom(brief, refusal),
  tools: (brief) => (brief.tools.length > 0 ? quietly({ ...brief, tools: [] }) : null),
  pictures: (brief) =>
    brief.tools.some(({ givesPictures }) => givesPictures) || brief.rounds.some(showsPictures)
      ? quietly(withoutLooking(brief))
      : withoutWhatIsAttached(brief, 'picturesLeftOut'),
}

const quietly = (brief: Brief | null): Less | null => brief && { brief, notice: null }

const withoutWhatIsAttached = (
  brief: Brief,
  notice: keyof Texts['notices'],
  about: readonly string[] = [],
): Less | null =>
  brief.said.some(hasPictures)
    ? { brief: { ...brief, said: brief.said.map(withoutPictures) }, notice, about }
    : null

const showsPictures = ({ messages }: Round) =>
  messages.some((one) => one.role === 'tool' && one.results.some(({ images }) => images))

/** It still reads what stands there. */
const withoutLooking = (brief: Brief): Brief => ({
  ...brief,
  isBlind: true,
  tools: brief.tools.filter(({ givesPictures }) => !givesPictures),
  rounds: brief.rounds.map(withoutView),
})

const withoutView = ({ messages, outline }: Round): Round =>
  roundOf(
    messages.map((message) =>
      message.role === 'tool'
        ? { ...message, results: message.results.map(withoutItsPictures) }
        : message,
    ),
    outline,
  )

function withoutOlderPictures(brief: Brief): Brief | null {
  const { said, rounds } = brief
  const newest = withNewestPictures(said)
  if (newest) return { ...brief, said: newest }
  const last = rounds.findLastIndex(showsPictures)
  return rounds.slice(0, Math.max(0, last)).some(showsPictures)
    ? { ...brief, rounds: rounds.map((one, at) => (at < last ? withoutView(one) : one)) }
    : null
}

export const withoutItsPictures = ({ images, ...result }: ModelResult): ModelResult =>
  images ? { ...result, text: `${result.text}\n\n${RESULT_LEFT_OUT}` } : result

/** Of all that can be left out. */
const lengthOf = ({ task, tools, said, rounds, files }: Brief) =>
  [
    lengthOfWords(said),
    ...rounds.map(({ length }) => length),
    ...tools.map(sizeOfAdded),
    ...toldOfFiles(files, task, tools.length > 0).map((told) => told.length),
    Math.max(0, task.instructions.length - SHORTEST),
  ].reduce((sum, length) => sum + length, 0)

function withinRoom(brief: Brief, refusal: string): Less | null {
  const own = brief.tools.filter(({ server }) => server === undefined)
  const bare = { ...withInstructions(brief, ''), files: [] }
  const fixed = systemOf(bare).length + JSON.stringify(own).length
  const smaller = leaveOut(brief, excessIn(refusal, fixed, lengthOf(brief)), WAYS, lengthOf)
  if (!smaller) return null
  const isShortened = smaller.said.at(-1) !== brief.said.at(-1)
  const isCut = smaller.said.length < brief.said.length
  const isLessTold = smaller.task.instructions !== brief.task.instructions
  return {
    brief: smaller,
    notice: isShortened
      ? 'messageShortened'
      : isLessTold
        ? 'instructionsShortened'
        : isCut
          ? 'beginningLeftOut'
          : null,
  }
}

/** The oldest goes first. What the person asked last is touched when nothing else is left. */
const WAYS: readonly Way<Brief>[] = [
  withoutMostTools,
  withoutMostInstructions,
  (brief, over) => withSaid(brief, withoutFirstQuestion(brief.said, over)),
  withoutFirstRound,
  (brief) => (brief.files.length > 0 ? { ...brief, files: [] } : null),
  withShorterRound,
  (brief, over) => withFewerTools(brief, over, sizeOfAdded),
  withShorterInstructions,
  (brief, over) => withSaid(brief, withShorterQuestion(brief.said, over)),
]

const withSaid = (brief: Brief, said: Brief['said'] | null) => said && { ...brief, said }

function withFewerTools(brief: Brief, excess: number, sizeOf: (tool: Tool) => number) {
  const tools = withoutSome(brief.tools, excess, sizeOf)
  return tools.length < brief.tools.length ? { ...brief, tools } : null
}

/** Servers can bring more tools than there is conversation. Then they give way first, until both are even. */
function withoutMostTools(brief: Brief, over: number): Brief | null {
  const added = brief.tools.reduce((sum, tool) => sum + sizeOfAdded(tool), 0)
  return withFewerTools(brief, Math.min(over, 2 * added - lengthOf(brief)), sizeOfAdded)
}

/** Years of memories and skills can be longer than the conversation. Then it is the same with them. */
function withoutMostInstructions(brief: Brief, over: number): Brief | null {
  const { length } = brief.task.instructions
  return withShorterInstructions(brief, Math.min(over, 2 * length - lengthOf(brief)))
}

function withShorterInstructions(brief: Brief, over: number): Brief | null {
  const { instructions } = brief.task
  if (over <= 0 || instructions.length <= SHORTEST) return null
  return withInstructions(brief, withoutMiddle(instructions, instructions.length - over))
}

const withInstructions = (brief: Brief, instructions: string): Brief => ({
  ...brief,
  task: { ...brief.task, instructions },
})

function withoutFirstRound(brief: Brief): Brief | null {
  const [first, ...rounds] = brief.rounds
  if (!first || rounds.length === 0) return null
  return { ...brief, rounds, outlines: [...brief.outlines, first.outline] }
}

function withShorterRound(brief: Brief, over: number): Brief | null {
  const [round] = brief.rounds
  const messages = round && withShorterResults(round.messages, over)
  return messages ? { ...brief, rounds: [roundOf(messages, round.outline)] } : null
}
