import { isUtf8 } from 'node:buffer'
import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { orIfMissing } from '../../../files'
import type { AttachedFile, HistoryEntry, Task } from '../agent'
import type { Image, ModelMessage, ModelTool } from './model'

const SYSTEM = `You are Vekko, an agent that works for a person in a desktop app.
Answer in the person's language, in Markdown. Be brief and concrete.`

const HOW_TO_MAKE_FILES = `When the person wants something to keep, such as a page, an app, a document
or a table, write it with the tool create_file and then say in a sentence or two what you made. Pages
are one HTML file with its styles and scripts inside, that works without a network.`

const AS_A_DOCUMENT = `The person wants the answer to the last message as a document. Write all of it with
create_file, as one Markdown file (.md), and say in the chat only in a sentence what it holds.`

const PICTURE_LEFT_OUT = '[A picture was attached here, which you cannot see.]'
const START_LEFT_OUT = 'The beginning of this conversation is left out: it was too long for you.'

const MAX_INLINE_TEXT = 200_000

/** The room for a request is counted in tokens, in bytes, and by the minute. */
const TOO_MUCH = /context|too (long|large)|token count|exceeds the maximum|HTTP 413/i

/** What a model is told before it answers. */
export interface Brief {
  readonly task: Task
  readonly tools: readonly ModelTool[]
  /** What the agent made in this task, written out. */
  readonly files: readonly string[]
  /** The conversation, up to the person's last message. The two sides take turns. */
  readonly messages: readonly ModelMessage[]
  readonly isCut: boolean
}

export async function openBrief(task: Task, tools: readonly ModelTool[]): Promise<Brief> {
  const { history, input, attachments } = task
  // Models expect the person to speak first, and the history can begin in the middle.
  const first = history.findIndex(({ role }) => role === 'user')
  const earlier = first === -1 ? [] : history.slice(first)
  const said = inTurns([...earlier, { role: 'user', content: input, attachments }])
  const messages = await Promise.all(said.map(messageOf))
  const files = await Promise.all(task.files.map(inlineFile))
  return { task, tools, files, messages, isCut: false }
}

export function systemOf({ task, tools, files, isCut }: Brief): string {
  const parts = [
    `${SYSTEM}\nToday is ${new Date().toDateString()}.`,
    tools.length > 0 ? HOW_TO_MAKE_FILES : '',
    task.instructions,
    ...files,
    isCut ? START_LEFT_OUT : '',
    tools.length > 0 && task.asDocument ? AS_A_DOCUMENT : '',
  ]
  return parts.filter((part) => part !== '').join('\n\n')
}

/**
 * Small models know no tools and no pictures, and have room for little. Their servers refuse what is
 * beyond them, and would refuse it with every message to come.
 *
 * @returns what to try next, or null when the refusal is about something else
 */
export function makeDo(brief: Brief, refusal: string): Brief | null {
  const { tools, files, messages } = brief
  if (/\btools?\b/i.test(refusal) && tools.length > 0) return { ...brief, tools: [] }
  if (/image|vision|multimodal/i.test(refusal) && messages.some(hasPictures)) {
    return { ...brief, messages: messages.map(withoutPictures) }
  }
  if (!TOO_MUCH.test(refusal)) return null
  if (messages.length > 1) {
    // A question goes with its answer.
    const half = 2 * Math.ceil((messages.length - 1) / 4)
    return { ...brief, messages: messages.slice(half), isCut: true }
  }
  return files.length > 0 ? { ...brief, files: [] } : null
}

const hasPictures = (message: ModelMessage) => message.role === 'user' && message.images.length > 0

function withoutPictures(message: ModelMessage): ModelMessage {
  if (message.role !== 'user' || message.images.length === 0) return message
  return { ...message, images: [], text: `${message.text}\n\n${PICTURE_LEFT_OUT}`.trim() }
}

/** A question that failed or was stopped has no answer, and many models refuse two in a row. */
function inTurns(entries: readonly HistoryEntry[]): readonly HistoryEntry[] {
  const turns: HistoryEntry[] = []
  for (const entry of entries) {
    const last = turns.at(-1)
    if (last?.role !== entry.role) {
      turns.push(entry)
      continue
    }
    // Who tries again says the same once more.
    const isRepeated = last.content === entry.content
    turns[turns.length - 1] = isRepeated
      ? entry
      : {
          ...entry,
          content: `${last.content}\n\n${entry.content}`,
          attachments: [...last.attachments, ...entry.attachments],
        }
  }
  return turns
}

async function messageOf({ role, content, attachments }: HistoryEntry): Promise<ModelMessage> {
  if (role === 'assistant') return { role, text: content }
  const texts = await Promise.all(attachments.filter((file) => !isImage(file)).map(inlineText))
  const images = await Promise.all(attachments.filter(isImage).map(inlineImage))
  const whole = [content, ...texts].filter((part) => part !== '').join('\n\n')
  return { role, text: whole, images: images.flat() }
}

const isImage = ({ mime }: AttachedFile) => /^image\/(png|jpeg|gif|webp)$/.test(mime)

async function inlineImage({ mime, path }: AttachedFile): Promise<readonly Image[]> {
  const bytes = await orIfMissing(readFile(path), null)
  return bytes ? [{ mime, data: bytes.toString('base64') }] : []
}

async function inlineText({ name, path }: Omit<AttachedFile, 'mime'>) {
  const bytes = await orIfMissing(readFile(path), null)
  if (!bytes) return `[${name} is no longer there.]`
  if (bytes.length > MAX_INLINE_TEXT || !isUtf8(bytes) || bytes.includes(0)) {
    return `[${name} cannot be read as text.]`
  }
  return `The file ${name}:\n\`\`\`\n${bytes.toString('utf8')}\n\`\`\``
}

const inlineFile = async (path: string) =>
  `You made this file in this task.\n${await inlineText({ name: basename(path), path })}`
