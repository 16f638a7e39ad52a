/*
 * Checks the rules of the schedule form and of the disabled connections without rendering
 * anything. The clock is passed in as NOW and the zone is UTC, so the expected times hold on any
 * machine. Most cases go the way of the dialog: a record becomes a form, a change is laid over it,
 * the preview gives the first run, and the write body is compared.
 */
import { describe, expect, test } from 'vitest'
import { readSchedule } from '../../lib/schedules/schedule'
import {
  isConnectionDisabled,
  normalizeDisabledConnections,
  toggleDisabledConnection,
} from './disabled-connections'
import {
  formOfSchedule,
  newScheduleForm,
  NO_PROJECT,
  scheduleRunPreview,
  scheduleWriteBody,
} from './schedule-form'

/**
 * A Monday, at ten. The runs expected below follow from that: a run at 08:00 or 09:00 on this day
 * has already passed.
 */
const NOW = Date.parse('2026-03-02T10:00:00Z')
const PROJECTS = [
  { id: 'p1', name: 'Bakery' },
  { id: 'p2', name: 'Board' },
]
/**
 * Its project is in neither entry of PROJECTS, and its next run is the Monday a week after NOW, so
 * keeping either one shows in the result.
 */
const edited = readSchedule({
  id: 's',
  title: 'Digest',
  prompt: 'Read the mail',
  cadence: 'weekly',
  recurrence: { days: ['mon', 'thu'] },
  timezone: 'UTC',
  // The server has moved it on: by the rules alone, it would run on Thursday.
  nextRunAt: '2026-03-09T09:00:00.000Z',
  projectId: 'gone',
  enabled: true,
})
const iso = (times: readonly number[]) => times.map((time) => new Date(time).toISOString())

describe('who changes a schedule', () => {
  const form = formOfSchedule(edited, NOW)
  const context = { edited, projects: PROJECTS, defaultProject: 'p1' }
  // Takes the same steps as the dialog: the preview comes first, and its first run goes into the
  // body.
  const save = (change: object) => {
    const changed = { ...form, ...change }
    const [first = 0] = scheduleRunPreview(changed, edited, NOW)
    return scheduleWriteBody(changed, first, context)
  }

  test('keeps its project and its next run, unless they change them', () => {
    expect(save({ prompt: 'Read all mail' })).toMatchObject({
      title: 'Digest',
      project_id: 'gone',
      next_run_at: edited.nextRunAt,
      recurrence: { days: ['mon', 'thu'] },
    })
    // A project that is picked must be in the list, while one left alone is kept even if it isn't.
    expect(save({ project: 'p2' })).toMatchObject({ project_id: 'p2' })
    expect(save({ project: NO_PROJECT })).toMatchObject({ project_id: null })
    // Changing the time gives up the planned run. From Monday 10:00 the next run at 08:00 on a
    // Monday or Thursday is Thursday, 5 March.
    expect(save({ time: '08:00' })).toMatchObject({ next_run_at: '2026-03-05T08:00:00.000Z' })
    // Day 5 is Friday, so the run falls on 6 March, still at nine.
    expect(save({ days: [5] })).toMatchObject({ next_run_at: '2026-03-06T09:00:00.000Z' })
  })

  test('sees the planned run first', () => {
    // The planned Monday leads, and two more runs are counted from it: Thursday the 12th and
    // Monday the 16th.
    expect(iso(scheduleRunPreview(form, edited, NOW))).toEqual([
      '2026-03-09T09:00:00.000Z',
      '2026-03-12T09:00:00.000Z',
      '2026-03-16T09:00:00.000Z',
    ])
  })

  test('wakes one that ran once by a new time', () => {
    const once = readSchedule({ ...edited, cadence: 'once', state: 'done' })
    const body = (schedule: typeof once) =>
      scheduleWriteBody(formOfSchedule(schedule, NOW), NOW, { ...context, edited: schedule })
    // Only a one-time schedule that is done gets `enabled`. For others the key is left out
    // altogether, not sent as false.
    expect(body(once)).toMatchObject({ enabled: true })
    expect(body(readSchedule({ ...once, state: 'active' }))).not.toHaveProperty('enabled')
  })
})

test('a new schedule is named from its prompt, and goes where its task was', () => {
  // Each of these characters takes two UTF-16 units, so 80 of them in the title show that the cut
  // counts whole characters. The leading space is gone as well.
  const form = { ...newScheduleForm(` ${'🥐'.repeat(200)}`, NOW), timezone: 'UTC' }
  const body = (defaultProject?: string) =>
    scheduleWriteBody(form, NOW, { projects: PROJECTS, defaultProject })
  expect(body('p1')).toMatchObject({ title: '🥐'.repeat(80), project_id: 'p1', model: 'default' })
  // Unlike an edited schedule, a new one doesn't keep an unlisted project: its default has to be
  // in the list.
  expect(body('gone')).toMatchObject({ project_id: null })
  expect(body()).toMatchObject({ project_id: null })
})

test('a database stays switched off under another name, and when it was made anew', () => {
  // Names are trimmed, an entry with a blank name is dropped, and an id that isn't a positive
  // whole number is left out while its entry stays.
  const disabled = normalizeDisabledConnections([
    { engine: 'postgres', name: ' orders ', datasource_id: 7 },
    { engine: 'gmail', name: ' ' },
    { engine: 'gmail', name: 'mail', datasourceId: 1.5 },
  ])
  expect(disabled).toEqual([
    { engine: 'postgres', name: 'orders', datasource_id: 7 },
    { engine: 'gmail', name: 'mail' },
  ])
  // Both spellings of the id are read, and the text '7' counts as 7.
  const same = { engine: 'postgres', name: 'sales', datasourceId: '7' }
  const anew = { engine: 'postgres', name: 'orders', datasourceId: '9' }
  expect(isConnectionDisabled(disabled, same, [same, anew])).toBe(true)
  // The name is equal, but id 7 is still in the list under 'sales', so the entry means that one.
  // Once 7 is gone, the name decides.
  expect(isConnectionDisabled(disabled, anew, [same, anew])).toBe(false)
  expect(isConnectionDisabled(disabled, anew, [anew])).toBe(true)
  // Switching off replaces the entry for id 7 by one for id 9. Doing it twice adds nothing, and
  // allowing it again leaves just the mail entry.
  const twice = toggleDisabledConnection(disabled, anew, false, [anew])
  expect(toggleDisabledConnection(twice, anew, false, [anew])).toHaveLength(2)
  expect(toggleDisabledConnection(twice, anew, true, [anew])).toHaveLength(1)
})
