import { fetchScheduleRuns } from '../../api/schedules'
import { useLoaded } from '../../components/rail/use-loaded'
import {
  readScheduleRun,
  type ScheduleRecord,
  type ScheduleRun,
} from '../../lib/schedules/schedule'

export interface ScheduleRuns {
  readonly list: readonly ScheduleRun[]
  readonly isLoading: boolean
  /** None could be read so far. */
  readonly hasFailed: boolean
  readonly reload: () => Promise<void>
}

/** The runs so far, the newest first. Read again whenever one begins or ends. */
export function useScheduleRuns({ id, lastRunAt, running }: ScheduleRecord): ScheduleRuns {
  const { value, error, isLoading, reload } = useLoaded(id, `${lastRunAt} ${running}`, async () => {
    const { runs } = await fetchScheduleRuns(id, { strict: true })
    return runs.map(readScheduleRun)
  })
  return { list: value ?? [], isLoading, hasFailed: !value && error !== undefined, reload }
}
