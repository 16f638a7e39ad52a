import type { Call } from '../../../node/http/calls'
import { isDiskFull } from '../../../node/fs-retry'
import { json, notFound, refuse } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import type { Route } from '../../../node/http/router'
import { localeIn } from '../../agent/texts/texts'
import type { Coding } from '../../coding/coding'
import { route } from '../../http/route'
import type { Handler } from '../../http/route'
import { GitError } from '../../workbench/git/git'
import { Refusal } from '../../workbench/refusal'
import type { Task } from '../../workbench/store/task-store'
import { OutsideError } from '../../workbench/tools/place'

/** A route whose refusals the page can tell apart: it reads the code and the folder from headers. */
export const codingRoute = <Pattern extends `${string} /${string}`>(
  pattern: Pattern,
  handler: Handler<Pattern>,
): Route =>
  route(pattern, async (call) => {
    try {
      return await handler(call)
    } catch (error) {
      if (error instanceof Refusal) return refusalOf(error)
      if (error instanceof GitError && !isDiskFull(error))
        return refusalOf(new Refusal(409, error.message))
      if (error instanceof OutsideError) return refusalOf(new Refusal(400, error.message))
      throw error
    }
  })

const refusalOf = ({ status, message, code, folder }: Refusal): Reply<never> => ({
  ...refuse(status, message),
  headers: {
    ...(code !== undefined && { 'X-Verdile-Error-Code': code }),
    ...(folder !== undefined && { 'X-Verdile-Error-Folder': encodeURIComponent(folder) }),
    'Access-Control-Expose-Headers': 'X-Verdile-Error-Code, X-Verdile-Error-Folder',
  },
})

type OfTask<Method extends string, Path extends string> = `${Method} /coding/sessions/{id}${Path}`

/** A route below `/coding/sessions/{id}`. */
export function taskRoute<Method extends string, Path extends string>(
  { tasks, engines }: Coding,
  pattern: `${Method} ${Path}`,
  handler: (task: Task, call: Call) => ReturnType<Handler<OfTask<Method, Path>>>,
): Route {
  const whole = pattern.replace(' ', ' /coding/sessions/{id}') as OfTask<Method, Path>
  return codingRoute(whole, (call) => {
    const task = tasks.get(call.params.id ?? '')
    engines.speakAs(localeIn(call))
    return task ? handler(task, call) : notFound('This task')
  })
}

/** The number of the last thing that the page has heard of. */
export const cursorIn = ({ query }: Call): number =>
  Math.max(0, Math.trunc(Number(query.get('after'))) || 0)

export const items = <Item>(list: readonly Item[]) => json({ items: list })
