import { useEffect, useState } from 'react'
import { fetchScheduleRuns } from '../../api/schedules'
import {
  readScheduleRun,
  type ScheduleRecord,
  type ScheduleRun,
} from '../../lib/schedules/schedule'

export interface ScheduleRuns {
  readonly list: readonly ScheduleRun[]
  readonly isLoading: boolean
}

/** The runs so far, the newest first. Read again whenever one begins or ends. */
export function useScheduleRuns({ id, lastRunAt, running }: ScheduleRecord): ScheduleRuns {
  const [runs, setRuns] = useState<ScheduleRuns>({ list: [], isLoading: true })
  useEffect(() => {
    let isCurrent = true
    void fetchScheduleRuns(id).then((answer) => {
      if (isCurrent) setRuns({ list: answer.runs.map(readScheduleRun), isLoading: false })
    })
    return () => {
      isCurrent = false
    }
  }, [id, lastRunAt, running])
  return runs
}
