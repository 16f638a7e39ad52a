import { expect, it, vi } from 'vitest'
import type { Session } from '../records'
import { openTaskStore } from '../store/task-store'
import { testFolder } from '../testing'
import { openWork } from './work'

it('hears what a person writes while the changes of a turn are looked up', async () => {
  const tasks = openTaskStore(testFolder())
  const session: Partial<Session> = { id: 'task', workspace_mode: 'worktree', workspace_path: '/' }
  const task = tasks.add({ queued_instructions: [], ...session } as unknown as Session)
  const heard: string[] = []
  const work = openWork(tasks, {
    engineOf: () => async (turn) => void heard.push(turn.message().prompt),
    variablesFor: () => ({}),
    prepare: async () => {},
    watchChanges: async () => async () => {
      if (heard.length === 1) work.steer(task, { prompt: 'And salt', attachments: [] })
      return ''
    },
  })
  work.begin(task, { prompt: 'Bread', attachments: [] })
  await vi.waitFor(() => expect(task.session().status).toBe('completed'))
  expect(heard).toEqual(['Bread', 'And salt'])
})
