import { text } from '../../../http/calls'
import type { Agent, Outcome, Stage, ToolRun } from '../agent'
import { done, failed } from '../agent'
import { makeDo, openBrief, systemOf } from './brief'
import type { Brief } from './brief'
import { askChatCompletions } from './chat-completions-api'
import { whoIs } from './connections'
import type { Connection } from './connections'
import { sortOutThoughts } from './inline-thoughts'
import { askMessages } from './messages-api'
import type { CutOff, ModelCall, ModelMessage, ModelRequest, ModelResult, ModelTool } from './model'
import { ProviderError } from './model'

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

/** After so long without a word, the person is told what the agent waits for. */
const WAIT_TOLD_AFTER_MS = 5000
/** The page gives up on a turn that is silent for minutes, and small models write a file for longer. */
const SIGN_OF_LIFE_MS = 60_000

interface Limits {
  readonly rounds: number
  readonly patienceMs: number
}

/** Hands the conversation to a model, and does what the model asks for until it is done. */
export const modelAgent =
  (connection: Connection, model: string, limits: Limits): Agent =>
  async (task, stage) => {
    let brief = await openBrief(task, [CREATE_FILE])
    const since: ModelMessage[] = []
    const requestWith = (given: Brief): ModelRequest => ({
      connection,
      model,
      effort: task.effort,
      system: systemOf(given),
      messages: [...given.messages, ...since],
      tools: given.tools,
      signal: stage.signal,
      patienceMs: limits.patienceMs,
    })
    try {
      for (let round = 0; round < limits.rounds; round += 1) {
        const heard = await hearWithin(brief, requestWith, stage)
        brief = heard.brief
        const { echo, cutOff, calls, runs } = heard
        since.push(...echo)
        const results = []
        for (const call of calls) results.push(await runCall(call, runs, stage))
        if (cutOff) return { kind: 'incomplete', reason: cutOff }
        if (results.length > 0) since.push({ role: 'tool', results })
        const added = stage.takeAddons()
        if (added.length > 0) since.push({ role: 'user', text: added.join('\n\n'), images: [] })
        else if (calls.length === 0) {
          // A file is an answer, too.
          const isEmpty =
            stage.written().trim() === '' && since.every(({ role }) => role !== 'tool')
          return isEmpty
            ? failed('empty_answer', `${whoIs(connection)} sent an empty answer.`)
            : done
        }
      }
      return { kind: 'incomplete', reason: 'round_cap' }
    } catch (error) {
      if (error instanceof ProviderError) return failure(error, model)
      throw error
    }
  }

const failure = ({ code, message, more }: ProviderError, model: string): Outcome =>
  failed(code, message, { model, ...more })

interface Heard {
  readonly calls: readonly ModelCall[]
  /** What the page was told of a call before it was whole. */
  readonly runs: ReadonlyMap<string, ToolRun>
  readonly cutOff: CutOff | null
  /** The answer, for the next request. */
  readonly echo: readonly ModelMessage[]
}

/** Asks with less where the model's server refuses what there is, and tells with what it went. */
async function hearWithin(
  brief: Brief,
  requestWith: (brief: Brief) => ModelRequest,
  stage: Stage,
): Promise<Heard & { readonly brief: Brief }> {
  const written = stage.written()
  try {
    return { ...(await hear(requestWith(brief), stage)), brief }
  } catch (error) {
    const isRefusal = error instanceof ProviderError && stage.written() === written
    const smaller = isRefusal ? makeDo(brief, error.message) : null
    if (!smaller) throw error
    return hearWithin(smaller, requestWith, stage)
  }
}

async function hear(request: ModelRequest, stage: Stage): Promise<Heard> {
  const ask = request.connection.protocol === 'messages' ? askMessages : askChatCompletions
  const calls: ModelCall[] = []
  const runs = new Map<string, ToolRun>()
  const echo: ModelMessage[] = []
  let cutOff: CutOff | null = null
  const isWritingFile = () => runs.size > calls.length
  const waiting = setTimeout(() => {
    if (!isWritingFile()) stage.emit(modelWait)
  }, WAIT_TOLD_AFTER_MS)
  const writing = setInterval(() => {
    if (isWritingFile()) stage.emit(signOfLife)
  }, SIGN_OF_LIFE_MS)
  try {
    for await (const part of sortOutThoughts(ask(request))) {
      waiting.refresh()
      switch (part.kind) {
        case 'text':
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
          break
        case 'echo':
          echo.push({ role: 'echo', message: part.message })
      }
    }
  } finally {
    clearTimeout(waiting)
    clearInterval(writing)
  }
  return { calls, runs, cutOff, echo }
}

const modelWait = {
  type: 'response.in_progress',
  thought_role: 'thought.progress',
  phase: 'model_wait',
} as const

/** A thought without a word changes nothing on the page. */
const signOfLife = {
  type: 'response.in_progress',
  thought_role: 'thought.progress',
  subtype: 'reasoning',
  content: '',
} as const

const nameOf = (tool: string) => (tool === CREATE_FILE.name ? 'Write file' : tool)

async function runCall(
  { id, name, args }: ModelCall,
  runs: ReadonlyMap<string, ToolRun>,
  stage: Stage,
): Promise<ModelResult> {
  const run = runs.get(id) ?? stage.startTool({ name: nameOf(name), args: {} })
  const refuse = (fault: string) => {
    run.end(fault, false)
    return { id, text: fault, ok: false }
  }
  const { title, filename, content } = args
  const file = text(filename)
  if (name !== CREATE_FILE.name || file === '' || typeof content !== 'string') {
    return refuse(`There is no such tool, or its arguments are incomplete: ${name}`)
  }
  run.progress(file)
  const type = /\.html?$/i.test(file) ? 'html-app' : 'document'
  try {
    await stage.createArtifact({ title: text(title) || file, file, content, type })
  } catch (error) {
    console.error('A file that the agent wrote could not be saved:', error)
    return refuse(`${file} could not be saved on this machine.`)
  }
  run.end(`Saved ${file}`)
  return { id, text: `Saved ${file}. The person sees it as a card.`, ok: true }
}
