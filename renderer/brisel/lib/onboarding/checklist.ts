/** What somebody new has done so far, and which hints they have put away. */
import { asList } from '../../../../shared/json'
import { readStoredJson, writeStored } from '../../../lib/storage'
import { createStore } from '../../../lib/store'

export const CHECKLIST_STEPS = ['bring-your-work', 'connect-app', 'see-it-work'] as const
export type ChecklistStep = (typeof CHECKLIST_STEPS)[number]

/**
 * The first two are mirrored in the store below; the tip lives in storage alone.
 */
const KEYS = {
  completed: 'vekko.onboarding.completed',
  dismissed: 'vekko.onboarding.dismissed',
  artifactTip: 'vekko.onboarding.artifactTipDismissed',
} as const

const isStep = (value: unknown): value is ChecklistStep =>
  CHECKLIST_STEPS.some((step) => step === value)

/**
 * Kept values that are not steps are dropped, and the set removes duplicates.
 */
function readCompleted(): ReadonlySet<ChecklistStep> {
  const kept = readStoredJson(KEYS.completed)
  return new Set(asList(kept).filter(isStep))
}

interface Checklist {
  readonly completed: ReadonlySet<ChecklistStep>
  readonly dismissed: boolean
}

/**
 * Storage is read once, when the module loads. After that, changes must go through the two keep
 * functions, which update storage and store together.
 */
export const checklist = createStore<Checklist>({
  completed: readCompleted(),
  dismissed: readStoredJson(KEYS.dismissed) === true,
})

function keepCompleted(completed: ReadonlySet<ChecklistStep>): void {
  // Spread into a list first, because JSON.stringify turns a set into "{}".
  writeStored(KEYS.completed, JSON.stringify([...completed]))
  checklist.set({ ...checklist.get(), completed })
}

function keepDismissed(dismissed: boolean): void {
  writeStored(KEYS.dismissed, String(dismissed))
  checklist.set({ ...checklist.get(), dismissed })
}

/** @returns whether it is news */
export function completeChecklistStep(step: ChecklistStep): boolean {
  const { completed } = checklist.get()
  // A step done before writes nothing and is reported as no news.
  if (completed.has(step)) return false
  // Builds a new set, so that the one already handed out stays unchanged.
  keepCompleted(new Set([...completed, step]))
  return true
}

export function dismissChecklist(): void {
  if (!checklist.get().dismissed) keepDismissed(true)
}

/** Whoever has tasks and never touched it knows their way. */
export function dismissChecklistIfUnused(): void {
  // A single completed step is enough to keep the checklist open.
  if (checklist.get().completed.size === 0) dismissChecklist()
}

/** For another person at the same machine. */
export function resetOnboardingChecklist(): void {
  // Each call spreads the store's current state, so the second keeps the set that the first has
  // emptied.
  keepCompleted(new Set())
  keepDismissed(false)
  writeStored(KEYS.artifactTip, 'false')
}

/**
 * Asks storage at each call, so dismissing the tip does not change the checklist store.
 */
export const isArtifactTipDismissed = (): boolean => readStoredJson(KEYS.artifactTip) === true
export const dismissArtifactTip = (): void => void writeStored(KEYS.artifactTip, 'true')
