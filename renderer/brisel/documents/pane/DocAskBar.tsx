import { useTexts } from '../../../lib/i18n'
import { IconButton, takeSendKey } from '../../../ui'
import { useComposerDraft } from '../../components/chat/composer-draft'
import type { DocAskRequest } from '../../lib/artifacts/doc-request'
import '../../components/composer/composer.css'
import '../../components/composer/composer-line.css'
import './doc-ask-bar.css'

interface DocAskBarProps {
  readonly documentId: string
  readonly tabId: string
  readonly onAsk: (request: DocAskRequest) => void
}

/** A line under the document: what the agent should change in it. */
export function DocAskBar({ documentId, tabId, onAsk }: DocAskBarProps) {
  const t = useTexts('artifacts')
  const [text, setText] = useComposerDraft(`change:${documentId}`)
  const send = () => {
    const request = text.trim()
    if (request === '') return
    onAsk({ blockIds: [], quote: '', request, tabId, mode: 'write' })
    setText('')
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
          onKeyDown={(event) => takeSendKey(event) && send()}
        />
        <IconButton
          of="arrowUp"
          variant="primary"
          size="sm"
          label={t('quickEdit.send')}
          disabled={text.trim() === ''}
          onClick={send}
        />
      </div>
    </div>
  )
}
