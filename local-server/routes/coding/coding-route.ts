import type { AnswerOf, NamesIn } from '../../../shared/answers/table'
import type { JsonRecord } from '../../../shared/json'
import type { Call } from '../../../node/http/calls'
import { isDiskFull } from '../../../node/fs-retry'
import { empty, json, refuse } from '../../../node/http/replies'
import type { LiveChannel, Reply } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { Route } from '../../../node/http/router'
import { localeIn } from '../../agent/texts/texts'
import type { Coding } from '../../coding/coding'
import { GitError } from '../../workbench/git/git'
import { Refusal } from '../../workbench/refusal'
import type { Task } from '../../workbench/store/task-store'
import { OutsideError } from '../../workbench/tools/place'

/** One call of a route, with the names in its address and the fields of its body. */
export type Asked<Path extends string = ''> = Omit<Call, 'json' | 'bytes'> & {
  readonly params: Readonly<Record<NamesIn<Path>, string>>
  readonly body: JsonRecord
}

/** What the table says. A route that is not listed there may answer nothing. */
type Told<Pattern extends string> = AnswerOf<Pattern> | Promise<AnswerOf<Pattern>>

/** A route whose refusals the page can tell apart: it reads the code and the folder from headers. */
export const codingRoute = <Pattern extends `${string} /${string}`>(
  pattern: Pattern,
  answer: (asked: Asked<Pattern>) => Told<Pattern>,
): Route =>
  refusing<Pattern>(pattern, async (asked) => {
    const told: unknown = await answer(asked)
    return told === undefined ? empty : json(told)
  })

const refusing = <Pattern extends `${string} /${string}`>(
  pattern: Pattern,
  reply: (asked: Asked<Pattern>) => Promise<Reply>,
): Route =>
  route(pattern, async (call) => {
    try {
      return await reply({ ...call, body: await call.json() } as Asked<Pattern>)
    } catch (error) {
      if (error instanceof Refusal) return refusalOf(error)
      if (error instanceof GitError && !isDiskFull(error))
        return refusalOf(new Refusal(409, error.message))
      if (error instanceof OutsideError) return refusalOf(new Refusal(400, error.message))
      throw error
    }
  })

const refusalOf = ({ status, message, code, folder }: Refusal): Reply<never> => ({
  ...refuse(status, message, code),
  headers: {
    ...(code !== undefined && { 'X-Verdile-Error-Code': code }),
    ...(folder !== undefined && { 'X-Verdile-Error-Folder': encodeURIComponent(folder) }),
    'Access-Control-Expose-Headers': 'X-Verdile-Error-Code, X-Verdile-Error-Folder',
  },
})

type OfTask<Method extends string, Path extends string> = `${Method} /coding/sessions/{id}${Path}`

/** A route below `/coding/sessions/{id}`. */
export function taskRoute<Method extends string, Path extends string>(
  coding: Coding,
  pattern: `${Method} ${Path}`,
  answer: (task: Task, asked: Asked<Path>) => Told<OfTask<Method, Path>>,
): Route {
  const whole = pattern.replace(' ', ' /coding/sessions/{id}') as OfTask<Method, Path>
  return codingRoute(whole, (asked) => answer(taskIn(coding, asked), asked))
}

/** What happens in a task from the call on. */
export const taskStream = <Path extends string>(
  coding: Coding,
  path: Path,
  open: (task: Task, asked: Asked<Path>) => (channel: LiveChannel) => () => void,
): Route =>
  refusing<OfTask<'GET', Path>>(`GET /coding/sessions/{id}${path}`, async (asked) => ({
    kind: 'events',
    open: open(taskIn(coding, asked), asked),
  }))

function taskIn({ tasks, engines }: Coding, call: Pick<Call, 'params' | 'headers'>): Task {
  const task = tasks.get(call.params.id ?? '')
  if (!task) throw new Refusal(404, 'This task was not found.', 'not_found')
  engines.speakAs(localeIn(call))
  return task
}

/** The number of the last thing that the page has heard of. */
export const cursorIn = ({ query }: Pick<Call, 'query'>): number =>
  Math.max(0, Math.trunc(Number(query.get('after'))) || 0)

export const items = <Item>(list: readonly Item[]) => ({ items: list })
