/** Tells people that apps which could not run for a while are available again. */
import { diagnostic } from '../../../../shared/diagnostics'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { isWindowVisible, onWindowVisibilityChange } from '../../../lib/page/window-visibility'
import { refusalStatus } from '../../api/core'
import { acknowledgeLiveAppAvailability, fetchLiveAppAvailability } from '../../api/live-apps'
import { isLiveAppsEnabled } from '../../lib/feature-flags'
import { closeToast, notify } from '../store/toasts'

const SCOPE = 'live-app-availability'
const LOOK_AGAIN_MS = 15_000
const LONGEST_WAIT_MS = 60_000

interface Shown {
  readonly id: string
  readonly scope: string
  readonly toastId: string
  isAcknowledged: boolean
  hasFailed: boolean
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchLiveAppNotices(): () => void {
  if (!isLiveAppsEnabled()) return () => {}
  let shown: Shown | null = null
  let isEnded = false
  let isAsking = false
  let hasWarned = false
  let wait = LOOK_AGAIN_MS
  let timer: ReturnType<typeof setTimeout> | undefined

  const close = () => {
    if (shown) closeToast(shown.toastId)
    shown = null
  }

  /** Only what somebody could see counts as told. */
  async function acknowledge(notice: Shown): Promise<void> {
    if (notice.isAcknowledged || !isWindowVisible()) return
    try {
      await acknowledgeLiveAppAvailability(notice.id)
      notice.isAcknowledged = true
    } catch (error) {
      if (!notice.hasFailed) diagnostic(SCOPE, 'WARNING', 'acknowledgement_failed', error)
      notice.hasFailed = true
    }
  }

  async function ask(): Promise<void> {
    const { scope, waiting, notice } = await fetchLiveAppAvailability()
    if (isEnded) return
    hasWarned = false
    wait = LOOK_AGAIN_MS
    if (shown && shown.scope !== scope) close()
    if (waiting && !notice && shown?.isAcknowledged) close()
    if (notice && notice.id !== shown?.id) {
      close()
      const toastId = `${SCOPE}:${scope}:${notice.id}`
      shown = { id: notice.id, scope, toastId, isAcknowledged: false, hasFailed: false }
      notify({ id: toastId, title: notice.message, timeout: 0 })
    }
    if (shown) await acknowledge(shown)
  }

  function note(error: unknown): void {
    const status = refusalStatus(error)
    wait = Math.min(LONGEST_WAIT_MS, wait * 2)
    if (status === 401) close()
    if (hasWarned || status === 401 || status === 404) return
    hasWarned = true
    diagnostic(SCOPE, 'WARNING', 'availability_read_failed', error)
  }

  async function look(): Promise<void> {
    clearTimeout(timer)
    if (isAsking) return
    isAsking = true
    if (isWindowVisible()) await ask().catch(note)
    isAsking = false
    if (!isEnded) timer = setTimeout(() => void look(), wait)
  }

  void look()
  return endAll([
    onEvent(window, 'focus', () => void look()),
    onWindowVisibilityChange(() => void look()),
    () => {
      isEnded = true
      clearTimeout(timer)
      close()
    },
  ])
}
