import { homedir } from 'node:os'
import { expect, test } from 'vitest'
import { pickCodeFolder } from './folder-picker'

test('opens beside the last picked folder, and a cancelled pick changes nothing', async () => {
  const starts: string[] = []
  const answering = (answer: string | null) => (options: { readonly start: string }) => {
    starts.push(options.start)
    return Promise.resolve(answer)
  }
  expect(await pickCodeFolder(null)).toEqual({ ok: false, reason: 'window unavailable' })
  expect(await pickCodeFolder(answering('/code/one/'))).toEqual({ ok: true, path: '/code/one' })
  expect(await pickCodeFolder(answering(null))).toEqual({ ok: false, cancelled: true })
  await pickCodeFolder(answering('/elsewhere'))
  expect(starts).toEqual([homedir(), '/code', '/code'])
})
