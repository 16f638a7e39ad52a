import { expect, onTestFinished, test, vi } from 'vitest'
import { isRecord } from '../../../../shared/json'
import { tryApi } from '../../api/testing'
import { liveAppViewOrigin } from '../../lib/artifacts/live-app-origin'
import type { LiveAppState } from '../../lib/artifacts/live-apps'

const LAUNCH = '0f8fad5b-d9cb-469f-a165-70867728950e'
const ORIGIN = 'http://app3.apps.brisel.localhost:26880'
const page = { protocol: 'http:', hostname: 'brisel.localhost', port: '26880' }
const run = { state: 'running', slot: 3, launchId: LAUNCH, address: `${ORIGIN}/` } as LiveAppState

test.each<[string, Partial<LiveAppState>, Partial<typeof page>, string]>([
  ['runs there', {}, {}, ORIGIN],
  ['has no slot', { slot: 17 }, {}, ''],
  ['has another address', { address: ORIGIN }, {}, ''],
  ['has a name of its own', { launchId: LAUNCH.toUpperCase() }, {}, ''],
  ['has stopped', { state: 'stopped' }, {}, ''],
  ['is seen from elsewhere', {}, { hostname: 'brisel.example' }, ''],
])('an app that %s', (_name, change, place, origin) => {
  expect(liveAppViewOrigin({ ...run, ...change }, { ...page, ...place })).toBe(origin)
})

const trial = tryApi()

test('an app is let in by its own origin alone, after the person has signed in to it', async () => {
  const asked: string[] = []
  trial.answer(({ method, path }, response) => {
    asked.push(`${method} ${path.split('/previews')[1] ?? ''}`)
    response.end(JSON.stringify({ id: 'lease', intent: 'secret' }))
  })
  const { createLiveAppView } = await import('./live-app-view')
  const view = createLiveAppView(ORIGIN, LAUNCH)
  const end = view.begin()
  onTestFinished(end)
  await vi.waitFor(() => expect(view.state.get().address).not.toBe(''))
  const nonce = /#([^/]+)\//.exec(view.state.get().address)?.[1]

  const party = () => {
    const frame = document.createElement('iframe')
    document.body.append(frame)
    const said: unknown[] = []
    const to = frame.contentWindow
    if (!to) throw new Error('no frame')
    to.postMessage = (message: unknown, origin?: unknown) =>
      void said.push([isRecord(message) && message['event'], origin])
    const tell = (event: string, more = {}, origin = ORIGIN) => {
      const data = { type: 'live-app-preview', event, nonce, launchId: LAUNCH, ...more }
      window.dispatchEvent(new MessageEvent('message', { data, origin, source: to }))
    }
    return { frame, to, said, tell }
  }
  const [app, signIn] = [party(), party()]
  view.attach(app.frame)
  vi.spyOn(window, 'open').mockReturnValue(signIn.to)

  app.tell('ready', {}, 'http://evil.example')
  app.tell('ready', { nonce: 'another' })
  expect(app.said).toEqual([])
  app.tell('ready')
  app.tell('sign-in')
  expect(view.state.get().phase).toBe('sign-in')
  view.signIn()
  signIn.tell('grant', { grant: 'A'.repeat(64) })
  expect(view.state.get().phase).toBe('sign-in')
  signIn.tell('grant', { grant: 'a'.repeat(64) })
  app.tell('connected')
  expect(app.said).toEqual([
    ['intent', ORIGIN],
    ['grant', ORIGIN],
  ])
  expect(view.state.get().phase).toBe('connected')
  end()
  await vi.waitFor(() => expect(asked).toEqual(['POST ', 'DELETE /lease']))
})
