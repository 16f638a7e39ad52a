/** Finds a task by what somebody says of it, who seldom names it as it is written. */

export interface FoundTask {
  readonly id: string
  readonly title: string
  readonly project: string
  /**
   * Taken from the task list; a task known only from the server's hits counts as not running.
   */
  readonly running: boolean
}

/** What the server's own search found, the best first. */
interface SearchHit {
  readonly type?: string
  readonly id?: string
  readonly title?: string
  readonly subtitle?: string
}

const MOST_FOUND = 8
/**
 * Far above what a few matched words can earn, so server hits lead: one fully matched word scores
 * about 2100.
 */
const HIT_SCORE = 10_000
const ALL_WORDS_SCORE = 2000

const STOP_WORDS = new Set(
  'the one ones an task tasks chat my our that this about with on of for in where we talked discussed was were is and it from to you'.split(
    ' ',
  ),
)

const wordsOf = (text: string): readonly string[] =>
  text
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)

/**
 * Single characters are dropped as well, since they would match the start of too many words.
 */
const isTelling = (word: string): boolean => word.length > 1 && !STOP_WORDS.has(word)

export function searchTasksForCall(
  query: string,
  tasks: readonly FoundTask[],
  hits: readonly SearchHit[],
): readonly FoundTask[] {
  const asked = wordsOf(query).filter(isTelling)
  // With only stop words left, as in "that task about", even the server's hits are ignored.
  if (asked.length === 0) return []
  const found = new Map<string, { readonly task: FoundTask; readonly score: number }>()
  const add = (task: FoundTask, score: number) => {
    // A task found both ways appears once, with its better score.
    if (score > (found.get(task.id)?.score ?? -Infinity)) found.set(task.id, { task, score })
  }
  for (const [index, { type, id, title = '', subtitle }] of hits.entries()) {
    if (type !== 'task' || !id) continue
    const project = subtitle && subtitle !== 'Task' ? subtitle : 'general'
    // The listed task is preferred, as it carries the real `running` state.
    const known = tasks.find((task) => task.id === id)
    add(known ?? { id, title, project, running: false }, HIT_SCORE - index)
  }
  for (const [index, task] of tasks.entries()) {
    const words = wordsOf(`${task.title} ${task.project}`)
    // The start of a word is enough, so "budg" finds "budget".
    const matched = asked.filter((one) => words.some((word) => word.startsWith(one))).length
    // At least half the words must match, rounded up: two of three.
    if (matched === 0 || matched < Math.ceil(asked.length / 2)) continue
    const all = matched === asked.length ? ALL_WORDS_SCORE : 0
    // The small deduction for position settles ties in list order without outweighing a matched
    // word.
    add(task, 100 * matched - index / 1000 + all)
  }
  return [...found.values()]
    .toSorted((one, other) => other.score - one.score)
    .slice(0, MOST_FOUND)
    .map(({ task }) => task)
}
