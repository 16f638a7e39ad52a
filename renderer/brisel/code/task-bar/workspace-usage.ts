/** How much room the working copy of a task takes on this computer. */
import { useEffect, useState } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { codingApi } from '../../api/coding/client'
import type { WorkspaceUsage } from '../../api/coding/records/computers'
import type { CodingSession } from '../../api/coding/records/session'
import { sizeText } from '../../lib/size-text'

/**
 * The pause between two reads while the backend still reports that it is measuring.
 */
const AGAIN_MS = 2000
/** Whoever measures for longer than this is asked less and less often. */
const QUICK_TRIES = 30
/**
 * The doubling stops here, so a long measurement is still asked about twice a minute.
 */
const LONGEST_PAUSE_MS = 30_000

/**
 * Tries count from 0, so tries 0 to 29 give an exponent of 0 and wait 2000 ms. Try 30 waits 4000,
 * 31 waits 8000, 32 waits 16000, and from 33 on the 32000 is cut to 30000.
 */
const pauseBefore = (tries: number): number =>
  Math.min(AGAIN_MS * 2 ** Math.max(0, tries - QUICK_TRIES + 1), LONGEST_PAUSE_MS)

interface Measured {
  /**
   * The task id and path that the reading belongs to, compared with the current pair before the
   * reading is shown.
   */
  readonly of: string
  /**
   * Null when the read failed, which also ends the polling.
   */
  readonly usage: WorkspaceUsage | null
}

/** Null until something is known, and for tasks on other computers. */
export function useWorkspaceUsage(session: CodingSession): WorkspaceUsage | null {
  const { id, workspace_path: path = '', computer_is_local: isLocal = true } = session
  // The path is part of the key, so a task whose working copy moves is measured again and its old
  // size is dropped.
  const of = `${id}\n${path}`
  const [measured, setMeasured] = useState<Measured | null>(null)
  useEffect(() => {
    if (!isLocal) return undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    let isOver = false
    const read = async (tries: number) => {
      const usage = await codingApi.workspaceUsage(id).catch(() => null)
      // Cleanup cannot recall a request that is already on its way. Without this check its late
      // answer would set state and start a new timer after the effect has ended.
      if (isOver) return
      setMeasured({ of, usage })
      // The next read is planned after the last one has answered, so reads of one effect never
      // overlap.
      if (usage?.measuring) timer = setTimeout(() => void read(tries + 1), pauseBefore(tries))
    }
    void read(0)
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [id, of, isLocal])
  // Right after a switch the state still holds the reading of the former task; the comparison
  // hides it until the new one arrives.
  return measured?.of === of ? measured.usage : null
}

interface UsageRow {
  readonly label: string
  readonly value: string
}

export function usageRows(usage: WorkspaceUsage, taskId: string): readonly UsageRow[] {
  const t = sharedTranslator('code')
  const own = usage.items.find(({ session_id: id }) => id === taskId)
  const label = t('workspaceUsage.storage')
  // Without an entry for this task there is one row, and the total of all tasks is left out too.
  if (!own) {
    return [{ label, value: t(`workspaceUsage.${usage.measuring ? 'measuring' : 'notMeasured'}`) }]
  }
  const value = t(`workspaceUsage.${usage.measuring ? 'taskSizeUpdating' : 'taskSize'}`, {
    size: sizeText(own.bytes),
  })
  const recovery = t('workspaceUsage.recoveryOfThat', { size: sizeText(own.recovery_bytes) })
  return [
    { label, value },
    ...(own.recovery_bytes > 0 ? [{ label: t('workspaceUsage.recovery'), value: recovery }] : []),
    { label: t('workspaceUsage.allTasks'), value: sizeText(usage.total_bytes) },
  ]
}
