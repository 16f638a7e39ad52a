import type { Texts } from '../texts/texts'
import { roundOf, systemOf } from './brief'
import type { Brief, Round, Said } from './brief'
import { mostToolsIn, sizeOfAdded, withoutOdd, withoutSome } from './fewer-tools'
import { toldOfFiles } from './made-files'
import type { Tool } from '../tools/tool'
import type { ModelResult } from '../../models/model'
import { ABOUT_PICTURES, PICTURE_LEFT_OUT } from '../../models/pictures'
import { TOO_MUCH, WRONG_CALL } from '../../models/refusals'

const RESULT_LEFT_OUT = '[A picture belongs here, which you cannot see. Go by the words.]'

/** Said of a certain picture, and not of all that a model could be shown. */
const TOO_MANY = /too many|up to \d+ images|at most/i
const ABOUT_ONE_PICTURE =
  /too (large|big|many|small)|exceed|dimension|pixel|\bbytes\b|\d ?MB\b|format|decod|corrupt|process image|invalid image/i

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
export function makeDo(brief: Brief, refusal: string): Less | null {
  // A call that a model wrote wrongly says nothing of what it knows.
  if (refusal.includes(WRONG_CALL)) return null
  const readable = withoutOdd(brief.tools, refusal)
  if (readable.length < brief.tools.length) {
    return { brief: { ...brief, tools: readable }, notice: null }
  }
  const most = mostToolsIn(refusal, brief.tools.length)
  const fewer = most !== null && withFewerTools(brief, brief.tools.length - most, () => 1)
  if (fewer) return { brief: fewer, notice: null }
  const isBlind = ABOUT_PICTURES.test(refusal)
  const isAboutPictures = isBlind && !/context|token/i.test(refusal)
  const newest = isAboutPictures && TOO_MANY.test(refusal) ? withNewestPictures(brief) : null
  if (newest) return { brief: newest, notice: null }
  // What was said alone had passed.
  if (isAboutPictures && brief.rounds.some(showsPictures)) {
    return { brief: withoutLooking(brief), notice: null }
  }
  const isAboutOne = isAboutPictures && ABOUT_ONE_PICTURE.test(refusal)
  if (isAboutOne && brief.said.some(hasPictures)) {
    const less = { ...brief, said: brief.said.map(withoutPictures) }
    return { brief: less, notice: 'picturesRefused', about: [refusal.trim()] }
  }
  if (TOO_MUCH.test(refusal)) return leaveOut(brief, excessOf(brief, refusal))
  const { tools, said, rounds } = brief
  if (ABOUT_ALL_TOOLS.test(refusal) && tools.length > 0) {
    return { brief: { ...brief, tools: [] }, notice: null }
  }
  if (isBlind && (tools.some(({ givesPictures }) => givesPictures) || rounds.some(showsPictures))) {
    return { brief: withoutLooking(brief), notice: null }
  }
  if (isBlind && said.some(hasPictures)) {
    return { brief: { ...brief, said: said.map(withoutPictures) }, notice: 'picturesLeftOut' }
  }
  return null
}

const ABOUT_ALL_TOOLS = /\btools?\b|function calling is not/i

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

/** Some providers take no more than five. Null where there are no older ones to leave out. */
function withNewestPictures(brief: Brief): Brief | null {
  const { said, rounds } = brief
  const last = rounds.findLastIndex(showsPictures)
  if (said.slice(0, -1).some(hasPictures)) {
    return { ...brief, said: said.map((one) => (one === said.at(-1) ? one : withoutPictures(one))) }
  }
  return rounds.slice(0, Math.max(0, last)).some(showsPictures)
    ? { ...brief, rounds: rounds.map((one, at) => (at < last ? withoutView(one) : one)) }
    : null
}

export const withoutItsPictures = ({ images, ...result }: ModelResult): ModelResult =>
  images ? { ...result, text: `${result.text}\n\n${RESULT_LEFT_OUT}` } : result

const hasPictures = ({ images }: Said) => images.length > 0

const withoutPictures = (said: Said): Said =>
  hasPictures(said)
    ? { ...said, images: [], text: `${said.text}\n\n${PICTURE_LEFT_OUT}`.trim() }
    : said

/** An answer needs room as well. */
const SHARE_FOR_THE_QUESTION = 0.75

