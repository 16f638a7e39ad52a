import type { Call } from '../../../node/http/calls'
import { json, notFound, refuse } from '../../../node/http/replies'
import type { Reply } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import { localeIn } from '../../agent/texts/texts'
import { changed, isOver, newSchedule, resume, scheduleRecord } from '../../schedules/schedule'
import type { Scheduler } from '../../schedules/scheduler'
import type { Schedule } from '../../store/schedules'
import type { Stores } from '../../stores'

const MOST_RUNS = 100

export const scheduleRoutes = ({ schedules, projects }: Stores, scheduler: Scheduler) => {
  const record = (schedule: Schedule) =>
    scheduleRecord(schedule, scheduler.runsOf(schedule.id), projects)
  const save = async (schedule: Schedule | null) => {
    if (!schedule) return refuse(400, 'The schedule needs a time for its next run.')
    if (schedule.prompt.trim() === '') return refuse(400, 'The schedule needs a prompt.')
    return json(record(await schedules.put(schedule)))
  }
  const onSchedule =
    (act: (schedule: Schedule, call: Call) => Promise<Reply> | Reply) => (call: Call) => {
      const schedule = schedules.get(call.params.id ?? '')
      return schedule ? act(schedule, call) : notFound('This schedule')
    }

  return [
    route('GET /schedules', () => json({ schedules: schedules.all().map(record) })),
    route('POST /schedules', async (call) =>
      save(changed(newSchedule(localeIn(call)), { next_run_at: '', ...(await call.json()) })),
    ),
    route(
      'PUT /schedules/{id}',
      onSchedule(async (schedule, call) =>
        save(changed({ ...schedule, locale: localeIn(call) }, await call.json())),
      ),
    ),
    route(
      'DELETE /schedules/{id}',
      onSchedule(async ({ id }) => {
        await schedules.remove((schedule) => schedule.id === id)
        await scheduler.forget(id)
        return json({ status: 'deleted', id })
      }),
    ),
    route(
      'POST /schedules/{id}/pause',
      onSchedule((schedule) => save({ ...schedule, state: 'paused' })),
    ),
    route(
      'POST /schedules/{id}/resume',
      onSchedule((schedule) =>
        isOver(schedule)
          ? refuse(409, 'This task’s time has passed. Edit it to give it a new time.')
          : save(resume(schedule, projects)),
      ),
    ),
    route(
      'POST /schedules/{id}/run-now',
      onSchedule(async (schedule) => {
        const task = await scheduler.run(schedule)
        return task === null
          ? refuse(409, 'This schedule is running already.', 'already_running')
          : json({ status: 'started', schedule_id: schedule.id, conversation_id: task })
      }),
    ),
    route(
      'GET /schedules/{id}/runs',
      onSchedule(({ id }, { query }) => {
        const limit = Math.trunc(Number(query.get('limit'))) || MOST_RUNS
        return json({ schedule_id: id, runs: scheduler.runsOf(id).slice(0, Math.max(1, limit)) })
      }),
    ),
  ]
}
