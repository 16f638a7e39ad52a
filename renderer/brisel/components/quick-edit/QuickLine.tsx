import {
  useEffect,
  useEffectEvent,
  useRef,
  useState,
  type ComponentType,
  type ReactNode,
} from 'react'
import { useTexts } from '../../../lib/i18n'
import { observeSize } from '../../../lib/page/observe-size'
import { onEvent } from '../../../lib/page/on-event'
import { isMobileWindow } from '../../../lib/page/use-viewport-breakpoints'
import { useStore } from '../../../lib/store'
import { useTextHeight } from '../../../lib/page/use-text-height'
import { takeSendKey } from '../../../lib/page/send-key'
import { cx, IconButton, useCloseOnFrameFocus } from '../../../ui'
import type { QuickEdits } from '../../state/artifacts/quick-edits'
import { useComposerDraft } from '../chat/composer-draft'
import { useCommentImages } from '../comments/use-comment-images'
import { FileDropOverlay } from '../common/use-file-drop'
import { AttachmentStrip } from '../composer/attachments/attachments'
import { useChatAnswerState, type AnswerPlace } from './ChatMirror'
import { QuickQueue } from './QuickQueue'
import { QuickThread } from './QuickThread'
import '../composer/composer-line.css'
import './quick.css'

/** Long enough for whoever is about to do something else. */
const FOCUS_AFTER_MS = 220

interface QuickLineProps extends AnswerPlace {
  readonly quickEdits: QuickEdits
  /** Names the text that was not sent yet. */
  readonly draftKey: string
  readonly placeholder: string
  /** What stands beside the way to send it. */
  readonly controls?: ReactNode
  /** What has to be decided before a request may go out. */
  readonly question?: {
    readonly isOpen: () => boolean
    readonly Ask: ComponentType<{ readonly onSend: () => void; readonly onCancel: () => void }>
  }
}

/** One line under an artifact: what should change, and above it what became of it. */
export function QuickLine(props: QuickLineProps) {
  const { quickEdits, question, controls } = props
  const t = useTexts('artifacts')
  const { exchanges, queue, isRunning } = useStore(quickEdits.state)
  const [text, setText] = useComposerDraft(props.draftKey)
  const [isAsking, setIsAsking] = useState(false)
  const frame = useRef<HTMLDivElement>(null)
  const field = useFieldFocus()
  useTextHeight(field, text)
  const pictures = useCommentImages({ disabled: isAsking })
  const last = exchanges.at(-1)
  const answer = useChatAnswerState(last, props.taskId)
  const news = `${last?.id} ${last?.reply.state} ${answer}`
  const [isOpen, setIsOpen] = useFold(frame, isRunning || answer === 'live', news)
  useTellHeight(frame)

  const failedId = last?.reply.state === 'error' ? last.id : ''
  const giveBack = useEffectEvent(() => {
    if (!last || last.threadId || text !== '' || pictures.images.length > 0) return
    setText(last.text)
    pictures.putBack(last.images)
  })
  // What did not get through can be sent again as it was.
  useEffect(() => {
    if (failedId) giveBack()
  }, [failedId])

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
    if (question?.isOpen()) setIsAsking(true)
    else send()
  }
  const cancel = () => {
    setIsAsking(false)
    field.current?.focus()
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
        {isShown && <QuickThread {...props} onHide={() => setIsOpen(false)} />}
        {isAsking && question && <question.Ask onSend={send} onCancel={cancel} />}
        {queue.length > 0 && <QuickQueue queue={queue} onRemove={quickEdits.removeQueued} />}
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
            enterKeyHint="send"
            value={text}
            aria-label={t('quickEdit.inputLabel')}
            placeholder={props.placeholder}
            onChange={(event) => setText(event.target.value)}
            onKeyDown={(event) => takeSendKey(event) && submit()}
            onPaste={pictures.onPaste}
          />
          {controls}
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

/**
 * Messages make way for the page when the person turns to it, unless there is something going on.
 * @param news changes with what there is to see
 */
function useFold(
  frame: { readonly current: HTMLElement | null },
  isBusy: boolean,
  news: string,
): readonly [boolean, (isOpen: boolean) => void] {
  const [isOpen, setIsOpen] = useState(true)
  const [seen, setSeen] = useState(news)
  if (news !== seen) {
    setSeen(news)
    setIsOpen(true)
  }
  const canFold = isOpen && !isBusy
  useCloseOnFrameFocus(canFold, () => setIsOpen(false))
  useEffect(() => {
    if (!canFold) return
    const onPress = ({ target }: PointerEvent) => {
      // The switch lies on top of the messages: without them it would move from under the pointer.
      const isElsewhere =
        target instanceof Element && !target.closest('.popup, .tooltip, .artifact-mode-switch')
      if (isElsewhere && !frame.current?.contains(target)) setIsOpen(false)
    }
    return onEvent(window, 'pointerdown', onPress, true)
  }, [canFold, frame])
  return [isOpen, setIsOpen]
}
