import { asText, type JsonRecord, trimmed } from '../../../shared/json'
import { oneAtATime } from '../../../shared/queues'
import type { Forge } from '../../practice/forge/forge'
import { reasonOf, Refusal } from '../../workbench/refusal'
import type { Task } from '../../workbench/store/task-store'
import { isProvider } from './accounts'
import type { Accounts } from './accounts'
import { keep } from './deliveries'
import type { Delivery } from '../../../shared/answers/coding/review'

/** Telling the issues of a task how it went. */
export interface LinkedWork {
  readonly publish: (task: Task, request: JsonRecord) => Promise<Delivery>
  readonly complete: (task: Task, request: JsonRecord) => Promise<Delivery>
}

export function openLinkedWork({ issues, workItems }: Forge, accounts: Accounts): LinkedWork {
  const inTurn = oneAtATime()

  /** A failure is noted, so that it shows beside the issue, and comes back to who asked. */
  async function deliver(
    task: Task,
    { provider, target_url: url, connection_name: name }: JsonRecord,
    action: Delivery['action'],
    send: (url: string, author: string) => Promise<string>,
  ) {
    const { source_contexts: contexts, project_id: project } = task.session()
    const linked = contexts.find((one) => one.url === url && one.provider === provider)
    if (!linked || !isProvider(provider)) throw new Refusal(404, 'This is not linked to the task.')
    const account = accounts.use(project, provider, name)
    const about = {
      provider,
      action,
      target_url: asText(url),
      detail: '',
      connection_name: account.name,
      created_at: new Date().toISOString(),
    }
    try {
      const external_url = await send(asText(url), account.label)
      return keep(task, { ...about, status: 'published', external_url })
    } catch (error) {
      const failed = { status: 'failed', external_url: null, detail: reasonOf(error) } as const
      keep(task, { ...about, ...failed })
      throw error
    }
  }

  return {
    publish: (task, request) =>
      inTurn(async () => {
        const words = trimmed(request.text)
        if (words === '') throw new Refusal(400, 'There is nothing to post.')
        const action = request.action === 'progress' ? 'progress' : 'result'
        return deliver(task, request, action, async (url, author) => {
          const comment = await workItems.comment(url, author, words)
          return comment.url
        })
      }),
    complete: (task, request) =>
      inTurn(async () => {
        const done = task
          .session()
          .deliveries?.find(
            (one) =>
              one.action === 'complete_source' &&
              one.status === 'published' &&
              one.target_url === request.target_url,
          )
        if (done) return done
        return deliver(task, request, 'complete_source', async (url) => {
          await issues.complete(url)
          return url
        })
      }),
  }
}
