import type { ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button } from '../../../../ui'
import { stopCommit, useIsCommitting } from '../requests'

interface CommitButtonProps {
  readonly taskId: string
  readonly disabled: boolean
  readonly children: ReactNode
}

/** Sends the form that it stands in. While the repository's hooks are at work, it says so and can stop them. */
export function CommitButton({ taskId, disabled, children }: CommitButtonProps) {
  const t = useTexts('code')
  const isCommitting = useIsCommitting(taskId)
  return (
    <>
      <Button type="submit" disabled={disabled || isCommitting}>
        {isCommitting ? t('reviewPanel.git.committing') : children}
      </Button>
      {isCommitting && (
        <Button variant="subtle" onClick={() => void stopCommit(taskId).catch(() => undefined)}>
          {t('reviewPanel.git.stop')}
        </Button>
      )}
    </>
  )
}
