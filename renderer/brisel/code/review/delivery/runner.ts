/** Carries tasks on to their end, as far as their person allows it: one step for each at a time. */
import { sharedTranslator } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { codingApi } from '../../../api/coding/client'
import type { CodingSession } from '../../../api/coding/records/session'
import { isAutomated, nextDeliveryAction, type DeliveryAction } from './next-action'
import { fixFailingCheckPrompt } from './prompts'

type Server = Pick<
  typeof codingApi,
  | 'deliveryPlan'
  | 'claimDeliveryAutomation'
  | 'turn'
  | 'pullRequestAction'
  | 'completeSource'
  | 'setArchived'
>

interface Tasks {
  readonly all: () => readonly CodingSession[]
  readonly reload: () => Promise<unknown>
  /** Says why a task does not get on. Empty where it does. */
  readonly tell: (taskId: string, error: string) => void
}

export class DeliveryRunner {
  readonly #tasks: Tasks
  readonly #server: Server
  readonly #atWork = new Set<string>()
  /** What was done for each task already. */
  readonly #done = new Map<string, Set<string>>()
  #isOver = false

  constructor(tasks: Tasks, server: Server = codingApi) {
    this.#tasks = tasks
    this.#server = server
  }

  end(): void {
    this.#isOver = true
  }

  async pass(): Promise<void> {
    const tasks = this.#tasks.all()
    const known = new Set(tasks.map(({ id }) => id))
    for (const id of this.#done.keys()) if (!known.has(id)) this.#done.delete(id)
    let hasActed = false
    for (const { id } of tasks.filter(isAutomated)) {
      if (await this.#carryOn(id)) hasActed = true
    }
    if (hasActed) await this.#tasks.reload().catch(() => undefined)
  }

  /** As it stands now: the person may have stopped it while the server was asked. */
  #current(id: string): CodingSession | undefined {
    if (this.#isOver) return undefined
    return this.#tasks.all().find((task) => task.id === id && isAutomated(task))
  }

  /** Answers whether something was done. */
  async #carryOn(id: string): Promise<boolean> {
    if (this.#atWork.has(id) || !this.#current(id)) return false
    this.#atWork.add(id)
    const done = this.#done.get(id) ?? new Set()
    this.#done.set(id, done)
    let key: string | undefined
    try {
      const plan = await this.#server.deliveryPlan(id)
      const session = this.#current(id)
      const action = session && nextDeliveryAction(session, plan)
      if (action && done.has(action.key)) return false
      key = action?.key
      if (key !== undefined) done.add(key)
      const hasActed = action ? await this.#act(id, action) : false
      this.#tasks.tell(id, '')
      return hasActed
    } catch (failure) {
      // The next pass may try it again.
      if (key !== undefined) done.delete(key)
      const words = sharedTranslator('code')('deliveryAutomation.error')
      this.#tasks.tell(id, messageOf(failure, words))
      return false
    } finally {
      this.#atWork.delete(id)
    }
  }

  async #act(id: string, action: DeliveryAction): Promise<boolean> {
    switch (action.kind) {
      case 'fix': {
        // The server counts the attempts, also those of an App that was closed since.
        const { claimed } = await this.#server.claimDeliveryAutomation(id, action.fingerprint)
        if (claimed) await this.#server.turn(id, fixFailingCheckPrompt(action.item, action.check))
        return claimed
      }
      case 'ready':
      case 'merge': {
        const { external_url: target_url = '', connection_name = null } = action.item
        const request = {
          action: action.kind,
          target_url,
          connection_name,
          confirmed: true,
        } as const
        await this.#server.pullRequestAction(id, request)
        return true
      }
      case 'complete': {
        const { provider, url, connection_name } = action.source
        const request = { provider, target_url: url, connection_name, confirmed: true } as const
        await this.#server.completeSource(id, { ...request, action: 'complete' })
        return true
      }
      case 'archive':
        await this.#server.setArchived(id, true)
        return true
    }
  }
}
