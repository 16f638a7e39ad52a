import type { SupportedLocale } from '../../shared/i18n/locales'
import type { JsonRecord } from '../../shared/json'
import type { Item } from '../../node/collection'

export type ScheduleState = 'active' | 'paused' | 'auto_paused' | 'missed' | 'done'

/** A message that the server gives to the agent at set times. */
export interface Schedule extends Item {
  readonly title: string
  readonly prompt: string
  readonly cadence: string
  readonly recurrence: JsonRecord | null
  readonly timezone: string
  readonly state: ScheduleState
  readonly nextRunAt: string | null
  /** In milliseconds since midnight. The next run is later where its night lacks that time. */
  readonly timeOfDay?: number
  readonly projectId: string | null
  readonly model: string
  readonly disabledConnections: readonly unknown[]
  readonly createdAt: string
  /** Of the person who made or changed it last: nobody is there to name one when it runs. */
  readonly locale: SupportedLocale
  readonly autoPausedAt: string | null
  readonly consecutiveFailures: number
  readonly missedRuns: number
}

export interface ScheduleRun extends Item {
  readonly scheduleId: string
  readonly conversationId: string
  readonly startedAt: string
  /** When it was due. */
  readonly slotAt: string
  readonly durationMs: number | null
  readonly status: 'running' | 'success' | 'failed' | 'cancelled'
  readonly outcome: string | null
  readonly error: string | null
  readonly isManual: boolean
}
