/*
 * Shows passing notices above the page, and hands the means to add and close them to a store
 * outside React. What is added there comes back from the toast manager as a list, and each entry
 * is drawn as a card. While there are any, an effect measures the composers on the page and lifts
 * the toasts over those they would cover.
 */
import { Toast as ToastBase } from '@base-ui/react/toast'
import { useEffect, useRef, type RefObject } from 'react'
import { useTexts } from '../../../lib/i18n'
import { endAll } from '../../../lib/end-all'
import { observeSize } from '../../../lib/page/observe-size'
import { Button, Icon, IconButton, cx, useFloatPresence, type IconName } from '../../../ui'
import { connectToasts } from '../../state/store/toasts'
import './toasts.css'

/** What the person is told in passing, by whatever part of the App. */
export function Toasts() {
  // Without a limit, no toast is held back because newer ones have come.
  return (
    <ToastBase.Provider limit={Infinity}>
      <ToastList />
    </ToastBase.Provider>
  )
}

function ToastList() {
  const t = useTexts('shell')
  const { toasts, add, close } = ToastBase.useToastManager()
  useFloatPresence(toasts.length > 0)
  const place = useRef<HTMLDivElement>(null)
  useClearComposers(place, toasts.length)
  useEffect(() => {
    // The toast is spread last, so a priority that it brings along wins over the one derived from
    // its type.
    connectToasts({
      // What went wrong is heard at once, everything else when the screen reader has finished.
      add: (toast) => void add({ priority: toast.type === 'danger' ? 'high' : 'low', ...toast }),
      close,
    })
  }, [add, close])
  return (
    <ToastBase.Portal>
      <ToastBase.Viewport ref={place} className="toasts" aria-label={t('notices.title')}>
        {toasts.map((toast) => (
          <ToastCard key={toast.id} toast={toast} />
        ))}
      </ToastBase.Viewport>
    </ToastBase.Portal>
  )
}

/** Composers at the foot of the page stay free: their buttons are where the toasts would stand. */
function useClearComposers(place: RefObject<HTMLElement | null>, count: number) {
  useEffect(() => {
    const { current: toasts } = place
    if (!toasts || count === 0) return undefined
    // Looked up anew when the number of toasts changes. In between, a change in size of the page
    // or of a composer measures again.
    const composers = [...document.querySelectorAll('.composer-frame')]
    const rise = () => {
      // The former rise goes first, so that the resting place is measured. Toasts already lifted
      // would overlap nothing, and would sink back onto the composer.
      toasts.style.removeProperty('--rise')
      const { left, top, bottom } = toasts.getBoundingClientRect()
      const covered = composers
        .filter((composer) => isInFront(composer, toasts))
        .map((composer) => composer.getBoundingClientRect())
        .filter((box) => box.right > left && box.top < bottom && box.bottom > top)
      if (covered.length === 0) return
      // With the toasts ending at 800 and the highest covered composer starting at 699.5, the room
      // is 100.5 and the rise 101 + 12 = 113px.
      const room = bottom - Math.min(...covered.map((box) => box.top))
      toasts.style.setProperty('--rise', `${Math.ceil(room) + 12}px`)
    }
    return endAll([document.body, ...composers].map((element) => observeSize(element, rise)))
  }, [place, count])
}

/** A dialog can lie over the composer of the chat. */
function isInFront(composer: Element, toasts: Element): boolean {
  // Probes the middle of the composer. The topmost element comes first in the list; toasts are
  // passed over, since they may be what lies there. Outside the window the list is empty, and the
  // answer is false.
  const { x, y, width, height } = composer.getBoundingClientRect()
  const there = document.elementsFromPoint(x + width / 2, y + height / 2)
  return composer.contains(there.find((element) => !toasts.contains(element)) ?? null)
}

/**
 * A toast of another type, or of none, has no icon.
 */
const GLYPHS: Readonly<Record<string, IconName>> = {
  success: 'check',
  warning: 'warning',
  danger: 'alert',
}

function ToastCard({ toast }: { readonly toast: ToastBase.Root.ToastObject }) {
  const t = useTexts('shell')
  const { type = '', title, description, actionProps } = toast
  const glyph = GLYPHS[type]
  return (
    <ToastBase.Root toast={toast} className={cx('toast', type)} swipeDirection="right">
      {glyph && <Icon of={glyph} className="toast-icon" />}
      <div className="grow">
        <ToastBase.Title className="toast-title">{title}</ToastBase.Title>
        {description && (
          <ToastBase.Description className="toast-text">{description}</ToastBase.Description>
        )}
      </div>
      {actionProps && <ToastBase.Action render={<Button size="sm" />} />}
      <ToastBase.Close
        render={<IconButton of="close" size="xs" label={t('ui.toast.dismiss')} tooltip={null} />}
      />
    </ToastBase.Root>
  )
}
