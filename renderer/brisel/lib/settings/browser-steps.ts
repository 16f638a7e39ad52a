/** Whether the agent asks before each step in the browser. Every screen of the page goes by it. */
import type { JsonRecord } from '../../../../shared/json'
import { removeStored } from '../../../lib/storage'
import { createStore, useStore } from '../../../lib/store'

export interface BrowserStepsPolicy {
  readonly askToApprove: boolean
  readonly onlyWhenNeeded: boolean
  /** When asking was last switched off. */
  readonly approvalsOffAtMs: number | null
}

const policy = createStore<BrowserStepsPolicy>({
  askToApprove: true,
  onlyWhenNeeded: true,
  approvalsOffAtMs: null,
})

export const getBrowserStepsPolicy = policy.get
export const useBrowserStepsPolicy = (): BrowserStepsPolicy => useStore(policy)
export const subscribeBrowserStepsPolicy = (
  listener: (now: BrowserStepsPolicy) => void,
): (() => void) => policy.subscribe(() => listener(policy.get()))

export function approvalsOffAt({ browserApproveStepsOffAt: at }: JsonRecord): number | null {
  const isTime = typeof at === 'number' || (typeof at === 'string' && at.trim() !== '')
  return isTime && Number.isFinite(Number(at)) ? Number(at) : null
}

export function applyBrowserStepsSettings(settings: JsonRecord): void {
  const next: BrowserStepsPolicy = {
    askToApprove: settings['browserApproveSteps'] !== false,
    onlyWhenNeeded: settings['browserOnlyWhenNeeded'] !== false,
    approvalsOffAtMs: approvalsOffAt(settings),
  }
  const now = policy.get()
  const isChanged =
    next.askToApprove !== now.askToApprove ||
    next.onlyWhenNeeded !== now.onlyWhenNeeded ||
    next.approvalsOffAtMs !== now.approvalsOffAtMs
  if (isChanged) policy.set(next)
}

type Saver = (patch: { readonly browserApproveSteps: boolean }) => unknown
let saver: Saver | null = null

/** Whoever holds the settings saves them. Answers with how to give that up. */
export function registerBrowserStepsSaver(save: Saver): () => void {
  saver = save
  return () => {
    if (saver === save) saver = null
  }
}

/**
 * Whether it was saved.
 * @planned
 */
export async function saveBrowserApproveSteps(browserApproveSteps: boolean): Promise<boolean> {
  if (!saver) return false
  try {
    await saver({ browserApproveSteps })
    return true
  } catch {
    return false
  }
}

/**
 * Whether the agent held a step only after asking had been switched off: it needs no answer. One that
 * had already waited still does.
 */
export const heldAfterApprovalsOff = (heldAt: unknown, offAt: unknown): boolean =>
  Number.isFinite(heldAt) && Number.isFinite(offAt) && Number(heldAt) > Number(offAt)

/** An older version kept the choice in this browser. */
export const clearLegacyBrowserSteps = (): void => removeStored('brisel.browserSteps')
