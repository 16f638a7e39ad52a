/*
 * Shows a one-line field beside some blocks and hands what is typed to onSubmit. The text lives in
 * a draft for the target and is cleared only once onSubmit has answered true. Escape closes the
 * field at any time, while losing the focus closes it only when it is empty, after a short delay
 * that a returning focus calls off.
 */
import { useEffect, useRef } from 'react'
import { useTexts } from '../../../lib/i18n'
import { IconButton, isComposing } from '../../../ui'
import { useComposerDraft } from '../../components/chat/composer-draft'
import type { ComposerTarget } from './composer-target'
import { FloatingPanel } from './FloatingPanel'
import { useBorrowedFocus } from './selection'
import './floating.css'

interface AskComposerProps {
  readonly target: ComposerTarget
  /** Answers whether it was taken. What was not, stays in the field. */
  readonly onSubmit: (text: string) => Promise<boolean>
  /**
   * Called by Escape, whatever the field holds, and by leaving it empty. A successful submit does
   * not call it, so closing then is up to whoever handles onSubmit.
   */
  readonly onCancel: () => void
}

/** Where there is nothing left to stand at. */
const FALLBACK = { top: 120, left: 120, bottom: 140, width: 0 }
/** A press on the button takes the focus off the field first. */
const LEAVE_AFTER_MS = 150

function useWords(mode: ComposerTarget['mode']) {
  // Both hooks run before the branch, since React needs the same hooks in the same order when the
  // mode changes.
  const t = useTexts('docs')
  const tComments = useTexts('artifacts')
  if (mode === 'comment') {
    const name = tComments('comments.composer.ariaLabel')
    return {
      dialog: name,
      field: name,
      placeholder: tComments('comments.composer.placeholder'),
      send: tComments('comments.composer.send'),
    }
  }
  return {
    dialog: t('ask.label'),
    field: t('ask.request'),
    placeholder: t(mode === 'write' ? 'ask.placeholderWrite' : 'ask.placeholderChange'),
    send: t('ask.send'),
  }
}

/** One line beside some blocks, for a request to the agent or a comment. */
export function AskComposer({ target, onSubmit, onCancel }: AskComposerProps) {
  const words = useWords(target.mode)
  // The key joins the mode and the first block, so a comment and a request on the same block keep
  // separate drafts. Without blocks it ends at the colon.
  const [text, setText] = useComposerDraft(`${target.mode}:${target.blockIds[0] ?? ''}`)
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)
  const input = useRef<HTMLInputElement>(null)
  useBorrowedFocus(input)
  // Without this, a timer started by the last blur could call onCancel after the field is gone.
  useEffect(() => () => clearTimeout(leaving.current), [])
  const submit = async () => {
    if (await onSubmit(text)) setText('')
  }
  return (
    <FloatingPanel
      rect={target.rect ?? FALLBACK}
      gap={8}
      className="doc-ask"
      kind="dialog"
      aria-label={words.dialog}
    >
      {target.quote !== '' && <p className="doc-ask-quote">{target.quote}</p>}
      <div className="doc-ask-line">
        <input
          ref={input}
          aria-label={words.field}
          placeholder={words.placeholder}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onFocus={() => clearTimeout(leaving.current)}
          onBlur={() => {
            // Only a truly empty field closes; even a single space keeps it open.
            if (text === '') leaving.current = setTimeout(onCancel, LEAVE_AFTER_MS)
          }}
          onKeyDown={(event) => {
            // Enter and Escape belong to the input method while it is composing a word, so they
            // must not send or close.
            if (isComposing(event)) return
            const isSend = event.key === 'Enter' && !event.shiftKey
            if (!isSend && event.key !== 'Escape') return
            event.preventDefault()
            if (isSend) void submit()
            else onCancel()
          }}
        />
        <IconButton
          of="arrowUp"
          size="sm"
          variant="primary"
          label={words.send}
          disabled={text.trim() === ''}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => void submit()}
        />
      </div>
    </FloatingPanel>
  )
}
