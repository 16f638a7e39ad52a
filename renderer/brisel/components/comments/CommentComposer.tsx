import { useLayoutEffect, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { takeSendKey } from '../../../lib/page/send-key'
import { IconButton } from '../../../ui'
import { useComposerDraft } from '../chat/composer-draft'
import { AttachmentStrip } from '../composer/attachments/attachments'
import { FileDropOverlay } from '../common/use-file-drop'
import { useCommentImages } from './use-comment-images'
import './comments.css'

interface CommentComposerProps {
  /** The name under which what is written outlasts the field, and the app. */
  readonly draft: string
  readonly placeholder?: string
  readonly ariaLabel?: string
  /** Answers whether it was posted. What was not, stays in the field. */
  readonly onPost: (text: string, images: readonly File[]) => Promise<boolean>
}

const TALLEST = 120

/** One line that grows. Enter sends, with Shift it breaks the line. */
export function CommentComposer(props: CommentComposerProps) {
  const { draft, placeholder, ariaLabel, onPost } = props
  const t = useTexts('artifacts')
  const [text, write] = useComposerDraft(draft)
  const [isPosting, setIsPosting] = useState(false)
  const field = useRef<HTMLTextAreaElement>(null)
  const pictures = useCommentImages({ disabled: isPosting })
  const canSend = !isPosting && (text.trim() !== '' || pictures.images.length > 0)
  useLayoutEffect(() => {
    const { current } = field
    if (!current) return
    current.style.height = '0'
    current.style.height = `${Math.min(TALLEST, current.scrollHeight)}px`
  }, [text])
  const post = async () => {
    if (!canSend) return
    setIsPosting(true)
    const files = pictures.images.flatMap(({ pendingFile }) => pendingFile ?? [])
    const isDone = await onPost(text, files)
    setIsPosting(false)
    if (!isDone) return
    write('')
    pictures.clear()
    field.current?.focus()
  }
  return (
    <div className="comment-composer" {...pictures.dropHandlers}>
      <AttachmentStrip attachments={pictures.images} onRemove={pictures.remove} />
      <div className="comment-composer-line">
        <textarea
          ref={field}
          rows={1}
          enterKeyHint="send"
          value={text}
          readOnly={isPosting}
          placeholder={placeholder ?? t('comments.composer.placeholder')}
          aria-label={ariaLabel ?? t('comments.composer.ariaLabel')}
          onChange={({ target }) => write(target.value)}
          onPaste={pictures.onPaste}
          onKeyDown={(event) => takeSendKey(event) && void post()}
        />
        <IconButton
          of="arrowUp"
          size="sm"
          variant={canSend ? 'tinted' : 'subtle'}
          label={t('comments.composer.send')}
          disabled={!canSend}
          onClick={() => void post()}
        />
      </div>
      {pictures.error && <p role="alert">{pictures.error}</p>}
      <FileDropOverlay active={pictures.isDragging} label={t('imageAttachments.drop')} />
    </div>
  )
}
