import { useTexts } from '../../../lib/i18n'
import { Callout, Spinner, type CalloutProps } from '../../../ui'
import type { LoadState } from '../../state/people/teams'
import './common.css'

interface LoadFailedNoticeProps {
  readonly message: string
  readonly onRetry?: (() => void) | null
  readonly variant?: CalloutProps['variant']
}

/** What could not be read, and how to try again. */
export function LoadFailedNotice({ message, onRetry, variant = 'danger' }: LoadFailedNoticeProps) {
  const t = useTexts('shell')
  return (
    <Callout variant={variant}>
      {message}
      {onRetry && (
        <>
          {' '}
          <button type="button" className="link load-retry" onClick={onRetry}>
            {t('loadStatus.retry')}
          </button>
        </>
      )}
    </Callout>
  )
}

interface LoadStatusProps {
  readonly status: LoadState
  /** The noun for it, as in "Loading sharing settings…". */
  readonly what: string
  readonly onRetry: () => void
}

/** Stands where something will be once it is known. */
export function LoadStatus({ status, what, onRetry }: LoadStatusProps) {
  const t = useTexts('shell')
  if (status === 'error') {
    return <LoadFailedNotice message={t('loadStatus.failed', { what })} onRetry={onRetry} />
  }
  return (
    <output className="load-status">
      <Spinner />
      {t('loadStatus.loading', { what })}
    </output>
  )
}
