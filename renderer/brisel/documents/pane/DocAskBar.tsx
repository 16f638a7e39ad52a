/*
 * Draws a one-line field with a send button that asks for a change to a document. The text is kept
 * as a composer draft, and the send key and the button both lead to one function, which refuses
 * empty text and a second send while the first is under way.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { IconButton, takeSendKey } from '../../../ui'
import { useComposerDraft } from '../../components/chat/composer-draft'
import type { AskFromDoc } from '../body/requests'
import '../../components/composer/composer.css'
import '../../components/composer/composer-line.css'
import './doc-ask-bar.css'

interface DocAskBarProps {
  readonly documentId: string
  readonly tabId: string
  readonly onAsk: AskFromDoc
}

/** A line under the document: what the agent should change in it. */
export function DocAskBar({ documentId, tabId, onAsk }: DocAskBarProps) {
  const t = useTexts('artifacts')
  // The document's id is part of the key, so each document has a draft of its own.
  const [text, setText] = useComposerDraft(`change:${documentId}`)
  const [isSending, setIsSending] = useState(false)
  const send = async () => {
    const request = text.trim()
    // The button is disabled for empty text, but the send key is not, so the check is needed here
    // too.
    if (request === '' || isSending) return
    setIsSending(true)
    // No blocks and no quote are named: the request carries only its words and the tab.
    const isSent = await onAsk({ blockIds: [], quote: '', request, tabId, mode: 'write' })
    // The field can be used again whatever the answer, but only a request that was taken clears
    // it. `text` is still what it was at sending, so words added since then stay.
    setIsSending(false)
    // Somebody may have written on meanwhile.
    if (isSent) setText((now) => (now === text ? '' : now))
  }
  return (
    <div className="doc-ask-bar">
      <div className="composer-frame composer-line">
        <textarea
          rows={1}
          value={text}
          aria-label={t('quickEdit.inputLabel')}
          placeholder={t('quickEdit.placeholder')}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => takeSendKey(event) && void send()}
        />
        <IconButton
          of="arrowUp"
          variant="primary"
          size="sm"
          label={t('quickEdit.send')}
          busy={isSending}
          disabled={text.trim() === ''}
          onClick={() => void send()}
        />
      </div>
    </div>
  )
}
