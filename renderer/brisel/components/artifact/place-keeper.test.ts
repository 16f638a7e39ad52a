import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { JsonRecord } from '../../../../shared/json'
import type { PagePort } from './page-port'
import { createPlaceKeeper, type PlaceKeeper } from './place-keeper'

const view = (heading: string) => ({
  type: 'view',
  hash: '',
  scrollX: 0,
  scrollY: 0,
  container: null,
  inputs: [],
  overflow: false,
  heading,
})

const post = vi.fn()
let say: (message: JsonRecord) => void
let keeper: PlaceKeeper
let end: () => void

beforeEach(() => {
  vi.useFakeTimers()
  post.mockClear()
  const listen: PagePort['listen'] = (hear) => {
    say = hear
    return () => {}
  }
  keeper = createPlaceKeeper({ attach: () => () => {}, post, listen })
  end = keeper.begin()
})
afterEach(() => {
  end()
  vi.useRealTimers()
})

const start = () => say({ type: 'document-start' })
const shown = () => [keeper.place.get().view?.heading, keeper.place.get().seq]

test('the next document is led to the place of the last one', async () => {
  start()
  say(view('Two'))
  say(view('Two'))
  expect(shown()).toEqual(['Two', 1])
  keeper.keep()
  const back = vi.fn()
  void keeper.whenRestored().then(back)
  start()
  expect(post).toHaveBeenCalledWith({ type: 'restore', view: view('Two') })
  await Promise.resolve()
  expect(back).not.toHaveBeenCalled()
  say({ type: 'view-restored', status: 'ok' })
  await vi.waitFor(() => expect(back).toHaveBeenCalled())
  say(view('Two, written anew'))
  expect(shown()).toEqual(['Two, written anew', 1])
  say(view('Three'))
  expect(shown()).toEqual(['Three', 2])
})

test('a place that is too old, or that cannot be found, is given up', () => {
  say(view('Two'))
  keeper.keep()
  vi.advanceTimersByTime(61_000)
  start()
  expect(post).not.toHaveBeenCalled()
  expect(shown()).toEqual([undefined, 2])

  say(view('Two'))
  keeper.keep()
  start()
  say({ type: 'view-restored', status: 'mismatch' })
  expect(shown()).toEqual(['Two', 3])
  keeper.keep()
  start()
  say({ type: 'view-restored', status: 'error' })
  expect(shown()).toEqual([undefined, 4])
})
