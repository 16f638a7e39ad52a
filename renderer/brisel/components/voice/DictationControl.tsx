import { useEffect, useImperativeHandle, useState, type MouseEvent, type Ref } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, IconButton, Tooltip, useIsBehind } from '../../../ui'
import { joinDictatedText } from '../../lib/voice/spoken-text'
import { isBrowserOnTop } from '../../state/browser/pane'
import { isLineFree } from '../../state/voice/call-state'
import { createDictation } from '../../state/voice/dictation'
import type { ComposerTextHandle } from '../composer/text/TextField'
import './dictation.css'

export interface DictationHandle {
  /** Ends a dictation, and waits for its last words. Null where there is none. */
  readonly finish: () => Promise<void> | null
}

export interface DictationControlProps {
  readonly handle: Ref<DictationHandle>
  /** Writes on at the end of the text. */
  readonly append: ComposerTextHandle['append']
}

/** Writes down what people say. */
export function DictationControl({ handle, append }: DictationControlProps) {
  const t = useTexts('chat')
  const [dictation] = useState(() =>
    createDictation((piece, startsPhrase) =>
      append(
        (text) => joinDictatedText(text, piece, startsPhrase),
        startsPhrase ? 'begins' : 'continues',
      ),
    ),
  )
  const { phase, error } = useStore(dictation.state)
  const isFree = useStore(isLineFree)
  useEffect(() => dictation.leave, [dictation])
  useEffect(() => {
    // The agent may call in the middle of it, and is not to be written down.
    if (!isFree) dictation.stop()
  }, [dictation, isFree])
  const [button, setButton] = useState<HTMLElement | null>(null)
  useStopOutOfSight(button, dictation.stop)
  useImperativeHandle(handle, () => ({ finish: dictation.finish }), [dictation])
  const isActive = phase !== 'idle'
  if (!isActive && !isFree) return null
  const label = t(isActive ? 'composer.dictation.stop' : 'composer.dictation.start')
  const look = {
    ref: setButton,
    size: 'sm',
    className: 'dictate',
    'data-phase': phase,
    'aria-pressed': isActive,
    disabled: phase === 'finishing',
    focusableWhenDisabled: true,
    // Who writes goes on writing.
    onMouseDown: (event: MouseEvent) => event.preventDefault(),
    onClick: dictation.toggle,
  } as const
  return (
    <>
      {error && !isActive && (
        <span className="dictation-error" role="alert">
          {error}
        </span>
      )}
      {phase === 'starting' ? (
        <Tooltip content={label} side="bottom">
          <Button variant="tinted" icon aria-label={label} {...look}>
            <span className="running" />
          </Button>
        </Tooltip>
      ) : (
        <IconButton
          of="microphone"
          iconSize={16}
          variant={isActive ? 'tinted' : 'subtle'}
          label={label}
          {...look}
        />
      )}
    </>
  )
}

/** Nobody is listened to without seeing it. */
function useStopOutOfSight(button: Element | null, stop: () => void): void {
  const isBehind = useIsBehind(button)
  const isUnderBrowser = useStore(isBrowserOnTop)
  useEffect(() => {
    if (isBehind || isUnderBrowser) stop()
  }, [isBehind, isUnderBrowser, stop])
  useEffect(() => {
    if (!button) return
    const watch = new IntersectionObserver((seen) => {
      if (seen.at(-1)?.isIntersecting === false) stop()
    })
    watch.observe(button)
    return () => watch.disconnect()
  }, [button, stop])
}
