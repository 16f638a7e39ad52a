import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

const bakery = { id: 'b', name: 'bakery', displayName: 'Bakery', isPersonal: false }
const market = { id: 'm', name: 'market', displayName: 'Market', isPersonal: false }
const reload = vi.fn()
const bridge = { verdileListOrgs: vi.fn(), verdileSwitchOrg: vi.fn() }

beforeEach(() => {
  vi.resetModules()
  vi.useFakeTimers()
  vi.stubGlobal('vekkotron', bridge)
  vi.stubGlobal('location', { protocol: 'app:', reload })
  vi.spyOn(console, 'warn').mockReturnValue()
  bridge.verdileListOrgs.mockReset().mockResolvedValue({ orgs: [bakery, market], activeOrgId: 'b' })
  localStorage.clear()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

async function open(subject: string) {
  const { useOrganizations } = await import('./use-organizations')
  const hook = renderHook((who: string) => useOrganizations(who), { initialProps: subject })
  await act(() => vi.advanceTimersByTimeAsync(0))
  return hook
}

test('a list that comes late is not shown to the next person', async () => {
  const answers: ((list: object) => void)[] = []
  bridge.verdileListOrgs.mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const { result, rerender } = await open('mira')
  rerender('jonas')
  answers[0]?.({ orgs: [bakery], activeOrgId: 'b' })
  await act(() => vi.advanceTimersByTimeAsync(0))
  expect(result.current).toMatchObject({ orgs: [], activeOrg: null })
  answers[1]?.({ orgs: [market], activeOrgId: 'm' })
  await act(() => vi.advanceTimersByTimeAsync(0))
  expect(result.current.activeOrg).toEqual(market)
})

test('a change takes along what the page kept for the old organisation', async () => {
  const { result } = await open('mira')
  localStorage.setItem('vekko.composerDrafts', 'a recipe')
  bridge.verdileSwitchOrg.mockResolvedValue({ ok: false, orgs: [], activeOrgId: 'b', error: 'No' })
  await act(() => result.current.switchOrg('m'))
  expect([reload.mock.calls.length, localStorage.length]).toEqual([0, 1])

  bridge.verdileSwitchOrg.mockResolvedValue({
    ok: true,
    orgs: [],
    activeOrgId: 'm',
    reloadRequired: true,
    clearTenantState: true,
  })
  await act(() => result.current.switchOrg('m'))
  expect(reload).toHaveBeenCalledTimes(1)
  expect(localStorage.getItem('vekko.composerDrafts')).toBeNull()
  expect(localStorage.getItem('vekko.lastOrganization')).toBe('m')
})
