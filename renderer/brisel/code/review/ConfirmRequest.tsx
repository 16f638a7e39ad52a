import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useAct } from '../../../lib/use-act'
import { ConfirmModal, type ConfirmOptions } from '../../components/shell/ConfirmModal'
import { useCanChange } from './use-can-change'

interface ConfirmRequestProps extends ConfirmOptions {
  readonly taskId: string
  readonly open: boolean
  readonly note?: ReactNode
  /** What was asked for is not possible any more. */
  readonly isStale?: boolean
  /** Says that it failed, where the reason has no words of its own. */
  readonly failure?: string
  readonly onConfirm: () => Promise<unknown>
  readonly onClose: () => void
}

/** Asks before something is done that can't be taken back, and closes once it is done. */
export function ConfirmRequest(props: ConfirmRequestProps) {
  const { taskId, isStale = false, failure, onConfirm, onClose, ...question } = props
  const t = useTexts('code')
  const canChange = useCanChange(taskId)
  const { isBusy, error, setError, run } = useAct()
  const close = () => {
    setError('')
    onClose()
  }
  const confirm = async () => {
    if (await run(onConfirm, failure ?? t('taskActions.operationFailed'))) close()
  }
  return (
    <ConfirmModal
      {...question}
      busy={isBusy}
      confirmDisabled={!canChange || (isStale && !isBusy)}
      error={error}
      onConfirm={() => void confirm()}
      onClose={close}
    />
  )
}
