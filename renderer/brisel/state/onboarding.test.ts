/*
 * Runs the checklist and the first-artifact tip against stores made anew by each load, so that a
 * second load in one test acts as a restart with only localStorage carried over. Starting a task
 * is replaced by a mock whose answers the test chooses, and toasts go to a spy. The stores of one
 * load belong together: a test has to change and read those that the same load returned.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const start = vi.hoisted(() => vi.fn<(text: string) => Promise<boolean>>())
vi.mock('./send/start-task', () => ({ startNewTask: start }))

async function load() {
  // Without this, the imports below would give back modules already evaluated, with their stores
  // and the `isStarting` flag as an earlier test left them.
  vi.resetModules()
  const checklist = await import('../lib/onboarding/checklist')
  const { artifacts, artifactsStatus } = await import('./data/artifacts')
  const { connectToasts } = await import('./store/toasts')
  const tell = vi.fn()
  connectToasts({ add: tell, close: vi.fn() })
  const onboarding = await import('./onboarding')
  return { ...checklist, ...onboarding, artifacts, artifactsStatus, tell }
}

const SHOP = { path: '/shop/index.html', uuid: 'shop', kind: 'html' } as const

beforeEach(() => {
  localStorage.clear()
  start.mockReset()
})

test('steps stay done, and what was put away stays away', async () => {
  const first = await load()
  first.markChecklistStepDone('see-it-work', 'composer')
  first.dismissChecklistIfUnused()
  expect(first.checklist.get().dismissed).toBe(false)
  first.dismissChecklist()

  const later = await load()
  expect(later.checklist.get()).toEqual({ completed: new Set(['see-it-work']), dismissed: true })
  later.resetOnboardingChecklist()
  later.dismissChecklistIfUnused()
  expect(later.checklist.get()).toEqual({ completed: new Set(), dismissed: true })
})

test('what cannot be read counts as nothing', async () => {
  localStorage.setItem('vekko.onboarding.completed', '["see-it-work", "fly", 7')
  localStorage.setItem('vekko.onboarding.dismissed', '"true"')
  const { checklist } = await load()
  expect(checklist.get()).toEqual({ completed: new Set(), dismissed: false })
})

test('only a chat that began counts as connecting an app', async () => {
  const { startChecklistStep, checklist, tell } = await load()
  start.mockResolvedValueOnce(false)
  await startChecklistStep('connect-app')
  start.mockRejectedValueOnce(new Error('The server is away'))
  await startChecklistStep('connect-app')
  expect(checklist.get().completed.size).toBe(0)
  // An answer of false is passed over in silence; only the rejected start is told, hence one toast
  // for two tries.
  expect(tell).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ type: 'danger' }))

  start.mockResolvedValueOnce(true)
  // The first call sets its flag before it awaits anything, so the second returns at once: two
  // earlier starts and this one make three.
  await Promise.all([startChecklistStep('connect-app'), startChecklistStep('connect-app')])
  expect(start).toHaveBeenCalledTimes(3)
  expect(checklist.get().completed).toEqual(new Set(['connect-app']))
})

test('the first artifact is pointed at once', async () => {
  const { watchFirstArtifact, isArtifactTipOpen, closeArtifactTip, ...data } = await load()
  const end = watchFirstArtifact()
  data.artifactsStatus.set('ready')
  expect(isArtifactTipOpen.get()).toBe(false)
  data.artifacts.set([SHOP])
  expect(isArtifactTipOpen.get()).toBe(true)
  closeArtifactTip()
  expect(data.isArtifactTipDismissed()).toBe(true)
  end()
})

test('who has artifacts already needs no hint', async () => {
  const { watchFirstArtifact, isArtifactTipOpen, ...data } = await load()
  data.artifacts.set([SHOP])
  data.artifactsStatus.set('ready')
  const end = watchFirstArtifact()
  // The first look found an artifact and ended the waiting, so emptying and refilling the list
  // opens nothing.
  data.artifacts.set([])
  data.artifacts.set([SHOP])
  expect(isArtifactTipOpen.get()).toBe(false)
  expect(data.isArtifactTipDismissed()).toBe(true)
  end()
})
