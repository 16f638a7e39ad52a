import {
  useEffect,
  useRef,
  useState,
  type ComponentPropsWithRef,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
} from 'react'
import { useTexts } from '../../../../lib/i18n'
import { cx, Icon, usePrefersReducedMotion } from '../../../../ui'
import { observeSize } from '../../../../lib/page/observe-size'
import { onEvent } from '../../../../lib/page/on-event'
import { useStore } from '../../../../lib/store'
import { focusComposer } from '../../../state/store/composer'
import { TranscriptMinimap } from './TranscriptMinimap'
import type { ScrollStick } from './use-scroll-stick'
import './scroller.css'

/** The map need not follow an answer word by word. */
const MAP_PAUSE_MS = 300

export interface ChatScrollerProps {
  readonly stick: ScrollStick
  readonly className?: string
  readonly contentClassName?: string
  readonly scrollProps?: ComponentPropsWithRef<'div'> & { readonly 'data-scroll'?: string }
  readonly overlay?: ReactNode
  readonly minimap?: boolean
  readonly children?: ReactNode
}

/** Follows the size of the content and of the box: the scroll position at once, the map a little later. */
function useContentSize(stick: ScrollStick) {
  const content = useRef<HTMLDivElement>(null)
  const [version, setVersion] = useState(0)
  useEffect(() => {
    const element = content.current
    if (!element) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const follow = () => {
      stick.updateReserve()
      stick.follow()
    }
    // A question below, and a composer that grows, take room from the box.
    const box = element.parentElement
    const stopBox = box ? observeSize(box, follow) : undefined
    const stop = observeSize(element, () => {
      follow()
      timer ??= setTimeout(() => {
        timer = undefined
        setVersion((count) => count + 1)
      }, MAP_PAUSE_MS)
    })
    return () => {
      stop()
      stopBox?.()
      clearTimeout(timer)
    }
  }, [stick])
  return { content, version }
}

function useTextSelection(stick: ScrollStick): void {
  const { scrollRef, setSelecting } = stick
  useEffect(() => {
    const look = () => {
      const selection = getSelection()
      const isWithin = scrollRef.current?.contains(selection?.anchorNode ?? null) ?? false
      setSelecting(isWithin && selection?.isCollapsed === false)
    }
    return onEvent(document, 'selectionchange', look)
  }, [scrollRef, setSelecting])
}

const SCROLL_KEYS: ReadonlySet<string> = new Set([
  'PageUp',
  'PageDown',
  'Home',
  'End',
  'ArrowUp',
  'ArrowDown',
  ' ',
])

/** The scroll box of a transcript. */
export function ChatScroller(props: ChatScrollerProps) {
  const { stick, className, contentClassName, scrollProps, minimap = true } = props
  const t = useTexts('chat')
  const isStill = usePrefersReducedMotion()
  const { content, version } = useContentSize(stick)
  useTextSelection(stick)
  const { isAtBottom, isFar } = useStore(stick.view)

  const releaseAtScrollbar = ({ target, currentTarget }: PointerEvent) => {
    if (target === currentTarget) stick.releaseAnchor()
  }
  const pauseAtFold = ({ target }: MouseEvent) => {
    const opens =
      target instanceof Element && target.closest('summary, [aria-expanded="false"]') !== null
    if (opens) stick.pause()
  }
  const releaseAtKey = ({ key }: KeyboardEvent) => {
    if (SCROLL_KEYS.has(key)) stick.releaseAnchor()
  }
  return (
    <div className="chat-scroller">
      {/* The keys scroll the box by themselves. */}
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions */}
      <div
        role="log"
        aria-label={t('minimap.ariaLabel')}
        // It would read out every word of an answer as it comes.
        aria-live="off"
        // Scrolls with the keyboard.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
        tabIndex={0}
        className={cx('chat-scroller__box', className)}
        ref={stick.scrollRef}
        onScroll={stick.onScroll}
        onScrollEnd={stick.onScrollEnd}
        onWheel={stick.onWheel}
        onTouchStart={stick.releaseAnchor}
        onPointerDown={releaseAtScrollbar}
        onClick={pauseAtFold}
        onKeyDown={releaseAtKey}
        {...scrollProps}
      >
        <div className={cx('chat-scroller__content', contentClassName)} ref={content}>
          {props.children}
        </div>
        {/* Its height follows that of the content, which therefore must not hold it. */}
        <div className="chat-scroller__reserve" ref={stick.reserveRef} aria-hidden="true" />
      </div>
      {!isAtBottom && isFar && (
        <button
          type="button"
          className="chat-jump"
          aria-label={t('scroller.scrollToLatest')}
          title={t('scroller.scrollToLatest')}
          onClick={() => {
            stick.scrollToBottom(isStill ? 'auto' : 'smooth')
            // The button goes, and the focus with it.
            focusComposer()
          }}
        >
          <Icon of="arrowDown" />
        </button>
      )}
      {minimap && (
        <TranscriptMinimap scrollRef={stick.scrollRef} version={version} onLeave={stick.pause} />
      )}
      {props.overlay}
    </div>
  )
}
