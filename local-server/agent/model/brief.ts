import { LONGEST_SIDE } from '../../reading/documents'
import type { Tool } from '../tools/tool'
import type { Shown } from './attached'
import type { MadeFile } from './made-files'
import type { Heard } from '../../models/answer'
import type { Image, ModelCall, ModelMessage, ModelResult, ModelTool } from '../../models/model'
import { withoutPictures } from '../../models/pictures'
import { lengthOfMessages, withoutMiddle } from '../../models/room'

/** What a model is told before it answers, in the parts that can be left out. */
export interface Brief {
  readonly tools: readonly OfferedTool[]
  /** Without any, nothing can be done. */
  readonly needsTools: boolean
  /** What the person wrote down for all such tasks, with skills and memories. */
  readonly instructions: string
  /** What the agent made in this task, as far as it is told with each message. */
  readonly files: readonly MadeFile[]
  /** The conversation, the oldest first, up to the person's last message. */
  readonly said: readonly Said[]
  /** With what had no room. */
  readonly all: readonly Said[]
  /** What the model did in this turn. */
  readonly rounds: readonly Round[]
  /** What it did before that, in a line each. */
  readonly outlines: readonly string[]
  /** What tools show is of no use to this model. */
  readonly isBlind: boolean
  /** In characters. What tools said long ago gives way before there is more. */
  readonly room: number
}

export type OfferedTool = ModelTool & Pick<Tool, 'server' | 'givesPictures'>

export interface Said {
  readonly role: 'user' | 'assistant'
  readonly text: string
  readonly images: readonly Image[]
  /** The names of those that came with it. */
  readonly files: readonly string[]
  /** Those that a model with tools looks up when it needs them, since something was said after that. */
  readonly longFiles: readonly Shown[]
}

/** An answer with the results of its tools, and what the person added then. */
export interface Round {
  readonly messages: readonly ModelMessage[]
  readonly outline: string
  readonly length: number
}

export const openBrief = (
  given: Pick<Brief, 'tools' | 'needsTools' | 'instructions' | 'files' | 'said' | 'room'>,
): Brief => ({ ...given, all: given.said, rounds: [], outlines: [], isBlind: false })

/** Something that was said, with what came with it. */
export interface Entry<File> {
  readonly role: Said['role']
  readonly content: string
  readonly attachments: readonly File[]
}

/** Of a picture that was sent with an earlier message. */
const LONGEST_EARLIER_SIDE = 768
/** A file of an earlier message that is longer is sent once, and looked up after that. */
const LONGEST_REPEATED = 4000

/** @param show tells what the model gets of a file, with pictures up to a length of their side */
export function readSaid<File>(
  entries: readonly Entry<File>[],
  show: (file: File, longest: number) => Promise<Shown>,
): Promise<readonly Said[]> {
  // What comes next is mostly about these, and no tool shows a picture again.
  const latestFiles = entries.findLastIndex(({ attachments }) => attachments.length > 0)
  return Promise.all(
    entries.map(async ({ role, content, attachments }, at) => {
      const longest = at === latestFiles ? LONGEST_SIDE : LONGEST_EARLIER_SIDE
      const shown = await Promise.all(attachments.map((file) => show(file, longest)))
      const isEarlier = at < entries.length - 1
      const longFiles = shown.filter(
        ({ text, canChange }) =>
          isEarlier && (canChange === true || text.length > LONGEST_REPEATED),
      )
      const texts = shown.filter((file) => !longFiles.includes(file)).map(({ text }) => text)
      const pictures = shown.filter(({ text }) => text === '').map(({ name }) => name)
      // By these it can show them in what it makes.
      const names = pictures.length > 0 ? `[Pictures: ${pictures.join(', ')}]` : ''
      return {
        role,
        text: [content, ...texts, names].filter((part) => part !== '').join('\n\n'),
        images: shown.flatMap(({ images }) => images),
        files: shown.map(({ name }) => name),
        longFiles,
      }
    }),
  )
}

/** By these tools, a model looks up what it was given. */
const READING = ['read_file', 'read']
const readingIn = ({ tools }: Brief) => tools.find(({ name }) => READING.includes(name))?.name

