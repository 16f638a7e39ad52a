import { expect, test } from 'vitest'
import { holdPrompt, letGoOfPrompt, reachesServer } from './sent-prompts'
import { settleWaiters, workOf } from './work'

test('a message has reached the server once that says so, and has not if the turn ends first', async () => {
  const taken = workOf('taken')
  holdPrompt(taken, 'Mend the title', [])
  const arrival = reachesServer(taken, 'Mend the title')
  letGoOfPrompt(taken)
  expect(await arrival).toBe(true)
  expect(taken.waiters.size).toBe(0)

  const refused = workOf('refused')
  holdPrompt(refused, 'Mend the title', [])
  const loss = reachesServer(refused, 'Mend the title')
  settleWaiters(refused, { ok: false, error: 'Out of order' })
  expect(await loss).toBe(false)
})
