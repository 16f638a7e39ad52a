import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import '../../../lib/i18n/english'
import { artifacts } from '../../state/data/artifacts'
import { duplicateSharedApp, sharedLiveApps } from '../../state/data/live-apps'
import { SharedLiveAppsSection } from './SharedLiveAppsSection'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const APP = { shareId: 's', slug: 'days', name: 'Office days', ownerEmail: 'ines@halder.example' }

/** @param apps null: the server has no such apps */
function serve(apps: () => readonly object[] | null | 'broken') {
  vi.stubGlobal('fetch', async (input: RequestInfo | URL, init?: RequestInit) => {
    const url = input instanceof Request ? input.url : String(input)
    if (url.includes('live-apps/mine')) return Response.json([])
    if (init?.method === 'POST')
      return Response.json({ path: '/copy', projectId: 'p', slug: 'days' })
    const answer = apps()
    if (answer === 'broken') return Response.json({}, { status: 500 })
    return answer ? Response.json(answer) : Response.json({}, { status: 404 })
  })
}
const show = () => act(async () => void render(<SharedLiveAppsSection projectId="p" />))

test('apps of others show while there are any, and one is duplicated once', async () => {
  serve(() => null)
  await show()
  expect(document.body.textContent).toBe('')
  cleanup()

  serve(() => 'broken')
  await show()
  expect(document.body.textContent).toContain("Couldn't load the apps you can duplicate.")
  cleanup()

  let yourCopy: object | null = null
  serve(() => [{ ...APP, yourCopy }])
  await show()
  expect(document.body.textContent).toContain('From ines@halder.example')
  screen.getByRole('button', { name: 'Duplicate Office days' })

  yourCopy = { projectId: 'p', slug: 'days' }
  const [app] = sharedLiveApps.get().apps
  await act(async () => {
    if (app) await duplicateSharedApp(app, 'p')
  })
  expect(artifacts.get().map(({ path }) => path)).toEqual(['/copy'])
  const done = screen.getByRole('button', { name: 'You have a copy of Office days' })
  expect(done.getAttribute('aria-disabled')).toBe('true')

  // What was read once stays while the server is away.
  cleanup()
  serve(() => 'broken')
  await show()
  expect(document.body.textContent).toContain('Office days')
})
