import { useEffect, useEffectEvent, useRef } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Spinner, Tooltip } from '../../../ui'
import { ModelMakerLogo } from './ModelMakerLogo'
import '../composer/composer.css'

interface ModelButtonPlaceholderProps {
  readonly unavailable?: boolean
  readonly onRetry?: () => void
  /** It had the focus when it went away: something else should take it. */
  readonly onFocusLost?: () => void
}

/** Stands where the model picker will be, while there are no models to pick. */
export function ModelButtonPlaceholder(props: ModelButtonPlaceholderProps) {
  const { unavailable = false, onRetry, onFocusLost } = props
  const t = useTexts('chat')
  const hasFocus = useRef(false)
  const loseFocus = useEffectEvent(() => {
    if (hasFocus.current) onFocusLost?.()
  })
  useEffect(() => () => loseFocus(), [])
  const hint = unavailable ? t('composer.model.unavailableTitle') : t('composer.model.loadingTitle')
  return (
    <Tooltip content={hint}>
      <button
        type="button"
        className="select quiet meta-pill"
        aria-busy={!unavailable}
        onClick={onRetry}
        onFocus={() => (hasFocus.current = true)}
        onBlur={() => (hasFocus.current = false)}
      >
        <ModelMakerLogo maker="verdile" size={13} />
        {unavailable ? t('composer.model.unavailable') : t('composer.model.loading')}
        {!unavailable && <Spinner />}
      </button>
    </Tooltip>
  )
}
