/*
 * Checks that each skill points to the step that drafted it last, first among settled rows and
 * then with a live answer on top. The steps come from the real reducer and the rows from
 * buildMessageRows.
 */
import { renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { createTurnActivity } from '../../lib/turn/reducer/activity'
import { addSkill } from '../../lib/turn/reducer/made'
import { useLatestArtifacts } from './latest-artifacts'
import { buildMessageRows } from './message-rows'

test('a skill that was drafted again has its card at the newest draft alone', () => {
  const answerWith = (id: string, ...slugs: readonly string[]) => {
    const skills = slugs.map((slug) => ({ type: 'response.skill_created', skill: { slug } }))
    const { steps } = skills.reduce((all, one) => addSkill(all, one, 1), createTurnActivity())
    return { id, role: 'assistant', content: id, steps } as const
  }
  const facts = { isStreaming: false, isInFlight: false, deletingId: null, taskId: 't' }
  const messages = [answerWith('first', 'reply', 'recap'), answerWith('second', 'reply')]
  const { rows } = buildMessageRows({ ...facts, messages })
  const latestWith = (live: ReturnType<typeof answerWith> | null) =>
    Object.values(renderHook(() => useLatestArtifacts(rows, live)).result.current)
  // A repeated name takes the later value but keeps its first place, so reply stays ahead of
  // recap. That is why recap is read at index 1 below.
  expect(latestWith(null)).toEqual([`${rows[1]?.key}::skill-reply`, `${rows[0]?.key}::skill-recap`])
  expect(latestWith(answerWith('third', 'recap'))[1]).toContain('third')
})
