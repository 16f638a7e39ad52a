/*
 * Takes a schedule from the dialog's form to the server. The hook lets one save run at a time;
 * within it the body is made first, for an edit by merging onto a freshly loaded schedule, and
 * then created or updated. A trial run may follow a creation, but its outcome is reported apart
 * and doesn't touch the save.
 */
import { useRef, useState } from 'react'
import { type JsonRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { mergeFields } from '../../../lib/merge-changes'
import { messageOf } from '../../../lib/message-of'
import { reloadSchedules, schedules } from '../../state/data/schedules'
import { handleCreateSchedule, handleUpdateSchedule } from '../../state/schedules/operations'
import { runScheduleNowAndFollow } from '../../state/schedules/runs'
import { markScheduled } from '../../state/schedules/scheduled-answers'
import { notify } from '../../state/store/toasts'
import {
  formOfSchedule,
  scheduleRunPreview,
  scheduleWriteBody,
  WRITTEN_FIELDS,
  type ScheduleContext,
  type ScheduleForm,
  type ScheduleTaskOptions,
} from './schedule-form'

interface SubmitOptions {
  readonly runOnce: boolean
}

/** Saves a schedule, once: a second press while that goes on gets the same answer. */
export function useScheduleSubmit(options: ScheduleTaskOptions) {
  // A ref, since it is set at once: a second press before the next render already finds it. `busy`
  // changes only with a render and is for display.
  const pending = useRef<Promise<void> | null>(null)
  const [busy, setBusy] = useState(false)
  const submit = (
    makeBody: () => Promise<JsonRecord>,
    { runOnce }: SubmitOptions,
  ): Promise<void> => {
    // The later call's own arguments are ignored, so asking for a trial run during a plain save
    // doesn't add one.
    if (pending.current) return pending.current
    setBusy(true)
    // Being async, this turns an error thrown by makeBody into a rejection, so the clean-up below
    // runs in that case too and the person can try again.
    const saving = async () => save(await makeBody(), options, runOnce)
    pending.current = saving().finally(() => {
      pending.current = null
      setBusy(false)
    })
    return pending.current
  }
  return { submit, busy }
}

/**
 * What is written down: the person's changes, on the schedule as it is now.
 * @param firstRun the first of the preview
 */
export async function bodyOnNewest(
  [from, form]: readonly [ScheduleForm, ScheduleForm],
  firstRun: number,
  context: ScheduleContext,
): Promise<JsonRecord> {
  const { edited } = context
  if (!edited) return scheduleWriteBody(form, firstRun, context)
  await reloadSchedules()
  // If the reloaded list lacks the schedule, the copy from the dialog's opening stands in.
  const newest = schedules.get().find(({ id }) => id === edited.id) ?? edited
  const merged = mergeFields([from, formOfSchedule(newest), form], WRITTEN_FIELDS)
  // The merge may bring in a time that someone else changed, so the run shown in the dialog can be
  // out of date. It remains only as a fallback when the merged form yields no run.
  const [nextRun = firstRun] = scheduleRunPreview(merged, newest)
  return scheduleWriteBody(merged, nextRun, { ...context, edited: newest })
}

async function save(
  body: JsonRecord,
  { edited, answerKey }: ScheduleTaskOptions,
  runOnce: boolean,
): Promise<void> {
  if (edited) {
    await handleUpdateSchedule(edited.id, body)
    return
  }
  const created = await handleCreateSchedule(body)
  const title = textOf(body['title'])
  // Reached only once the creation has succeeded, so a failed one doesn't mark the answer as
  // scheduled.
  if (answerKey) {
    markScheduled(answerKey)
    const t = sharedTranslator('chat')
    notify({ type: 'success', title: t('chatView.nextSteps.scheduled', { title }) })
  }
  const id = textOf(created['id'])
  // The schedule stands, whatever comes of its trial.
  if (runOnce && id) void tryOnce(id, title)
}

/**
 * Nobody awaits this, so it has to catch its own errors. They end in a notice and not in the
 * dialog, which may be closed by then.
 */
async function tryOnce(id: string, title: string): Promise<void> {
  const t = sharedTranslator('projects')
  try {
    await runScheduleNowAndFollow(id, { trial: true })
  } catch (error) {
    const reason = messageOf(error) || t('scheduledView.trialRunFallback')
    notify({ type: 'danger', title: t('scheduledView.trialRunFailed', { title, reason }) })
  }
}
