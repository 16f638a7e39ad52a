import { setTimeout as wait } from 'node:timers/promises'
import { asRecord, type JsonRecord, parseJson } from '../../../shared/json'
import { HELD, isHeld } from '../../../node/fs-retry'
import type { Agent, Outcome, Stage, ToolCall, ToolRun } from '../agent'
import { done, failed } from '../agent'
import { noticeIn } from '../texts/texts'
import { refused } from '../tools/tool'
import type { Tool, ToolAnswer, Workplace } from '../tools/tool'
import { toolsFor } from '../tools/toolkits'
import { openWholeFiles } from '../tools/whole-files'
import { messagesOf, openBrief, roundOf, systemOf, withFilesOfNow } from './brief'
import type { Brief } from './brief'
import { whoIs } from '../../models/connections'
import type { Connection } from '../../models/connections'
import { serversCutShort } from './fewer-tools'
import { hear, waitFor } from './hear'
import type { HeardInChat } from './hear'
import { shownFiles } from './made-files'
import { makeDo, withoutItsPictures } from './make-do'
import type { ModelCall, ModelMessage, ModelRequest, ModelResult } from '../../models/model'
import { ProviderError, tokensOf } from '../../models/model'
import { pauseAfter } from '../../models/patience'
import { excessesIn } from '../../models/refusals'
import { watchCircles } from '../../models/repeats'
import type { Progress } from '../../models/repeats'

/** How far one task may go. */
export interface Limits {
  readonly rounds: number
  /** How often it is sent back to an answer that ended in the middle. */
  readonly continuations: number
  readonly tokens: number
}

interface Setting extends Omit<Workplace, 'task' | 'stage' | 'wholeFiles'>, Limits {
  readonly patienceMs: number
}

/** Hands the conversation to a model, and does what the model asks for until it is done. */
export const modelAgent =
  (connection: Connection, model: string, setting: Setting): Agent =>
  async (task, stage) => {
    const wholeFiles = openWholeFiles(setting.stores)
    const all = await toolsFor({ ...setting, task, stage, wholeFiles })
    const tools = all.filter(({ name }) => task.tools?.includes(name) ?? true)
    const progress = watchCircles()
    const lost = failed('model_repeats', noticeIn(task.locale, 'repeats'), { model })
    let brief = await openBrief(task, stage, tools)
    for (const { path } of shownFiles(brief.files, task, tools.length > 0))
      wholeFiles.noteSeen(path)
    let isEmpty = true
    let spent = 0
    let continued = 0
    const requestWith = (given: Brief): ModelRequest => ({
      connection,
      model,
      effort: task.effort,
      system: systemOf(given),
      messages: messagesOf(given),
      tools: given.tools,
      signal: stage.signal,
      patienceMs: setting.patienceMs,
    })
    try {
      for (let round = 0; round < setting.rounds; round += 1) {
        const heard = await hearPatiently(brief, requestWith, stage)
        brief = heard.brief
        const results = await runCalls(heard, tools, stage, progress)
        if (heard.isLost || results.includes('stuck')) return lost
        spent += tokensOf(heard.usage)
        const goesOn = canGoOn(heard) && continued < setting.continuations
        if (heard.cutOff && !goesOn) {
          const reason = continued > 0 ? 'handback_budget' : heard.cutOff
          return { kind: 'incomplete', reason }
        }
        if (goesOn) continued += 1
        // A call that was cut off has an answer of its own.
        const isText = goesOn && heard.calls.length === 0
        const added = [...(isText ? [GO_ON] : []), ...stage.takeAddons()]
        brief = withRound(
          brief,
          heard,
          results.filter((one) => one !== 'stuck'),
          added,
        )
        // A file is an answer, too. A step that failed is none.
        const hasDone = results.some((one) => one !== 'stuck' && one.ok)
        if (hasDone) brief = await withFilesOfNow(brief)
        isEmpty &&= !hasDone && stage.written().trim() === ''
        const isOver = added.length === 0 && results.length === 0
        if (!isOver && spent >= setting.tokens)
          return { kind: 'incomplete', reason: 'spend_ceiling' }
        if (!isOver) continue
        return isEmpty ? failed('empty_answer', `${whoIs(connection)} sent an empty answer.`) : done
      }
      return { kind: 'incomplete', reason: 'round_cap' }
    } catch (error) {
      if (error instanceof ProviderError) return failure(error, model)
      throw error
    }
  }

const failure = ({ code, message, more }: ProviderError, model: string): Outcome =>
  failed(code, message, { model, ...more })

/**
 * Asks again after a while where a provider is busy in the middle of a task: its steps would be lost, or taken
 * twice. At the beginning a person is told at once, and one who isn't there finds it done: a computer that wakes for
 * a planned task is online only seconds later.
 */
async function hearPatiently(
  brief: Brief,
  requestWith: (brief: Brief) => ModelRequest,
  stage: Stage,
): ReturnType<typeof hearWithin> {
  for (let attempt = 1; ; attempt += 1) {
    const { length } = stage.written()
    try {
      return await hearWithin(brief, requestWith, stage)
    } catch (error) {
      const hasTime = brief.rounds.length > 0 || brief.task.isUnattended === true
      const isBusy = error instanceof ProviderError && hasTime
      const pause = isBusy ? pauseAfter(error, attempt) : null
      if (!isBusy || pause === null) throw error
      stage.takeBack(stage.written().length - length)
      stage.emit(waitFor(error.code === 'rate_limited' ? error.code : 'model_wait'))
      await wait(pause, undefined, { signal: stage.signal })
      // Ends with the model's first word.
      stage.emit(waitFor('model_wait'))
    }
  }
}

