import { expect, test } from 'vitest'
import { tryApi } from '../../api/testing'

const server = tryApi()

test('what changed on another screen is read until it can be had', async () => {
  const { followOtherScreens } = await import('./other-screens')
  const { projects } = await import('../store/projects')
  const { isServerOnline } = await import('../store/server')
  isServerOnline.set(true)
  let mark = 1
  let failures = 0
  server.answer(({ path }, response) => {
    const isDown = !path.includes('/changes') && failures < 2
    if (isDown) failures += 1
    const body = path.includes('/changes') ? { projects: mark } : { projects: [{ name: 'Bread' }] }
    response.writeHead(isDown ? 500 : 200).end(JSON.stringify(body))
  })
  const end = followOtherScreens()
  await expect.poll(() => server.asked.length).toBe(1)
  mark = 2
  const look = () => {
    window.dispatchEvent(new Event('focus'))
    return projects.get().map(({ name }) => name)
  }
  await expect.poll(look).toEqual(['Bread'])
  expect(failures).toBe(2)
  end()
})
