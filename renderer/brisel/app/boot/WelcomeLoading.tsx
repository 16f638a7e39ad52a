/*
 * Draws two full-page screens of the boot, the wait and the failed setup. The first only shows
 * what it is given; the second keeps its button disabled while a retry runs.
 */
import { useState } from 'react'
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { Button, OrbitMark } from '../../../ui'
import './boot.css'

interface WelcomeLoadingProps {
  readonly status: string | null
  readonly reason?: string
}

/**
 * With a null status the output element is on the page but empty, so later words appear in an
 * element that is already there.
 */
export function WelcomeLoading({ status, reason }: WelcomeLoadingProps) {
  const t = useTexts('app')
  return (
    <main className="boot-screen">
      <OrbitMark state="thinking" size={72} />
      <h1>{t('shell.welcome', { product: brandProductName() })}</h1>
      <output>
        {status}
        {reason && <small>{reason}</small>}
      </output>
    </main>
  )
}

/** The provider is saved, but the chosen models did not reach the server. */
export function SetupError({ onRetry }: { readonly onRetry: () => Promise<void> }) {
  const t = useTexts('app')
  const [isBusy, setIsBusy] = useState(false)
  const retry = async () => {
    setIsBusy(true)
    // Runs after a failure too, so that the person can retry again.
    await onRetry().finally(() => setIsBusy(false))
  }
  return (
    <main className="boot-screen">
      <OrbitMark state="thinking" size={72} />
      <h1>{t('shell.setupErrorTitle')}</h1>
      <p role="alert">{t('shell.setupErrorBody')}</p>
      <Button variant="primary" disabled={isBusy} onClick={retry}>
        {isBusy ? t('shell.retrying') : t('shell.retry')}
      </Button>
    </main>
  )
}
