import { codingApi } from '../../api/coding/client'
import { fetchInFlightList } from '../../api/turns'
import { inFlightIds } from '../store/work'

const ACTIVE: readonly string[] = ['running', 'awaiting_approval']

/** How many tasks end when the server does. Scheduled ones and those of other windows count, too. */
export async function countRunningWork(): Promise<number> {
  const [turns, coding] = await Promise.all([
    fetchInFlightList(),
    codingApi.sessions().catch(() => []),
  ])
  const running = coding.filter(({ status }) => ACTIVE.includes(status))
  return (turns?.length ?? inFlightIds.get().size) + running.length
}
