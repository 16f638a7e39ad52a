import { readFile } from 'node:fs/promises'
import { text } from '../../../http/calls'
import type { Agent, AttachedFile, Outcome, Stage, Task, ToolRun } from '../agent'
import { done, failed } from '../agent'
import { askChatCompletions } from './chat-completions-api'
import type { Connection } from './connections'
import { askMessages, parseArgs } from './messages-api'
import type { Image, ModelCall, ModelMessage, ModelResult, ModelTool } from './model'
import { ProviderError } from './model'

const SYSTEM = `You are Vekko, an agent that works for a person in a desktop app.
Answer in the person's language, in Markdown. Be brief and concrete.
When the person wants something to keep, such as a page, an app, a document or a table, write it
with the tool create_file and then say in a sentence or two what you made. Pages are one HTML file
with its styles and scripts inside, that works without a network.`

const CREATE_FILE: ModelTool = {
  name: 'create_file',
  description: 'Writes a file that the person sees as a card under your answer and can open.',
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

/** Hands the conversation to a model, and does what the model asks for until it is done. */
export const modelAgent =
  (connection: Connection, model: string, maxRounds: number): Agent =>
  async (task, stage) => {
    const messages: ModelMessage[] = await openingMessages(task)
    try {
      for (let round = 0; round < maxRounds; round += 1) {
        const { answer, cutOff } = await askOnce(connection, model, task, messages, stage)
        messages.push(answer)
        if (cutOff) return { kind: 'incomplete', reason: 'max_output_tokens' }
        if (answer.calls.length > 0) {
          messages.push({ role: 'tool', results: await runCalls(answer.calls, stage) })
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

async function openingMessages({ history, input, attachments }: Task): Promise<ModelMessage[]> {
  const earlier = history.map(({ role, content }): ModelMessage =>
    role === 'user' ? { role, text: content, images: [] } : { role, text: content, calls: [] },
  )
  const texts = await Promise.all(attachments.map(inlineText))
  const images = await Promise.all(attachments.filter(isImage).map(inlineImage))
  const whole = [input, ...texts.filter((file) => file !== '')].join('\n\n')
  return [...earlier, { role: 'user', text: whole, images }]
}

const isImage = ({ mime }: AttachedFile) => /^image\/(png|jpeg|gif|webp)$/.test(mime)

const inlineImage = async ({ mime, path }: AttachedFile): Promise<Image> => ({
  mime,
  data: (await readFile(path)).toString('base64'),
})

async function inlineText({ name, mime, path }: AttachedFile) {
  if (mime.startsWith('image/')) return ''
  const bytes = await readFile(path)
  if (bytes.length > MAX_INLINE_TEXT || bytes.includes(0)) {
    return `[The person attached ${name}, which cannot be read as text.]`
  }
  return `The file ${name}:\n\`\`\`\n${bytes.toString('utf8')}\n\`\`\``
}

async function askOnce(
  connection: Connection,
  model: string,
  { effort, instructions }: Task,
  messages: readonly ModelMessage[],
  stage: Stage,
) {
  const ask = connection.protocol === 'messages' ? askMessages : askChatCompletions
  const tools = [CREATE_FILE]
  const { signal } = stage
  const system = `${SYSTEM}\n\n${instructions}`.trim()
  const parts = ask({ connection, model, effort, system, messages, tools, signal })
  const calls: ModelCall[] = []
  let answer = ''
  let cutOff = false
  for await (const part of parts) {
    if (part.kind === 'text') {
      answer += part.text
      stage.write(part.text)
    }
    if (part.kind === 'thought') stage.think(part.text)
    if (part.kind === 'call') calls.push(part.call)
    if (part.kind === 'cut-off') cutOff = true
  }
  return { answer: { role: 'assistant', text: answer, calls } as const, cutOff }
}

async function runCalls(calls: readonly ModelCall[], stage: Stage) {
  const results: ModelResult[] = []
  for (const { id, name, args } of calls) {
    const { title, filename, content } = parseArgs(args)
    const tool = stage.startTool({ name: 'Write file', args: { path: text(filename) } })
    const outcome =
      name === CREATE_FILE.name && text(filename) && typeof content === 'string'
        ? await writeFile(stage, tool, text(title) || text(filename), text(filename), content)
        : { text: `There is no such tool, or its arguments are incomplete: ${name}`, ok: false }
    if (!outcome.ok) tool.end(outcome.text, false)
    results.push({ id, ...outcome })
  }
  return results
}

async function writeFile(
  stage: Stage,
  tool: ToolRun,
  title: string,
  file: string,
  content: string,
) {
  await stage.createArtifact({ title, file, content, type: typeOf(file) })
  tool.end(`Saved ${file}`)
  return { text: `Saved ${file}. The person sees it as a card.`, ok: true }
}

const typeOf = (file: string) => (/\.html?$/i.test(file) ? 'html-app' : 'document')
