import { setTimeout as wait } from 'node:timers/promises'
import type { Connection } from '../../../agent/providers/connections'
import { ProviderError } from '../../../agent/providers/model'
import type { ModelCall, ModelMessage, ModelRequest } from '../../../agent/providers/model'
import { openBench } from '../../tools/bench'
import type { Done } from '../../tools/bench'
import { ownCommands } from '../../tools/own-commands'
import { TurnFailure } from '../../work/turn'
import type { Engine, Turn } from '../../work/turn'
import { historyOf, systemFor, userMessageFor } from './brief'
import { hear } from './hear'
import type { Heard } from './hear'
import { openProgress } from './progress'
import { withinRoom } from './room'
import { TOOLS } from './tools'

export interface ModelSetting {
  readonly connection: Connection
  readonly model: string
  readonly patienceMs: number
  readonly rounds: number
  /** What a message calls for by name. */
  readonly skillsFor: (prompt: string) => string
}

/** In characters. Small models on a person's own machine have the least. */
const ROOM = { own: 60_000, hosted: 240_000 } as const
const LEAST_ROOM = 2000

/** A model works in the task's folder with a few tools until it is done, lost, or out of rounds. */
export const modelEngine =
  (setting: ModelSetting): Engine =>
  async (turn) => {
    const session = turn.session()
    const isPlan = session.task_mode === 'plan'
    const bench = openBench(turn)
    const tools = TOOLS.filter((tool) => tool.isLook || !isPlan)
    const progress = openProgress((await ownCommands(session.workspace_path)).tests)
    const called = setting.skillsFor(turn.message().prompt)
    const system = [await systemFor(session), called].filter((part) => part !== '').join('\n\n')
    let messages: readonly ModelMessage[] = [
      ...historyOf(turn.earlier()),
      await userMessageFor(session, turn.message()),
    ]
    let room: number = setting.connection.type === 'openai_compatible' ? ROOM.own : ROOM.hosted

    const say = (text: string) => {
      messages = [...messages, { role: 'user', text, images: [] }]
    }

    async function answerTo(heard: Heard, call: ModelCall): Promise<Done> {
      if (heard.isCut) return no('The call was cut off, and nothing was done. Write less at once.')
      const tool = tools.find(({ name }) => name === call.name)
      const names = tools.map(({ name }) => name).join(', ')
      if (!tool) return no(`There is no tool ${call.name}. There are ${names}.`)
      return tool.use(bench, call.args, turn)
    }

    for (let round = 0; round < setting.rounds; round += 1) {
      messages = withinRoom(messages, room)
      const request: ModelRequest = {
        ...setting,
        effort: session.reasoning_effort,
        system,
        messages,
        tools,
        signal: turn.signal,
      }
      const heard = await hearPatiently(request, turn, isPlan)
      if (heard === 'too long') {
        room = Math.floor(Math.min(room, JSON.stringify(messages).length) / 2)
        if (room < LEAST_ROOM)
          throw new TurnFailure('context_too_long', 'The model has too little room.')
        continue
      }
      if (heard.isLost) throw lost()
      messages = [...messages, ...heard.echo]
      const results = []
      for (const call of heard.calls) {
        const done = await answerTo(heard, call)
        turn.signal.throwIfAborted()
        const seen = progress.note(call, done)
        if (seen === 'stuck') throw lost()
        const hint = seen === 'repeated' ? `\n${DONE_BEFORE}` : ''
        results.push({ id: call.id, ok: done.ok, text: done.text + hint })
      }
      if (heard.isInText) say(results.map(({ text }) => `The tool answered:\n${text}`).join('\n'))
      else if (results.length > 0) messages = [...messages, { role: 'tool', results }]
      const steers = turn.takeSteers()
      for (const steer of steers) messages = [...messages, await userMessageFor(session, steer)]
      if (heard.calls.length > 0 || steers.length > 0) continue
      if (heard.isCut) say('Your answer was cut off. Go on in smaller steps.')
      else if (progress.isUnchecked() && progress.askOnce()) say(UNCHECKED)
      else return finish(turn, heard, isPlan, progress.isUnchecked())
    }
    throw new TurnFailure('round_cap', `The task was not done after ${setting.rounds} steps.`)
  }

const no = (text: string): Done => ({ ok: false, text })

const lost = () =>
  new TurnFailure('model_repeats', 'The model only repeated itself, so the task was stopped.')

const DONE_BEFORE =
  'You did exactly this before, and it came to the same. Try something else, or say what is in the way.'

const UNCHECKED =
  'You have changed files and not run the tests since, or they failed. Run them now. If they cannot pass, say why.'

function finish(turn: Turn, { text }: Heard, isPlan: boolean, isUnchecked: boolean) {
  if (text.trim() === '') throw new TurnFailure('empty_answer', 'The model sent an empty answer.')
  if (isPlan) turn.tell({ type: 'plan', text, phase: 'completed' })
  if (!isUnchecked) return
  // Nobody but the person can say whether that is good enough.
  const warning = 'The tests did not pass, or did not run, after the last change.'
  turn.tell({ type: 'session', text: warning, data: { command: 'tests' } })
}

const MOST_TRIES = 3
const FIRST_WAIT_MS = 2000
const TOO_LONG =
  /context|too[ _]?(long|large|many tokens)|token count|exceeds the maximum|HTTP 413/i

/** Providers are overloaded now and then. What was said before is not said again. */
async function hearPatiently(
  request: ModelRequest,
  turn: Turn,
  isPlan: boolean,
): Promise<Heard | 'too long'> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await hear(request, turn, isPlan)
    } catch (error) {
      turn.signal.throwIfAborted()
      if (!(error instanceof ProviderError)) throw error
      if (TOO_LONG.test(error.message)) return 'too long'
      const isPassing = ['provider_overloaded', 'rate_limited'].includes(error.code)
      if (!isPassing || attempt === MOST_TRIES) throw failureOf(error)
      turn.tell({ type: 'error', text: `${error.message} ${attempt}/${MOST_TRIES - 1}` })
      await wait(FIRST_WAIT_MS * 2 ** (attempt - 1), undefined, { signal: turn.signal })
    }
  }
}

const failureOf = ({ code, message }: ProviderError) =>
  new TurnFailure(code === 'model_not_found' ? 'model_unavailable' : code, message)
