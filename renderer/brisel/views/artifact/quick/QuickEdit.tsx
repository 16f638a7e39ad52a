import { useEffect, useRef, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { observeSize } from '../../../../lib/page/observe-size'
import { onEvent } from '../../../../lib/page/on-event'
import { isMobileWindow } from '../../../../lib/page/use-viewport-breakpoints'
import { useStore } from '../../../../lib/store'
import { cx, IconButton, takeSendKey, useCloseOnFrameFocus } from '../../../../ui'
import { useComposerDraft } from '../../../components/chat/composer-draft'
import { useCommentImages } from '../../../components/comments/use-comment-images'
import { AttachmentStrip } from '../../../components/composer/attachments/attachments'
import { ModelControls } from '../../../components/composer/ModelControls'
import { FileDropOverlay } from '../../../components/common/use-file-drop'
import { isDirty } from '../../../state/artifacts/workspace'
import { useCapabilities, useSession } from '../session'
import { QuickThread } from './QuickThread'
import { QuickQueue } from './QuickQueue'
import { UnsavedQuestion } from './UnsavedQuestion'
import '../../../components/composer/composer-line.css'
import './quick.css'

/** Long enough for whoever is about to do something else. */
const FOCUS_AFTER_MS = 220

/** One line under the artifact: what should change, and above it what became of it. */
export function QuickEdit() {
  const { canQuickEdit, canEdit, quickEditDirect } = useCapabilities()
  if (canQuickEdit !== true || canEdit === false) return null
  return <QuickEditLine isDirect={quickEditDirect !== false} />
}

function QuickEditLine({ isDirect }: { readonly isDirect: boolean }) {
  const t = useTexts('artifacts')
  const { opened, quickEdits, workspace, taskId } = useSession()
  const { exchanges, queue, isRunning } = useStore(quickEdits.state)
  const [text, setText] = useComposerDraft(`change:${opened.artifact.path ?? opened.artifact.id}`)
  const [isAsking, setIsAsking] = useState(false)
  const frame = useRef<HTMLDivElement>(null)
  const field = useFieldFocus()
  const pictures = useCommentImages({ disabled: isAsking })
  const [isOpen, setIsOpen] = useFold(frame, isRunning, exchanges.length)
  useTellHeight(frame)

  const send = () => {
    setIsAsking(false)
    if (quickEdits.send(text, { images: pictures.images })) {
      setText('')
      pictures.clear()
    }
    setIsOpen(true)
    field.current?.focus()
  }
  const submit = () => {
    if (text.trim() === '' || isAsking) return
    if (isDirty(workspace.state.get())) setIsAsking(true)
    else send()
  }
  const isShown = isOpen && exchanges.length > 0
  return (
    <section className={cx('quick', isShown && 'is-open')} aria-label={t('quickEdit.ariaLabel')}>
      <div
        ref={frame}
        className="composer-frame"
        onPointerEnter={() => setIsOpen(true)}
        onFocus={() => setIsOpen(true)}
        {...pictures.dropHandlers}
      >
        {isShown && <QuickThread onHide={() => setIsOpen(false)} />}
        {isAsking && (
          <UnsavedQuestion
            onSend={send}
            onCancel={() => {
              setIsAsking(false)
              field.current?.focus()
            }}
          />
        )}
        {queue.length > 0 && <QuickQueue queue={queue} />}
        <AttachmentStrip attachments={pictures.images} onRemove={pictures.remove} />
        {pictures.error && (
          <p className="quick-failed" role="alert">
            {pictures.error}
          </p>
        )}
        <div className="composer-line">
          <textarea
            ref={field}
            rows={1}
            value={text}
            aria-label={t('quickEdit.inputLabel')}
            placeholder={t(isDirect ? 'quickEdit.placeholder' : 'quickEdit.placeholderChat')}
            onChange={(event) => setText(event.target.value)}
            onKeyDown={(event) => takeSendKey(event) && submit()}
            onPaste={pictures.onPaste}
          />
          {isDirect && <ModelControls taskId={taskId ?? undefined} />}
          <IconButton
            of="arrowUp"
            variant="primary"
            size="sm"
            className="quick-send"
            label={t('quickEdit.send')}
            disabled={text.trim() === '' || isAsking}
            onClick={submit}
          />
        </div>
        <FileDropOverlay active={pictures.isDragging} label={t('imageAttachments.drop')} />
      </div>
    </section>
  )
}

/** People come to read, and often to ask for something next. Whoever has begun otherwise is left alone. */
function useFieldFocus() {
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    const timer = setTimeout(() => {
      const isIdle = document.activeElement?.classList.contains('artifact-viewer')
      const isTouch = isMobileWindow() || matchMedia('(pointer: coarse)').matches
      if (isIdle && !isTouch) field.current?.focus({ preventScroll: true })
    }, FOCUS_AFTER_MS)
    return () => clearTimeout(timer)
  }, [])
  return field
}

/** The switch over the page rides above the messages, by `--thread`. */
function useTellHeight(frame: { readonly current: HTMLElement | null }): void {
  useEffect(() => {
    const line = frame.current?.parentElement
    const viewer = line?.parentElement
    if (!frame.current || !line || !viewer) return undefined
    return observeSize(frame.current, ({ target }) => {
      const above = line.getBoundingClientRect().top - target.getBoundingClientRect().top
      viewer.style.setProperty('--thread', `${Math.max(0, Math.round(above))}px`)
    })
  }, [frame])
}

/** Messages make way for the page when the person turns to it, unless there is something going on. */
function useFold(
  frame: { readonly current: HTMLElement | null },
  isBusy: boolean,
  count: number,
): readonly [boolean, (isOpen: boolean) => void] {
  const [isOpen, setIsOpen] = useState(true)
  const [seen, setSeen] = useState(count)
  if (count !== seen) {
    setSeen(count)
    setIsOpen(true)
  }
  const canFold = isOpen && !isBusy && count > 0
  useCloseOnFrameFocus(canFold, () => setIsOpen(false))
  useEffect(() => {
    if (!canFold) return
    const onPress = ({ target }: PointerEvent) => {
      const isElsewhere = target instanceof Element && !target.closest('.popup, .tooltip')
      if (isElsewhere && !frame.current?.contains(target)) setIsOpen(false)
    }
    return onEvent(window, 'pointerdown', onPress, true)
  }, [canFold, frame])
  return [isOpen, setIsOpen]
}
