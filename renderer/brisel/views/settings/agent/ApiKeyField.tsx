/*
 * Draws the input for a secret key, with buttons to copy, reveal and clear it. The parent owns the
 * value, which is either typed text or the STORED_KEY mark; a stored key that was fetched lives
 * only in this component's state and never goes to onChange by being revealed. What is fetched
 * goes before the value for display and copying, until the key is hidden, edited or cleared.
 */
import { useState, type KeyboardEvent } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { IconButton, Input } from '../../../../ui'
import { revealSettingKey } from '../../../api/settings'
import { useCopy } from '../../../components/common/use-copy'
import { STORED_KEY } from '../../../lib/settings/settings-model'
import { focusField } from './focus-field'
import './providers.css'

const BULLET = '•'
const COPIED_MS = 1500

interface ApiKeyFieldProps {
  /** Whose key it is, as people call them. */
  readonly name: string
  /** As typed, or the mark of a stored one, which the page doesn't know. */
  readonly value: string
  readonly onChange: (key: string) => void
  readonly placeholder?: string
  readonly revealName?: string
  readonly invalid?: boolean
  readonly disabled?: boolean
  readonly onKeyDown?: (event: KeyboardEvent<HTMLInputElement>) => void
}

/** A key, hidden until somebody asks for it. A stored one is fetched only then. */
export function ApiKeyField(props: ApiKeyFieldProps) {
  const { value, onChange, revealName, placeholder = BULLET.repeat(18) } = props
  const t = useTexts('settings')
  const [isShown, setIsShown] = useState(false)
  const [revealed, setRevealed] = useState('')
  const [isRevealing, setIsRevealing] = useState(false)
  // An empty string means that nothing was fetched, and the parent's value shows through.
  const current = revealed || value
  // The mark of a stored key must not stand in the input as text. The field is left empty with
  // bullets as its placeholder, so typing starts a new key and doesn't add to the mark.
  const isHiddenKey = !isShown && current === STORED_KEY

  const toggle = async () => {
    // Typed text is already known here and needs no request. One is made only for a stored key
    // that has a revealName, outside the web host and if it wasn't fetched already.
    const isAsked = !isShown && !host.isWeb && revealName && value === STORED_KEY && !revealed
    if (isAsked) {
      setIsRevealing(true)
      // The field is still hidden while this waits, so the mark doesn't flash up as plain text
      // before the key arrives.
      setRevealed(await revealSettingKey(revealName))
      setIsRevealing(false)
    }
    // Hiding drops the plain key from the state, and the next reveal fetches it again.
    if (isShown) setRevealed('')
    setIsShown(!isShown)
  }
  const type = (key: string) => {
    // A fetched key would otherwise keep covering the parent's value, and the edit would not show.
    setRevealed('')
    onChange(key)
  }
  // Hides the field as well, so the next key is typed unseen. The button turns disabled once the
  // value is empty, which is why it is handed to focusField.
  const clear = (button: HTMLElement) => {
    setIsShown(false)
    type('')
    focusField(button)
  }
  return (
    <Input
      variant="mono"
      type={isShown ? 'text' : 'password'}
      wrapperClassName="secret"
      aria-label={t('apiKey.namedAriaLabel', { name: props.name })}
      aria-invalid={props.invalid || undefined}
      autoComplete="off"
      spellCheck={false}
      disabled={props.disabled}
      value={isHiddenKey ? '' : current}
      placeholder={isHiddenKey ? BULLET.repeat(16) : placeholder}
      onChange={type}
      onKeyDown={props.onKeyDown}
      trailing={
        <>
          <CopyKey value={current} />
          <IconButton
            of={isShown ? 'eyeOff' : 'eye'}
            size="xs"
            label={t(isShown ? 'apiKey.hide' : 'apiKey.reveal')}
            tooltip={isRevealing ? t('apiKey.revealing') : undefined}
            aria-pressed={isShown}
            busy={isRevealing}
            onClick={() => void toggle()}
          />
          <IconButton
            of="close"
            size="xs"
            label={t('apiKey.clearAriaLabel')}
            tooltip={t('apiKey.clearTooltip')}
            disabled={current === ''}
            onClick={({ currentTarget }) => clear(currentTarget)}
          />
        </>
      }
    />
  )
}

/** Only what can be seen can be copied. */
function CopyKey({ value }: { readonly value: string }) {
  const t = useTexts('settings')
  const { state, copy, forget } = useCopy(COPIED_MS)
  const word = state === 'copied' ? 'apiKey.copied' : 'apiKey.copyFailed'
  // The mark is no key, so copying is disabled for it, and the tooltip says to reveal the key
  // first. The button stays focusable to let keyboard users reach that hint.
  const hint = value === STORED_KEY ? 'apiKey.revealFirst' : 'apiKey.copy'
  return (
    <span className="copy-key">
      <output className="copy-word">{state !== 'idle' && t(word)}</output>
      <IconButton
        of={state === 'copied' ? 'check' : 'copy'}
        size="xs"
        label={t(state === 'copied' ? 'apiKey.copiedAriaLabel' : 'apiKey.copyAriaLabel')}
        tooltip={t(state === 'idle' ? hint : word)}
        focusableWhenDisabled
        disabled={value === '' || value === STORED_KEY}
        onClick={() => void copy(value)}
        onBlur={() => {
          // A failure is cleared when the focus leaves the button; the word for a copied key isn't
          // touched here.
          if (state === 'failed') forget()
        }}
      />
    </span>
  )
}
