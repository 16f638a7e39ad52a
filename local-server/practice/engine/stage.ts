import { setTimeout as wait } from 'node:timers/promises'
import type { Speak } from '../../speak'
import { openBench } from '../../workbench/tools/bench'
import type { Bench } from '../../workbench/tools/bench'
import { nameIn } from '../../workbench/tools/files'
import type { Turn } from '../../workbench/turn'
import { openSpeech } from '../../workbench/speech'

/** What a scene of the practice agent works with: the tools of a real one, and a pace to follow. */
export interface Stage extends Bench {
  readonly turn: Turn
  /** What a file of the first folder is called in this task, which may have several. */
  readonly at: (path: string) => string
  /** English words in the person's language, paragraph by paragraph. */
  readonly words: (text: string) => string
  readonly say: (text: string) => Promise<void>
  readonly think: (text: string) => Promise<void>
  /** Shows the steps of the work, of which so many are done. */
  readonly steps: (names: readonly string[], done: number) => void
  readonly pause: (ms: number) => Promise<void>
  /** What the person wrote meanwhile, which it answers. */
  readonly listen: () => Promise<readonly string[]>
}

export type Scene = (stage: Stage) => Promise<void>

const WORD_MS = 25
const STEP_MS = 500

export function openStage(turn: Turn, speed: number, speak: Speak): Stage {
  const bench = openBench(turn)
  const pause = (ms: number) => wait(ms / speed, undefined, { signal: turn.signal })
  const words = (text: string) =>
    text
      .split(/(\n+)/)
      .map((part) => speak(part))
      .join('')
  const write = async (type: 'agent_message' | 'reasoning', text: string) => {
    const speech = openSpeech(turn.tell, type)
    for (const piece of words(text).match(/\S+\s*|\s+/g) ?? []) {
      speech.add(piece)
      await pause(WORD_MS)
    }
    speech.end()
  }
  const say = (text: string) => write('agent_message', text)
  /** People want to see what happens. */
  const atEase =
    <Given extends readonly unknown[], T>(act: (...given: Given) => Promise<T>) =>
    async (...given: Given) => {
      await pause(STEP_MS)
      return act(...given)
    }
  const [first] = turn.session().workspaces
  return {
    turn,
    at: (path) => (first ? nameIn(turn.session(), first, path) : path),
    words,
    say,
    pause,
    think: (text) => write('reasoning', text),
    steps(names, done) {
      const status = (at: number) =>
        at < done ? 'completed' : at === done ? 'in_progress' : 'pending'
      const plan = names.map((step, at) => ({ step: speak(step), status: status(at) }))
      turn.tell({ type: 'plan', phase: 'progress', data: { plan } })
    },
    async listen() {
      const heard = turn.takeSteers().map(({ prompt }) => prompt)
      if (heard.length > 0)
        await say(`Understood: “${heard.join('” and “')}”. I’ll keep to that from here on.`)
      return heard
    },
    list: atEase(bench.list),
    search: atEase(bench.search),
    read: atEase(bench.read),
    edit: atEase(bench.edit),
    run: atEase(bench.run),
  }
}