export function messagesOf(brief: Brief): readonly ModelMessage[] {
  const { said, rounds } = brief
  const reading = readingIn(brief)
  const withLongFiles = (one: Said): Said => {
    const parts = one.longFiles.map(({ name, text }) =>
      reading ? `[${name} was attached here: ${reading} shows it.]` : text,
    )
    return { ...one, text: [one.text, ...parts].join('\n\n') }
  }
  return [...inTurns(said.map(withLongFiles)), ...rounds.flatMap(({ messages }) => messages)]
}

/** A question that failed or was stopped has no answer, and many models refuse two in a row. */
function inTurns(said: readonly Said[]): readonly ModelMessage[] {
  const turns: Said[] = []
  for (const next of said) {
    const last = turns.at(-1)
    if (last?.role !== next.role) {
      turns.push(next)
      continue
    }
    const text = `${last.text}\n\n${next.text}`
    const images = [...last.images, ...next.images]
    // Who tries again says the same once more.
    turns[turns.length - 1] = last.text === next.text ? next : { ...next, text, images }
  }
  return turns.map(({ role, text, images }) =>
    role === 'assistant' ? { role, text } : { role, text, images },
  )
}

export const roundOf = (messages: readonly ModelMessage[], outline: string): Round => ({
  messages,
  outline,
  length: lengthOfMessages(messages),
})

export const resultsIn = ({ messages }: Round): readonly ModelResult[] =>
  messages.flatMap((one) => (one.role === 'tool' ? one.results : []))

export const withResults = (
  { messages, outline }: Round,
  change: (result: ModelResult) => ModelResult,
): Round =>
  roundOf(
    messages.map((one) =>
      one.role === 'tool' ? { ...one, results: one.results.map(change) } : one,
    ),
    outline,
  )

/** A whole file can stand in one line. */
const LONGEST_OUTLINE = 200
/** People's words count more, but files can come with them. */
const LONGEST_WISH = 4000

/** What is left of a step when there is no more room for it: what was asked, and how the answer began. */
function outlineOf({ name, args }: ModelCall, told = ''): string {
  const [first = ''] = told.slice(0, LONGEST_OUTLINE).split('\n')
  return `${name} ${JSON.stringify(args).slice(0, LONGEST_OUTLINE)}: ${first}`
}

/** What the model is told while it works, mostly by the person. */
export type Added = Pick<Said, 'text' | 'images'>

export function withRound(
  { brief, echo, calls }: Pick<Heard, 'echo' | 'calls'> & { readonly brief: Brief },
  results: readonly ModelResult[],
  added: readonly Added[],
): Brief {
  const seen = brief.isBlind ? results.map(withoutPictures) : results
  const text = added.map((one) => one.text).join('\n\n')
  const images = added.flatMap((one) => one.images)
  const messages: readonly ModelMessage[] = [
    ...echo,
    ...(results.length > 0 ? [{ role: 'tool', results: seen } as const] : []),
    ...(added.length > 0 ? [{ role: 'user', text, images } as const] : []),
  ]
  const steps = calls.map((call, at) => outlineOf(call, results[at]?.text))
  const wishes = added.map((one) => `The person added: ${withoutMiddle(one.text, LONGEST_WISH)}`)
  return {
    ...brief,
    rounds: [...brief.rounds, roundOf(messages, [...steps, ...wishes].join('; '))],
  }
}

/** What the model should know of that which was left out. */
export function toldOfRest(brief: Brief): readonly string[] {
  const { all, said, outlines } = brief
  const known = said.flatMap(({ files }) => files)
  const gone = all.flatMap(({ files }) => files).filter((name) => !known.includes(name))
  const steps = outlines.map((outline) => `- ${outline}`).join('\n')
  return [
    said.length < all.length
      ? 'The beginning of this conversation is left out: it was too long for you.'
      : '',
    gone.length > 0 && readingIn(brief)
      ? `Files came with it that you can still read: ${gone.join(', ')}`
      : '',
    steps && `You have taken these steps for the last message already:\n${steps}`,
  ]
}
