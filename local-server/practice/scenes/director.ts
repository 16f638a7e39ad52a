import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import type { JsonRecord } from '../../../shared/json'
import type { Agent, Outcome, Stage, Task } from '../../agent/agent'
import { done } from '../../agent/agent'

/** One scene that can be played by its name. */
export interface Scenario {
  readonly name: string
  /** What it does, as the list of scenarios says it. */
  readonly shows: string
  readonly play: (director: Director, task: Task) => Promise<Outcome | void>
}

/** Plays an agent's part in the time that an agent would take. */
export interface Director {
  readonly stage: Stage
  readonly pause: (ms: number) => Promise<void>
  /** For how long the scene has run, by a clock that goes as fast as the play. */
  readonly elapsedMs: () => number
  /** Thinks aloud, a few words at a time. */
  readonly think: (text: string) => Promise<void>
  /** Writes into the answer as a model does: in pieces, at the speed of a fast reader. */
  readonly say: (text: string) => Promise<void>
  /** Ends with the answer, which the page shows as such from its first word on. */
  readonly conclude: (text: string) => Promise<void>
  /** Works with a tool and shows what came of it. Answers the id that figures name as a source. */
  readonly work: (
    name: string,
    args: JsonRecord,
    result: string,
    timing?: ToolTiming,
  ) => Promise<string>
  /** Runs a piece of code and shows its output. */
  readonly run: (cell: CodeCell) => Promise<string>
  /** Tells for figures of the answer where each came from. */
  readonly cite: (sources: readonly JsonRecord[], figures: readonly Figure[]) => void
}

export interface ToolTiming {
  readonly ms?: number
  readonly steps?: readonly string[]
  readonly ok?: boolean
}

export interface CodeCell {
  readonly description: string
  readonly code: string
  readonly output: string
  readonly errors?: string
  readonly ms?: number
}

/** A figure as it stands in the answer, with the id of the tool run that found it, or "none". */
export interface Figure {
  readonly text: string
  readonly from: string
}

const TOKENS_PER_S = 90
const THOUGHTS_PER_S = 60
/** Below a few milliseconds a timer costs more than it waits, so fast plays take longer steps. */
const STEPS_PER_S = 200

export function direct(stage: Stage, speed: number): Director {
  const startedAt = Date.now()
  const pause = async (ms: number) => {
    stage.signal.throwIfAborted()
    // A stopped wait rejects with the platform's own error; the reason of the stop is what counts.
    await wait(ms / speed, undefined, { signal: stage.signal }).catch(() => {
      stage.signal.throwIfAborted()
    })
  }
  const inPieces = async (text: string, perSecond: number, put: (piece: string) => void) => {
    const pieces = text.match(/\s*\S{1,12}|\s+$/g) ?? []
    const batch = Math.max(1, Math.round((perSecond * speed) / STEPS_PER_S))
    for (let at = 0; at < pieces.length; at += batch) {
      put(pieces.slice(at, at + batch).join(''))
      await pause((1000 / perSecond) * batch)
    }
  }
  return {
    stage,
    pause,
    elapsedMs: () => (Date.now() - startedAt) * speed,
    think: (text) => inPieces(`${text}\n`, THOUGHTS_PER_S, stage.think),
    say: (text) => inPieces(text, TOKENS_PER_S, stage.write),
    conclude: (text) => inPieces(text, TOKENS_PER_S, stage.answer),
    async work(name, args, result, { ms = 1200, steps = [], ok = true } = {}) {
      const tool = stage.startTool({ name, args })
      for (const step of steps) {
        await pause(ms / (steps.length + 1))
        tool.progress(step)
      }
      await pause(ms / (steps.length + 1))
      tool.end(result, ok)
      return tool.id
    },
    run: (cell) => runCell(stage, pause, cell),
    cite: (sources, figures) => cite(stage, sources, figures),
  }
}

async function runCell(stage: Stage, pause: Director['pause'], cell: CodeCell) {
  const id = `cell_${randomUUID()}`
  const tell = (role: string, fields: JsonRecord) =>
    stage.emit({
      type: 'response.in_progress',
      thought_role: `thought.${role}`,
      tool_use_id: id,
      tool_name: 'scratchpad',
      ...fields,
    })
  const { description, code, output, errors = '', ms = 1500 } = cell
  tell('scratchpad.start', {})
  await pause(600)
  const source = { one_line_description: description, name: 'analysis', code }
  tell('scratchpad.end', { content: JSON.stringify(source) })
  tell('progress', { phase: 'scratchpad_start' })
  await pause(ms)
  tell('scratchpad.result', {
    content: JSON.stringify({ stdout: output, stderr: errors }),
    cell_status: errors ? 'error' : 'ok',
  })
  tell('progress', { phase: 'scratchpad_done', eta_seconds: ms / 1000 })
  return id
}

function cite(stage: Stage, sources: readonly JsonRecord[], figures: readonly Figure[]) {
  const written = stage.written()
  let from = 0
  const placed = figures.flatMap(({ text, from: origin }) => {
    const start = written.indexOf(text, from)
    if (start === -1) return []
    from = start + text.length
    const known = sources.some((source) => source.tool_use_id === origin)
    return [
      {
        start,
        end: from,
        text,
        origin: known ? 'step' : origin,
        sources: known ? [{ tool_use_id: origin, page: null }] : [],
      },
    ]
  })
  stage.emit({ type: 'response.figure_sources', steps: sources, figures: placed })
}

export const play =
  (scenario: Scenario, speed: number): Agent =>
  async (task, stage) =>
    (await scenario.play(direct(stage, speed), task)) ?? done
