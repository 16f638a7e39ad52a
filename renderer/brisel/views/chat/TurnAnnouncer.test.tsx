/*
 * Follows one turn from streaming to finished and checks what the status element says at each
 * point: that the agent works, then the answer in plain words, then nothing.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { DisplayMessage, TaskRecord } from '../../lib/turn/types'
import { TurnAnnouncer } from './TurnAnnouncer'

afterEach(() => vi.useRealTimers())

/**
 * Holds a heading, bold text, a link, a list, code and a table, to show that the code and the
 * link's address are not spoken.
 */
const ANSWER = `## July
**Sales** rose by [4 %](https://example.com):

- bread
- cake

\`\`\`js
secret()
\`\`\`

| Day | Sold |
|---|---|
| Mon | 12 |`

const taskWith = (last: Partial<DisplayMessage>) =>
  ({ id: 'one', title: 'One', messages: [{ role: 'user', content: 'Hi' }, last] }) as TaskRecord

test('the finished answer is said once, in words', () => {
  vi.useFakeTimers()
  const { rerender } = render(<TurnAnnouncer task={taskWith({ role: '_streaming' })} />)
  const said = () => screen.getByRole('status').textContent
  expect(said()).toBe('Vekko is working on this task')
  // 5001 - 1 makes 5000 ms, hence "5s". The start is not 0, as the component takes 0 for a missing
  // time.
  const done = taskWith({ role: 'assistant', content: ANSWER, startedAt: 1, endedAt: 5001 })
  rerender(<TurnAnnouncer task={done} />)
  expect(said()).toBe('Worked for 5s. July. Sales rose by 4 %: bread. cake. Day. Sold. Mon. 12.')
  act(() => void vi.advanceTimersByTime(2000))
  // A copy with the same content must not bring the answer back.
  rerender(<TurnAnnouncer task={{ ...done }} />)
  expect(said()).toBe('')
})
