import type { Call } from '../../../node/http/calls'
import { isDiskFull } from '../../../node/fs-retry'
import { json, notFound } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { Route } from '../../../node/http/router'
import { localeIn } from '../../agent/texts/texts'
import type { Coding } from '../../coding/coding'
import { GitError } from '../../workbench/git/git'
import { Refusal } from '../../workbench/refusal'
import type { Task } from '../../workbench/store/task-store'
import { OutsideError } from '../../workbench/tools/place'

type Pattern = Parameters<typeof route>[0]

/** A route whose refusals the page can tell apart: it reads the code and the folder from headers. */
export const codingRoute = (
  pattern: Pattern,
  handler: (call: Call) => Reply | Promise<Reply>,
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

const refusalOf = ({ status, message, code, folder }: Refusal): Reply => ({
  kind: 'json',
  status,
  body: { detail: message },
  headers: {
    ...(code !== undefined && { 'X-Verdile-Error-Code': code }),
    ...(folder !== undefined && { 'X-Verdile-Error-Folder': encodeURIComponent(folder) }),
    'Access-Control-Expose-Headers': 'X-Verdile-Error-Code, X-Verdile-Error-Folder',
  },
})

/** A route below `/coding/sessions/{id}`. */
export function taskRoute(
  { tasks, engines }: Coding,
  pattern: `${string} ${string}`,
  handler: (task: Task, call: Call) => Reply | Promise<Reply>,
): Route {
  const [method = '', path = ''] = pattern.split(' ')
  return codingRoute(`${method} /coding/sessions/{id}${path}`, (call) => {
    const task = tasks.get(call.params.id ?? '')
    engines.speakAs(localeIn(call))
    return task ? handler(task, call) : notFound('This task')
  })
}

/** The number of the last thing that the page has heard of. */
export const cursorIn = ({ query }: Call): number =>
  Math.max(0, Math.trunc(Number(query.get('after'))) || 0)

export const items = (list: readonly unknown[]) => json({ items: list })
