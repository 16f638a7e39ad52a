import { oneAtATime } from '../../../shared/queues'
import { plainName } from '../../../shared/text/plain-name'
import { isFolder } from '../../../node/files'
import { asTyped, isHidden } from '../../reading/peoples-files'
import type { HiddenAnswer } from '../../store/conversations'
import type { Stores } from '../../stores'
import type { Task } from '../agent'
import { splitContext } from '../begin-turn'
import { quotesOthers } from '../repairs'
import { textsIn } from '../texts/texts'
import type { Workplace } from './tool'

/** Paths as people write them: in quotes, between blanks, or amid letters of a script that has none. */
const PATHS = [
  /(?<=["'`“„«])[^"'`“”„»\n]+/g,
  /[^\s"'`“”„«»()<>,;]+/g,
  /[\p{Script=Latin}\d_.~/\\-]+/gu,
] as const

const plain = (path: string) => asTyped(path).toLowerCase().replaceAll('\\', '/')

/** What the app added to a message, or others said on a page, is none of the person's words. */
const pathsIn = (messages: readonly string[]): readonly string[] =>
  messages
    .filter((text) => !quotesOthers(text))
    .flatMap((text) => PATHS.flatMap((path) => splitContext(text).shown.match(path) ?? []))
    .map((path) =>
      plain(path)
        .replace(/^(?:[@~/]|\.\/)+/, '')
        .replace(/[/.:!?]+$/, ''),
    )

interface Turn {
  readonly inMessages: ReadonlySet<string>
  /** Written for this, by somebody who isn't there to be asked. */
  readonly inSchedule: ReadonlySet<string>
  /** What the person said in this turn, or left open. */
  readonly answers: HiddenAnswer[]
  readonly inOrder: ReturnType<typeof oneAtATime>
}

/** A long conversation is looked through once for each of its turns. */
const turns = new WeakMap<Task, Turn>()

function turnOf({ task, stores }: Workplace): Turn {
  const known = turns.get(task)
  if (known) return known
  const { scheduledId } = stores.conversations.get(task.conversationId) ?? {}
  const prompt = stores.schedules.get(scheduledId ?? '')?.prompt
  const said = task.history.flatMap(({ role, content }) => (role === 'user' ? [content] : []))
  const messages = [...said, task.input]
  const turn: Turn = {
    inMessages: new Set(pathsIn(messages)),
    inSchedule: new Set(pathsIn(messages.filter((text) => text === prompt))),
    answers: [],
    inOrder: oneAtATime(),
  }
  turns.set(task, turn)
  return turn
}

/** Where a file or a folder lies: in which of the task's folders, and how it is reached from there. */
export interface FoundPlace {
  /** What the folder is called in the task. The project's own has no name. */
  readonly name: string
  /** It may be hidden itself. */
  readonly folder: string
  readonly way: string
}

const partsOf = (path: string) => path.split(/[\\/]/)
const wholePath = ({ folder, way }: FoundPlace) => [...partsOf(folder), ...partsOf(way)].join('/')

/** The way to the file, or to the uppermost hidden folder around it, that is among the paths. */
function wayNamed(paths: ReadonlySet<string>, { folder, way }: FoundPlace): string | null {
  const [above, below] = [partsOf(folder), partsOf(way)]
  const names = [...above, ...below].map(plain)
  const hidden = above.length + below.findIndex(isHidden)
  const isWritten = (start: number, end: number) => paths.has(names.slice(start, end).join('/'))
  // Who names one file in it has not named the others.
  const last = names.findIndex(
    (_, at) =>
      at >= hidden && names.some((__, start) => start <= hidden && isWritten(start, at + 1)),
  )
  return last === -1 ? null : below.slice(0, last + 1 - above.length).join('/')
}

/** What the person answered about it, or about a folder around it. */
function answerTo({ task, stores }: Workplace, turn: Turn, found: FoundPlace) {
  const path = wholePath(found)
  const kept = stores.conversations.get(task.conversationId)?.hiddenAnswers ?? []
  const fitting = [...turn.answers, ...kept].filter((one) => `${path}/`.startsWith(`${one.path}/`))
  return fitting.find(({ mayRead }) => mayRead) ?? fitting[0]
}

type Standing =
  | { readonly kind: 'open' | 'closed' }
  /** A message names it, or the hidden folder to which this way leads. It can be a letter that was pasted. */
  | { readonly kind: 'ask'; readonly way: string }

function standingOf(place: Workplace, found: FoundPlace): Standing {
  if (!isHidden(found.way)) return { kind: 'open' }
  const turn = turnOf(place)
  if (wayNamed(turn.inSchedule, found) !== null) return { kind: 'open' }
  const late = new Set(pathsIn(place.stage.addonsRead()))
  const way = wayNamed(turn.inMessages, found) ?? wayNamed(late, found)
  if (way !== null && isAdded(place, found)) return { kind: 'open' }
  const answer = answerTo(place, turn, found)
  if (answer) return { kind: answer.mayRead ? 'open' : 'closed' }
  return way === null ? { kind: 'closed' } : { kind: 'ask', way }
}

/** Who put a file into the project in the app gave it to the agent. */
function isAdded({ stores, task }: Workplace, { name, way }: FoundPlace): boolean {
  const project = stores.projects.of(stores.conversations.get(task.conversationId) ?? {})
  return name === '' && project.hiddenAdded?.includes(partsOf(way).join('/')) === true
}

/** Whether the agent may read it without a question. */
export const isOpen = (place: Workplace, found: FoundPlace): boolean =>
  standingOf(place, found).kind === 'open'

/** Whether the agent may know that it is there: of a hidden folder that was named, what it holds is still closed. */
export function isListed(place: Workplace, found: FoundPlace): boolean {
  const standing = standingOf(place, found)
  return standing.kind === 'ask'
    ? standing.way === partsOf(found.way).join('/')
    : standing.kind === 'open'
}

/** Whether the agent may read it. The person is asked about what they named, once for the whole task. */
export async function mayRead(place: Workplace, found: FoundPlace): Promise<boolean> {
  if (standingOf(place, found).kind !== 'ask') return isOpen(place, found)
  return turnOf(place).inOrder(async () => {
    // An answer that came meanwhile can hold for this, too.
    const standing = standingOf(place, found)
    return standing.kind === 'ask'
      ? ask(place, { ...found, way: standing.way })
      : standing.kind === 'open'
  })
}

async function ask(place: Workplace, named: FoundPlace): Promise<boolean> {
  const { stage, stores, task } = place
  const texts = textsIn(task.locale).hiddenFile
  const path = wholePath(named)
  const shown = [named.name, named.way, ...((await isFolder(path)) ? [''] : [])]
  const name = asTyped(plainName(shown.join('/').replace(/^\//, ''))).replaceAll('`', '’')
  const { status, values } = await stage.ask({
    prompt: `${texts.ask.replace('{name}', () => `\`${name}\``)}\n\n${texts.why}`,
    options: [
      { value: 'yes', label: texts.yes },
      { value: 'no', label: texts.no },
    ],
    allowCustom: false,
  })
  const answer = { path, mayRead: values.includes('yes') }
  turnOf(place).answers.push(answer)
  // Who was away is asked again in a later turn.
  if (status === 'answered') await keepAnswer(stores, task.conversationId, answer)
  return answer.mayRead
}

async function keepAnswer({ conversations }: Stores, id: string, answer: HiddenAnswer) {
  const kept = conversations.get(id)?.hiddenAnswers ?? []
  await conversations
    .update(id, { hiddenAnswers: [...kept, answer] })
    .catch((error: unknown) => console.error('An answer holds for this turn alone:', error))
}
