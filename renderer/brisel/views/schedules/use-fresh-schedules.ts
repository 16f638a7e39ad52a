import { useEffect } from 'react'
import { isWindowVisible } from '../../../lib/page/window-visibility'
import { reloadSchedules } from '../../state/data/schedules'

const MINUTE_MS = 60_000

/** While somebody looks at schedules, "in 5m" must not stand there for longer than it is true. */
export function useFreshSchedules(): void {
  useEffect(() => {
    void reloadSchedules()
    const timer = setInterval(() => {
      if (isWindowVisible()) void reloadSchedules()
    }, MINUTE_MS)
    return () => clearInterval(timer)
  }, [])
}
