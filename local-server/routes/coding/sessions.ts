import { trimmed } from '../../../shared/json'
import type { EventChannel } from '../../../node/http/replies'
import type { Coding } from '../../coding/coding'
import { newSession } from '../../workbench/create'
import { isActive, isUnfinished } from '../../workbench/records'
import type { Session } from '../../workbench/records'
import { Refusal } from '../../workbench/refusal'
import type { Task } from '../../workbench/store/task-store'
import { wishIn } from '../../coding/wish'
import { localeIn } from '../../agent/texts/texts'
import { codingRoute, cursorIn, items, taskRoute, taskStream } from './coding-route'
import { messageIn } from './message'
import { answerWith, sessionRecord } from './session-record'

/** Coding tasks: their records and what happened in them. */
export const sessionRoutes = (coding: Coding) => {
  const answer = answerWith(coding)
  return [
    codingRoute('GET /coding/sessions', ({ query }) => {
      const sessions = coding.tasks
        .all()
        .map((task) => task.session())
        .filter((session) => !isUnfinished(session))
        .filter(({ archived }) => !archived || query.get('includeArchived') === 'true')
        .sort((one, other) => other.updated_at.localeCompare(one.updated_at))
      return items(sessions.map((session) => sessionRecord(coding, session)))
    }),

    codingRoute('POST /coding/sessions', async (call) => {
      const { body } = call
      const message = messageIn(body)
      const session = await newSession(await wishIn(coding.projects, body))
      await coding.skillLibrary.keepFor(session)
      const task = coding.tasks.add(session)
      coding.engines.speakAs(localeIn(call))
      try {
        coding.work.begin(task, message)
      } catch (error) {
        // A message that was refused comes again, in a task of its own.
        await coding.remove(task).catch(() => coding.tasks.remove(task.id))
        throw error
      }
      return answer(task)
    }),

    taskRoute(coding, 'GET ', answer),

    taskRoute(coding, 'DELETE ', async (task) => {
      await coding.remove(task)
    }),

    taskRoute(coding, 'POST /rename', async (task, { body }) => {
      const title = trimmed(body.title)
      if (title === '') throw new Refusal(400, 'A task needs a title.')
      mark(task, { title })
      return answer(task)
    }),

    taskRoute(coding, 'POST /archive', (task) => {
      if (isActive(task.session())) throw new Refusal(409, 'Stop the task first.')
      mark(task, { archived: true })
      coding.putAway(task)
      return answer(task)
    }),

    ...(['pin', 'unpin', 'unarchive'] as const).map((act) =>
      taskRoute(coding, `POST /${act}`, (task) => {
        mark(task, MARKS[act])
        return answer(task)
      }),
    ),

    taskRoute(coding, 'GET /events', (task, call) => {
      const after = cursorIn(call)
      const events = task.events().after(after)
      return { items: events, next_seq: events.at(-1)?.seq ?? after }
    }),

    taskStream(
      coding,
      '/stream',
      (task, call) => (channel) => follow(task, cursorIn(call), channel),
    ),
  ]
}

const MARKS = {
  pin: { pinned: true },
  unpin: { pinned: false },
  unarchive: { archived: false },
} as const

/** Lists begin with what was worked on last, which this is not. */
const mark = (task: Task, change: Partial<Session>) =>
  task.change({ updated_at: task.session().updated_at, ...change })

function follow(task: Task, after: number, channel: EventChannel) {
  const log = task.events()
  for (const event of log.after(after)) channel.send(event, 'coding-event')
  return log.follow((event) => channel.send(event, 'coding-event'))
}