/** By how many characters a brief is too long. Most refusals name what was asked and what fits. */
function excessOf(brief: Brief, refusal: string): number {
  const numbers = [...refusal.matchAll(/\d[\d,]{3,}/g)].map(([text]) =>
    Number(text.replaceAll(',', '')),
  )
  const asked = Math.max(...numbers)
  const fits = Math.max(...numbers.filter((number) => number < asked))
  if (!(fits > 0)) return lengthOf(brief) / 2
  const own = brief.tools.filter(({ server }) => server === undefined)
  const bare = { ...withInstructions(brief, ''), files: [] }
  const fixed = systemOf(bare).length + JSON.stringify(own).length
  return (fixed + lengthOf(brief)) * (1 - (fits * SHARE_FOR_THE_QUESTION) / asked)
}

/** What a picture takes of the room, in characters. */
const PICTURE = 6000

/** Of all that can be left out. */
const lengthOf = ({ task, tools, said, rounds, files }: Brief) =>
  [
    ...said.map(({ text, images }) => text.length + images.length * PICTURE),
    ...rounds.map(({ length }) => length),
    ...tools.map(sizeOfAdded),
    ...toldOfFiles(files, task, tools.length > 0).map((told) => told.length),
    Math.max(0, task.instructions.length - SHORTEST),
  ].reduce((sum, length) => sum + length, 0)

function leaveOut(brief: Brief, excess: number): Less | null {
  const goal = lengthOf(brief) - excess
  let smaller = brief
  for (let over = excess; over > 0; over = lengthOf(smaller) - goal) {
    const next = WAYS.reduce<Brief | null>((found, way) => found ?? way(smaller, over), null)
    if (!next) break
    smaller = next
  }
  if (smaller === brief) return null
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
const WAYS: readonly ((brief: Brief, over: number) => Brief | null)[] = [
  withoutMostTools,
  withoutMostInstructions,
  withoutFirstQuestion,
  withoutFirstRound,
  (brief) => (brief.files.length > 0 ? { ...brief, files: [] } : null),
  withShorterResults,
  (brief, over) => withFewerTools(brief, over, sizeOfAdded),
  withShorterInstructions,
  withShorterQuestion,
]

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

function withoutFirstQuestion(brief: Brief): Brief | null {
  if (brief.said.length < 2) return null
  const next = brief.said.findIndex(({ role }, at) => at > 0 && role === 'user')
  return next === -1 ? null : { ...brief, said: brief.said.slice(next), isCut: true }
}

function withoutFirstRound(brief: Brief): Brief | null {
  const [first, ...rounds] = brief.rounds
  if (!first || rounds.length === 0) return null
  return { ...brief, rounds, outlines: [...brief.outlines, first.outline] }
}

function withShorterResults(brief: Brief, over: number): Brief | null {
  const [round] = brief.rounds
  const results = round?.messages.flatMap((one) => (one.role === 'tool' ? one.results : [])) ?? []
  const longest = Math.max(0, ...results.map(({ text }) => text.length))
  if (!round || longest <= SHORTEST) return null
  const messages = round.messages.map((message) =>
    message.role === 'tool'
      ? {
          ...message,
          results: message.results.map((one) => ({
            ...one,
            text: withoutMiddle(one.text, longest - over),
          })),
        }
      : message,
  )
  return { ...brief, rounds: [roundOf(messages, round.outline)] }
}

function withShorterQuestion(brief: Brief, over: number): Brief | null {
  const last = brief.said.at(-1)
  if (!last) return null
  const replaceLast = (said: Said) => ({ ...brief, said: [...brief.said.slice(0, -1), said] })
  if (last.text.length > SHORTEST) {
    return replaceLast({ ...last, text: withoutMiddle(last.text, last.text.length - over) })
  }
  return hasPictures(last) ? replaceLast(withoutPictures(last)) : null
}

/** With the sentence that stands in the gap. */
const SHORTEST = 800

function withoutMiddle(text: string, most: number) {
  if (text.length <= SHORTEST) return text
  const half = Math.max(SHORTEST / 4, Math.floor(most / 2) - 100)
  const gap = `[${text.length - 2 * half} characters are left out here: they were too many for you.]`
  return `${text.slice(0, half)}\n\n${gap}\n\n${text.slice(-half)}`
}
