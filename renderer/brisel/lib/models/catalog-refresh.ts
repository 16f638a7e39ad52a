import { asList } from '../../../../shared/json'
import { deepEqualJson } from '../../../../shared/deep-equal'

/** Reads the list of models anew when something may have changed it, but not for each of many hints. */
const MIN_INTERVAL_MS = 5000

export interface Throttle<Argument> {
  readonly call: (argument: Argument) => Promise<void>
  readonly cancel: () => void
}
interface ThrottleOptions<Argument> {
  readonly interval?: number
  readonly clock?: () => number
  /** What several calls that wait come to. Without it the newest counts. */
  readonly merge?: (waiting: Argument, added: Argument) => Argument
}

/** Runs at most once in an interval. Calls in between wait as one. */
export function createThrottle<Argument>(
  operation: (argument: Argument) => unknown,
  {
    interval = MIN_INTERVAL_MS,
    clock = () => performance.now(),
    merge = (_waiting, added) => added,
  }: ThrottleOptions<Argument> = {},
): Throttle<Argument> {
  let lastRun = Number.NEGATIVE_INFINITY
  let waiting: { readonly timer: ReturnType<typeof setTimeout>; argument: Argument } | null = null

  async function run(argument: Argument): Promise<void> {
    lastRun = clock()
    try {
      await Promise.resolve(argument).then(operation)
    } catch {
      // The next hint tries again.
    }
  }
  function runWaiting(): void {
    const due = waiting
    waiting = null
    if (due) void run(due.argument)
  }
  return {
    async call(argument) {
      if (waiting) {
        waiting.argument = merge(waiting.argument, argument)
        return
      }
      const wait = lastRun + interval - clock()
      if (wait <= 0) return run(argument)
      waiting = { timer: setTimeout(runWaiting, wait), argument }
    },
    cancel() {
      clearTimeout(waiting?.timer)
      waiting = null
    },
  }
}

/** Every provider's list, or only that of the hosted one, which is the slow one. */
export type RefreshScope = 'all' | 'quorl'

export interface CatalogRefresh {
  readonly refresh: (scope?: RefreshScope) => Promise<void>
  readonly cancel: () => void
}

export function createCatalogRefresh<Answer>({
  fetch,
  apply,
  ...options
}: {
  readonly fetch: (scope: RefreshScope) => Promise<Answer | null | undefined>
  readonly apply: (answer: Answer) => void
  readonly interval?: number
  readonly clock?: () => number
}): CatalogRefresh {
  let requests = 0
  let lastApplied = 0
  const read = async (scope: RefreshScope): Promise<void> => {
    requests += 1
    const request = requests
    const answer = await fetch(scope)
    // A slow answer must not replace that of a later question.
    if (!answer || request < lastApplied) return
    lastApplied = request
    apply(answer)
  }
  const merge = (one: RefreshScope, other: RefreshScope) => (one === 'all' ? one : other)
  const { call, cancel } = createThrottle(read, { ...options, merge })
  return { refresh: (scope = 'all') => call(scope), cancel }
}

let knownScopes: readonly unknown[] = []

/** Remembers which lists the local server can read on their own. */
export const recordRefreshScopes = (scopes: unknown): void => {
  knownScopes = asList(scopes)
}
export const canRefreshScope = (scope: RefreshScope): boolean => knownScopes.includes(scope)

export const patchChangesNothing = (state: object, patch: object): boolean => {
  const current = new Map<string, unknown>(Object.entries(state))
  return Object.entries(patch).every(([key, value]) => deepEqualJson(current.get(key), value))
}
