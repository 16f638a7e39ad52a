import { fileURLToPath } from 'node:url'
import { expect, test, vi } from 'vitest'
import type { HostPage } from '../host-page/calls'
import { createIcon } from './icon'

const OWN = fileURLToPath(new URL('../../assets/icon.png', import.meta.url))

test('a window gets the icon of its last wish, and its own where that one can’t be drawn', async () => {
  let finishSlow = () => {}
  const draw = async (image: string) => {
    if (image === 'damaged') throw new Error('The source image could not be decoded.')
    if (image === 'slow') await new Promise<void>((resolve) => (finishSlow = resolve))
    return [image.startsWith('data:') ? 0 : image.length]
  }
  const page = { call: (_: string, image: string) => draw(image) } as unknown as HostPage
  const show = vi.fn(async () => {})
  const setIcon = createIcon(page, OWN, show)

  const slow = setIcon('slow')
  await setIcon('bakery')
  finishSlow()
  await slow
  await setIcon('damaged')
  await setIcon('bakery')
  await setIcon(null)
  expect(show.mock.calls).toEqual([
    [[6], false],
    [[0], true],
    [[6], false],
    [[0], true],
  ])
})
