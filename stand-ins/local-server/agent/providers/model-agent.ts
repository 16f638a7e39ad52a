import { isUtf8 } from 'node:buffer'
import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { recordIn, text } from '../../../http/calls'
import { orIfMissing } from '../../../files'
import type { Agent, AttachedFile, HistoryEntry, Outcome, Stage, Task, ToolRun } from '../agent'
import { done, failed } from '../agent'
import { askChatCompletions } from './chat-completions-api'
import type { Connection } from './connections'
import { askMessages } from './messages-api'
import type { Image, ModelCall, ModelMessage, ModelRequest, ModelResult, ModelTool } from './model'
import { ProviderError } from './model'

const SYSTEM = `You are Vekko, an agent that works for a person in a desktop app.
Answer in the person's language, in Markdown. Be brief and concrete.`

const HOW_TO_MAKE_FILES = `When the person wants something to keep, such as a page, an app, a document
or a table, write it with the tool create_file and then say in a sentence or two what you made. Pages
are one HTML file with its styles and scripts inside, that works without a network.`

const AS_A_DOCUMENT = `The person wants the answer to the last message as a document. Write all of it with
create_file, as one Markdown file (.md), and say in the chat only in a sentence what it holds.`

const CREATE_FILE: ModelTool = {
  name: 'create_file',
  description:
    'Writes a file that the person sees as a card under your answer and can open. A file of this task that has the same name is replaced.',
  parameters: {
    type: 'object',
    properties: {
      title: { type: 'string', description: 'What the card is called' },
      filename: { type: 'string', description: 'A file name such as index.html or report.md' },
      content: { type: 'string', description: 'The whole text of the file' },
    },
    required: ['title', 'filename', 'content'],
  },
}

const MAX_INLINE_TEXT = 200_000
/** After so long without a word, the person is told what the agent waits for. */
const WAIT_TOLD_AFTER_MS = 5000

interface Limits {
  readonly rounds: number
  readonly patienceMs: number
}

/** Hands the conversation to a model, and does what the model asks for until it is done. */
export const modelAgent =
  (connection: Connection, model: string, limits: Limits): Agent =>
  async (task, stage) => {
    const messages = await openingMessages(task)
    const files = await Promise.all(task.files.map(inlineFile))
    let tools: readonly ModelTool[] = [CREATE_FILE]
    const ask = () => {
      const parts = [
        SYSTEM,
        tools.length > 0 ? HOW_TO_MAKE_FILES : '',
        task.instructions,
        ...files,
        tools.length > 0 && task.asDocument ? AS_A_DOCUMENT : '',
      ]
      const system = parts.filter((part) => part !== '').join('\n\n')
      const { effort } = task
      const { patienceMs } = limits
      const { signal } = stage
      const request = { connection, model, effort, system, messages, tools, signal, patienceMs }
      return hear(request, stage)
    }
    try {
      for (let round = 0; round < limits.rounds; round += 1) {
        const { answer, cutOff, runs } = await ask().catch((error: unknown) => {
          // Small models know no tools, and their servers refuse a request that offers some.
          if (!(error instanceof ProviderError) || !/\btools?\b/i.test(error.message)) throw error
          if (tools.length === 0) throw error
          tools = []
          return ask()
        })
        messages.push(answer)
        if (cutOff) return { kind: 'incomplete', reason: cutOff }
        if (answer.calls.length > 0) {
          const results = []
          for (const call of answer.calls) results.push(await runCall(call, runs, stage))
          messages.push({ role: 'tool', results })
        }
        const added = stage.takeAddons()
        if (added.length > 0) messages.push({ role: 'user', text: added.join('\n\n'), images: [] })
        else if (answer.calls.length === 0) return done
      }
      return { kind: 'incomplete', reason: 'round_cap' }
    } catch (error) {
      if (error instanceof ProviderError) return failure(error, model)
      throw error
    }
  }

const failure = ({ code, message, more }: ProviderError, model: string): Outcome =>
  failed(code, message, { model, ...more })

// --- What the model is told -------------------------------------------------------------------

async function openingMessages({ history, input, attachments }: Task): Promise<ModelMessage[]> {
  // Models expect the person to speak first, and the history can begin in the middle.
  const first = history.findIndex(({ role }) => role === 'user')
  const earlier = first === -1 ? [] : history.slice(first)
  const said: readonly HistoryEntry[] = [...earlier, { role: 'user', content: input, attachments }]
  return Promise.all(said.map(messageOf))
}

async function messageOf({ role, content, attachments }: HistoryEntry): Promise<ModelMessage> {
  if (role === 'assistant') return { role, text: content, calls: [] }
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

// --- What the model answers -------------------------------------------------------------------

async function hear(request: ModelRequest, stage: Stage) {
  const ask = request.connection.protocol === 'messages' ? askMessages : askChatCompletions
  const calls: ModelCall[] = []
  const runs = new Map<string, ToolRun>()
  let answer = ''
  let cutOff: string | null = null
  const waiting = setTimeout(() => {
    const isWriting = runs.size > calls.length
    if (!isWriting) stage.emit(modelWait)
  }, WAIT_TOLD_AFTER_MS)
  try {
    for await (const part of ask(request)) {
      waiting.refresh()
      switch (part.kind) {
        case 'text':
          answer += part.text
          stage.answer(part.text)
          break
        case 'thought':
          stage.think(part.text)
          break
        case 'call-start':
          runs.set(part.id, stage.startTool({ name: nameOf(part.name), args: {} }))
          break
        case 'call':
          calls.push(part.call)
          break
        case 'cut-off':
          cutOff = part.reason
      }
    }
  } finally {
    clearTimeout(waiting)
  }
  return { answer: { role: 'assistant', text: answer, calls } as const, cutOff, runs }
}

const modelWait = {
  type: 'response.in_progress',
  thought_role: 'thought.progress',
  phase: 'model_wait',
} as const

const nameOf = (tool: string) => (tool === CREATE_FILE.name ? 'Write file' : tool)

async function runCall(
  { id, name, args }: ModelCall,
  runs: ReadonlyMap<string, ToolRun>,
  stage: Stage,
): Promise<ModelResult> {
  const run = runs.get(id) ?? stage.startTool({ name: nameOf(name), args: {} })
  const { title, filename, content } = recordIn(args)
  const file = text(filename)
  if (name !== CREATE_FILE.name || file === '' || typeof content !== 'string') {
    const fault = `There is no such tool, or its arguments are incomplete: ${name}`
    run.end(fault, false)
    return { id, text: fault, ok: false }
  }
  run.progress(file)
  const type = /\.html?$/i.test(file) ? 'html-app' : 'document'
  await stage.createArtifact({ title: text(title) || file, file, content, type })
  run.end(`Saved ${file}`)
  return { id, text: `Saved ${file}. The person sees it as a card.`, ok: true }
}
