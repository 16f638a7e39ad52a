import { SOURCE_LOCALE, type SupportedLocale } from '../../../shared/i18n/locales'
import type { HistoryEntry, Stage, Task } from '../agent'
import { whatIsLookedAt } from '../../docs/for-agent'
import { LONGEST_SIDE } from '../../reading/documents'
import { nameOfLanguage } from '../texts/texts'
import type { Tool } from '../tools/tool'
import { appGuide, browserOff } from './app-guide'
import { attachedIn, LONGEST_EARLIER_SIDE } from './attached'
import type { LongFile } from './attached'
import { readMadeFiles, toldOfFiles, type MadeFile } from './made-files'
import type { ModelMessage } from '../../models/model'
import { lengthOfMessages, toldOfRest } from '../../models/room'
import type { Words } from '../../models/room'

const SYSTEM = `You are Vekko, an agent that works for a person in a desktop app.
Answer in the person's language, in Markdown. Be brief and concrete.`

/** The app's own examples are in its source language, whatever the person speaks. */
function whatTheySpeak(locale: SupportedLocale): string {
  const name = nameOfLanguage(locale)
  return locale === SOURCE_LOCALE
    ? ''
    : `\nTheir app is in ${name}, but the examples that it offers as messages are in English. Answer those in ${name}, too, and write what you make for them in it.`
}

const HOW_TO_MAKE_FILES = `When the person wants something to keep, such as a page, an app, a Word file
or a table, write it with the tool create_file and then say in a sentence or two what you made. Pages
are one HTML file with its styles and scripts inside, that works without a network. Pictures and other
files that the person attached can be used in it by their names. To change what is
there already, read it if you don't see it here, and use change_file. What people read and go on writing
themselves, such as a report, notes or a plan, is a doc: create_doc, read_doc and change_doc. Of their other
tasks you know only what was made in them: list_files.`

const AS_A_DOCUMENT = `The person wants the answer to the last message as a document. Write all of it with
create_doc, and say in the chat only in a sentence what it holds.`

/** What a model is told before it answers, in the parts that can be left out. */
export interface Brief {
  readonly task: Task
  readonly tools: readonly Tool[]
  /** What the person has before their eyes. Empty where nobody told. */
  readonly lookedAt: string
  /** What the agent made in this task. */
  readonly files: readonly MadeFile[]
  /** The conversation, the oldest first, up to the person's last message. */
  readonly said: readonly Said[]
  /** What the model did in this turn. */
  readonly rounds: readonly Round[]
  /** What it did before that, in a line each. */
  readonly outlines: readonly string[]
  /** With what had no room. */
  readonly all: readonly Said[]
  /** What tools show is of no use to this model. */
  readonly isBlind: boolean
}

export interface Said extends Words {
  /** Long files of an earlier message. A model with tools looks them up when it needs them. */
  readonly longFiles: readonly LongFile[]
}

/** An answer with the results of its tools, and what the person added then. */
export interface Round {
  readonly messages: readonly ModelMessage[]
  readonly outline: string
  readonly length: number
}

export const roundOf = (messages: readonly ModelMessage[], outline: string): Round => ({
  messages,
  outline,
  length: lengthOfMessages(messages),
})

export async function openBrief(task: Task, stage: Stage, tools: readonly Tool[]): Promise<Brief> {
  const { history, input, attachments } = task
  // Models expect the person to speak first, and the history can begin in the middle.
  const first = history.findIndex(({ role }) => role === 'user')
  const earlier = first === -1 ? [] : history.slice(first)
  const entries: readonly HistoryEntry[] = [
    ...earlier,
    { role: 'user', content: input, attachments },
  ]
  // What comes next is mostly about these, and no tool shows a picture again.
  const latestFiles = entries.findLastIndex((entry) => entry.attachments.length > 0)
  const reader = { locale: task.locale, notice: stage.notice }
  const said = await Promise.all(
    entries.map(async (entry, at): Promise<Said> => {
      const isEarlier = at < entries.length - 1
      const longest = at === latestFiles ? LONGEST_SIDE : LONGEST_EARLIER_SIDE
      const { texts, ...others } = await attachedIn(entry.attachments, reader, {
        isEarlier,
        longest,
      })
      const text = [entry.content, ...texts].filter((part) => part !== '').join('\n\n')
      const names = entry.attachments.map(({ name }) => name)
      return { role: entry.role, text, ...others, files: names }
    }),
  )
  const files = await readMadeFiles(task)
  const { docContext } = task
  const doc = docContext && stage.documents.read(String(docContext['artifactId']))
  const lookedAt = docContext && doc ? whatIsLookedAt(docContext, doc) : ''
  const nothingYet = { rounds: [], outlines: [], isBlind: false }
  return { task, tools, lookedAt, files, said, all: said, ...nothingYet }
}

export function systemOf({ task, tools, lookedAt, files, said, all, outlines }: Brief): string {
  const steps = outlines.map((outline) => `- ${outline}`).join('\n')
  const parts = [
    `${SYSTEM}${whatTheySpeak(task.locale)}\nToday is ${new Date().toDateString()}.`,
    appGuide(task.locale),
    tools.some(({ name }) => name === 'create_file') ? HOW_TO_MAKE_FILES : '',
    task.browserOff ? browserOff(task.locale) : '',
    task.instructions,
    ...toldOfFiles(files, task, tools.length > 0),
    lookedAt,
    toldOfRest(all, said),
    steps === '' ? '' : `You have taken these steps for the last message already:\n${steps}`,
    tools.length > 0 && task.asDocument ? AS_A_DOCUMENT : '',
  ]
  return parts.filter((part) => part !== '').join('\n\n')
}

export const messagesOf = ({ said, rounds, tools }: Brief): readonly ModelMessage[] => [
  ...inTurns(said.map((one) => withLongFiles(one, tools.length > 0))),
  ...rounds.flatMap(({ messages }) => messages),
]

function withLongFiles(said: Said, canRead: boolean): Said {
  const parts = said.longFiles.map(({ name, text }) =>
    canRead ? `[The file ${name} was attached here. It is long: read_file shows it.]` : text,
  )
  return parts.length === 0 ? said : { ...said, text: [said.text, ...parts].join('\n\n') }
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
    // Who tries again says the same once more.
    const isRepeated = last.text === next.text
    turns[turns.length - 1] = isRepeated
      ? next
      : {
          ...next,
          text: `${last.text}\n\n${next.text}`,
          images: [...last.images, ...next.images],
        }
  }
  return turns.map(({ role, text, images }) =>
    role === 'assistant' ? { role, text } : { role, text, images },
  )
}

/** What the model sees of its files is as they are now, also after it has changed them. */
export const withFilesOfNow = async (brief: Brief): Promise<Brief> =>
  brief.files.length === 0 ? brief : { ...brief, files: await readMadeFiles(brief.task) }