/** Asks with less where the model's server refuses what there is, and tells with what it went. */
async function hearWithin(
  brief: Brief,
  requestWith: (brief: Brief) => ModelRequest,
  stage: Stage,
): Promise<HeardInChat & { readonly brief: Brief }> {
  const written = stage.written()
  const request = requestWith(brief)
  const labelOf = (name: string) => {
    const tool = brief.tools.find((one) => one.name === name)
    return tool?.server === undefined ? (tool?.label ?? name) : null
  }
  try {
    return { ...(await hear(request, stage, labelOf)), brief }
  } catch (error) {
    const isRefusal = error instanceof ProviderError && stage.written() === written
    const less = isRefusal ? makeDo(brief, excessesIn(error, request.model)) : null
    if (!less) throw error
    if (less.notice) stage.notice(less.notice, less.about)
    const cutShort = serversCutShort(brief.tools, less.brief.tools)
    if (cutShort.length > 0) stage.notice('toolsLeftOut', cutShort)
    return hearWithin(less.brief, requestWith, stage)
  }
}

/** One after the other: a model can ask for a file and for a change of it at once. */
async function runCalls(
  { calls, runs, cutOff, isLost }: HeardInChat,
  tools: readonly Tool[],
  stage: Stage,
  progress: (step: string) => Progress,
): Promise<readonly (ModelResult | 'stuck')[]> {
  const results: (ModelResult | 'stuck')[] = []
  for (const call of isLost ? [] : calls) {
    const tool = tools.find(({ name }) => name === call.name)
    const step = runs.get(call.id) ?? stage.startTool(announced(call, tool))
    const isCut = cutOff !== null && call === calls.at(-1)
    const result = await runCall(call, isCut && call.begun ? cutTool(tool, call.begun) : tool, step)
    stage.signal.throwIfAborted()
    const seen = progress(JSON.stringify([call.name, call.args, result.text]))
    const isRepeated = seen === 'repeated'
    results.push(
      seen === 'stuck'
        ? seen
        : isRepeated
          ? { ...result, text: `${result.text}\n${DONE_BEFORE}` }
          : result,
    )
    if (seen === 'stuck') break
  }
  return results
}

const MOST_SHOWN = 2000

/** People see what other servers are sent, since those may say no more than "Done". */
const announced = ({ name, args }: ModelCall, tool: Tool | undefined): ToolCall => ({
  name: tool?.label ?? name,
  args: tool?.server === undefined ? {} : asRecord(parseJson(JSON.stringify(args, shortened))),
})

const shortened = (_key: string, value: unknown) =>
  typeof value === 'string' && value.length > MOST_SHOWN ? `${value.slice(0, MOST_SHOWN)}…` : value

const GO_ON = 'Your answer was cut off. Go on exactly where it stopped, without repeating anything.'

/** A call of which nothing came but its name has no place to go on from. */
const canGoOn = ({ cutOff, calls, runs }: HeardInChat) =>
  cutOff === 'max_output_tokens' && calls.length === runs.size

const CUT_CALL = refused(
  'You had no room to end this call, so nothing was done. Do it in several smaller steps.',
)

/** What becomes of a call that the model had no room to end. */
const cutTool = (tool: Tool | undefined, begun: JsonRecord): Tool | undefined =>
  tool && { ...tool, run: () => Promise.resolve(tool.keepBegun?.(begun) ?? CUT_CALL) }

const DONE_BEFORE =
  'You did exactly this before, and it came to the same. Go on, or say that you are done.'

async function runCall(
  { id, args }: ModelCall,
  tool: Tool | undefined,
  step: ToolRun,
): Promise<ModelResult> {
  const missing: ToolAnswer = { text: 'There is no such tool.', ok: false }
  const answer: ToolAnswer = tool
    ? await tool.run(args, step).catch((error: unknown) => {
        console.error(`The tool ${tool.name} failed:`, error)
        const reason = isHeld(error) ? ` ${HELD}` : ''
        const text = `This failed on the person’s machine, and nothing was done.${reason}`
        return { text, ok: false }
      })
    : missing
  const { text: told, ok, shown = told, images } = answer
  step.end(shown, ok)
  return { id, text: told, ok, ...(images && { images }) }
}

/** A whole file can stand in one line. */
const LONGEST_OUTLINE = 200

/** What is left of a step when there is no more room for it: what was asked, and how the answer began. */
function outlineOf({ name, args }: ModelCall, told = ''): string {
  const [first = ''] = told.slice(0, LONGEST_OUTLINE).split('\n')
  return `${name} ${JSON.stringify(args).slice(0, LONGEST_OUTLINE)}: ${first}`
}

function withRound(
  brief: Brief,
  { echo, calls }: HeardInChat,
  results: readonly ModelResult[],
  added: readonly string[],
): Brief {
  const seen = brief.isBlind ? results.map(withoutItsPictures) : results
  const messages: readonly ModelMessage[] = [
    ...echo,
    ...(results.length > 0 ? [{ role: 'tool', results: seen } as const] : []),
    ...(added.length > 0 ? [{ role: 'user', text: added.join('\n\n'), images: [] } as const] : []),
  ]
  const steps = calls.map((call, at) => outlineOf(call, results[at]?.text))
  const wishes = added.map((text) => `The person added: ${text}`)
  return {
    ...brief,
    rounds: [...brief.rounds, roundOf(messages, [...steps, ...wishes].join('; '))],
  }
}
