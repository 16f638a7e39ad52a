import { fetchScheduleRuns } from '../../api/schedules'
import { useLoad } from '../../components/common/use-load'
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
  const { value, error, reload } = useLoad(id, `${lastRunAt} ${running}`, async () => {
    const { runs } = await fetchScheduleRuns(id, { strict: true })
    return runs.map(readScheduleRun)
  })
  const hasFailed = !value && error !== undefined
  return { list: value ?? [], isLoading: !value && !hasFailed, hasFailed, reload }
}
