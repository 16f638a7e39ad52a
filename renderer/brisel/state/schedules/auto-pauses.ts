/** Schedules that the server paused, as their runs kept failing: people are told of each pause once. */
import { asRecord, textsOf } from '../../../../shared/json'
import {
  notificationPermission,
  showDesktopNotification,
} from '../../../lib/page/desktop-notifications'
import { sharedTranslator } from '../../../lib/i18n'
import { readStoredJson, writeStored } from '../../../lib/storage'
import { createStore } from '../../../lib/store'
import type { ScheduleRecord } from '../../lib/schedules/schedule'
import { scheduleState } from '../../lib/schedules/status'
import { schedules } from '../data/schedules'
import { openSchedule } from '../navigation'

const KEY = 'scheduledAutoPauses.v2'
const MOST_KEPT = 200

interface AutoPauses {
  /** Those that the system showed a message of. */
  readonly notified: readonly string[]
  /** Those whose page the person has seen since. */
  readonly reviewed: readonly string[]
}

function readAutoPauses(): AutoPauses {
  const stored = readStoredJson(KEY)
  const { notified, reviewed } = asRecord(stored)
  return { notified: textsOf(notified), reviewed: textsOf(reviewed) }
}

function writeAutoPauses({ notified, reviewed }: AutoPauses): void {
  const newest = { notified: notified.slice(-MOST_KEPT), reviewed: reviewed.slice(-MOST_KEPT) }
  writeStored(KEY, JSON.stringify(newest))
}

/** Paused once more, a schedule counts as new. */
const keyOf = ({ id, autoPausedAt }: ScheduleRecord): string => `${id}:${autoPausedAt}`

const autoPausedSchedules = (all: readonly ScheduleRecord[]): readonly ScheduleRecord[] =>
  all.filter((one) => one.autoPausedAt && scheduleState(one) === 'auto_paused')

export const reviewedAutoPauses = createStore(readAutoPauses().reviewed)

export const unseenAutoPauses = (
  all: readonly ScheduleRecord[],
  reviewed: readonly string[],
): readonly ScheduleRecord[] =>
  autoPausedSchedules(all).filter((one) => !reviewed.includes(keyOf(one)))

export function markReviewed(schedule: ScheduleRecord): void {
  const stored = readAutoPauses()
  const key = keyOf(schedule)
  if (!schedule.autoPausedAt || stored.reviewed.includes(key)) return
  writeAutoPauses({ ...stored, reviewed: [...stored.reviewed, key] })
  reviewedAutoPauses.set([...reviewedAutoPauses.get(), key])
}

function announceNew(): void {
  const { notified, reviewed } = readAutoPauses()
  const fresh = unseenAutoPauses(schedules.get(), [...notified, ...reviewed])
  const permission = notificationPermission()
  // Until the person has said whether they want messages, the pauses stay new.
  if (fresh.length === 0 || permission === 'default') return
  writeAutoPauses({ notified: [...notified, ...fresh.map(keyOf)], reviewed })
  if (permission !== 'granted') return
  const t = sharedTranslator('projects')
  for (const { id, title } of fresh) {
    showDesktopNotification({
      title: t('scheduleRunNotice.pausedTitle'),
      body: t('scheduleRunNotice.pausedBody', {
        title: title || t('scheduleRunNotice.untitled'),
      }),
      tag: `schedule-auto-pause-${id}`,
      onOpen: () => openSchedule(id),
    })
  }
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchAutoPauses(): () => void {
  announceNew()
  return schedules.subscribe(announceNew)
}
