/** Leads somebody new through their first steps. */
import { useEffect } from 'react'
import { endAll } from '../../lib/end-all'
import { sharedTranslator } from '../../lib/i18n'
import { createStore, useStore } from '../../lib/store'
import { host } from '../../platform/host'
import {
  trackOnboardingRowClicked,
  trackOnboardingStepCompleted,
  withStartVia,
} from '../lib/analytics/tasks'
import { isWidgetArtifact, type ArtifactRecord } from '../lib/artifacts/artifact-kinds'
import {
  CHECKLIST_STEPS,
  checklist,
  completeChecklistStep,
  dismissArtifactTip,
  isArtifactTipDismissed,
  type ChecklistStep,
} from '../lib/onboarding/checklist'
import { artifactSection } from '../lib/sharing/sharing-texts'
import { CONNECT_APP_PROMPT } from '../lib/task-modes/start-kinds'
import { artifacts, artifactsStatus } from './data/artifacts'
import { useConnectors } from './data/connections'
import { gallery, isGalleryOffered, showGallery } from './gallery'
import { homeRequest } from './home-request'
import { closePopout, showNewTask } from './navigation'
import { startNewTask } from './send/start-task'
import { tasksStatus } from './store/tasks'
import { notify } from './store/toasts'

// A hosted page has no browser of its own in which people could sign in to an app.
const canConnectApp = !host.isWeb && host.offers.connectors
const steps = CHECKLIST_STEPS.filter((step) => step !== 'connect-app' || canConnectApp)

export function useOnboardingChecklist() {
  const { completed, dismissed } = useStore(checklist)
  // Who connected an app by another way has done that step too.
  const hasApp = useConnectors().length > 0
  // The tasks tell first whether this is somebody new.
  const isKnown = useStore(tasksStatus) === 'ready'
  useEffect(() => {
    // It stays done when the app is disconnected.
    if (hasApp && isKnown) completeChecklistStep('connect-app')
  }, [hasApp, isKnown])
  const isComplete = (step: ChecklistStep) =>
    completed.has(step) || (step === 'connect-app' && hasApp)
  const completedCount = steps.filter(isComplete).length
  const total = steps.length
  return { steps, isComplete, completedCount, total, allDone: completedCount === total, dismissed }
}

export function markChecklistStepDone(step: ChecklistStep, via: string): void {
  if (completeChecklistStep(step)) trackOnboardingStepCompleted(step, via)
}

let isStarting = false

/** The first and the last are done when their message is sent. */
export async function startChecklistStep(step: ChecklistStep): Promise<void> {
  if (isStarting) return
  trackOnboardingRowClicked(step)
  if (step === 'connect-app') return connectApp()
  showNewTask()
  if (step === 'bring-your-work') homeRequest.set({ kind: 'own-work' })
  else if (isGalleryOffered && gallery.get().manifest) showGallery('checklist')
  else homeRequest.set({ kind: 'examples' })
}

async function connectApp(): Promise<void> {
  isStarting = true
  closePopout()
  try {
    const isStarted = await withStartVia('checklist', () => startNewTask(CONNECT_APP_PROMPT))
    if (isStarted) markChecklistStepDone('connect-app', 'checklist')
  } catch {
    notify({ type: 'danger', title: sharedTranslator('setup')('checklist.startFailed') })
  } finally {
    isStarting = false
  }
}

// --- The first artifact ---------------------------------------------------------------------

export const isArtifactTipOpen = createStore(false)

export function closeArtifactTip(): void {
  if (!isArtifactTipOpen.get()) return
  isArtifactTipOpen.set(false)
  dismissArtifactTip()
}

/** What colleagues share is nobody's first artifact, nor is a copy of it. */
const isOwnWork = (artifact: ArtifactRecord): boolean =>
  !isWidgetArtifact(artifact) && !artifact.receivedFrom && artifactSection(artifact) === 'mine'

/** Shows where artifacts are, once there is one. Who has some at the start knows it. */
export function watchFirstArtifact(): () => void {
  let isWaiting: boolean | null = null
  const look = () => {
    if (artifactsStatus.get() !== 'ready') return
    const hasAny = artifacts.get().some(isOwnWork)
    if (isWaiting === null) {
      isWaiting = !hasAny && !isArtifactTipDismissed()
      if (hasAny) dismissArtifactTip()
    } else if (isWaiting && hasAny) {
      isWaiting = false
      isArtifactTipOpen.set(true)
    }
  }
  const ends = [artifactsStatus.subscribe(look), artifacts.subscribe(look)]
  look()
  return endAll(ends)
}
