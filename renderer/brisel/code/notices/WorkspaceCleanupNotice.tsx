import { useEffect, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useAct } from '../../../lib/use-act'
import { Button } from '../../../ui'
import { codingApi } from '../../api/coding/client'
import { refusalStatus } from '../../api/core'
import { WorkspaceNote } from './WorkspaceNote'

const WORKSPACE_CLEANUP_RECHECK_MS = 5000

interface WorkspaceCleanupNoticeProps {
  /** The workspace for code is in view. */
  readonly isActive: boolean
  /** Deleted tasks leave files behind. */
  readonly taskCount: number
}

type CleanupState = Awaited<ReturnType<typeof codingApi.workspaceCleanup>>

/** Tells of files of deleted tasks that could not be removed. Draw it anew for each account. */
export function WorkspaceCleanupNotice({ isActive, taskCount }: WorkspaceCleanupNoticeProps) {
  const t = useTexts('code')
  const [state, setState] = useState<CleanupState | null>(null)
  const { isBusy: isRetrying, error, run } = useAct()
  /** Older servers know nothing of it. */
  const isUnknown = useRef(false)
  useEffect(() => {
    // What was read before a retry, or during it, says nothing about afterwards.
    if (!isActive || isRetrying || isUnknown.current) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let isOver = false
    const read = async () => {
      const next = await codingApi.workspaceCleanup().catch((failure: unknown) => {
        isUnknown.current ||= refusalStatus(failure) === 404
        return null
      })
      if (isOver || isUnknown.current) return
      if (next) setState(next)
      const isDone = next !== null && !next.running && next.failed === 0
      if (!isDone) timer = setTimeout(() => void read(), WORKSPACE_CLEANUP_RECHECK_MS)
    }
    void read()
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [isActive, taskCount, isRetrying])

  if (!state || state.failed === 0) return null
  const isWorking = isRetrying || state.running
  const retry = () =>
    run(
      async () => setState(await codingApi.retryWorkspaceCleanup()),
      t('workspaceCleanup.retryFailed'),
    )
  return (
    <WorkspaceNote
      icon="warning"
      second={error && t('workspaceCleanup.retryFailed')}
      action={
        <Button size="sm" disabled={isWorking} onClick={() => void retry()}>
          {t(isWorking ? 'workspaceCleanup.retrying' : 'workspaceCleanup.retry')}
        </Button>
      }
    >
      {t('workspaceCleanup.failed')}
    </WorkspaceNote>
  )
}
