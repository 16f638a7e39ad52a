import { useEffect, useEffectEvent, useRef, type ReactNode, type Ref } from 'react'
import { useTexts } from '../../../lib/i18n'
import { onEvent } from '../../../lib/page/on-event'
import { useStore } from '../../../lib/store'
import { Icon, IconButton, cx, useInFront, useWayBack } from '../../../ui'
import { browserPane, isBrowserDocked, shownBrowser } from '../../state/browser/pane'
import { closeBrowser } from '../../state/browser/task-browser'
import './browser.css'

export interface BrowserPanelProps {
  /** Who has the browser, or what it does. */
  readonly hint: string
  /** It waits for the person. */
  readonly isYours?: boolean
  /** The card in the chat tells the same to those who hear the page. */
  readonly isHintSaid?: boolean
  /** Beside the hint. */
  readonly actions?: ReactNode
  /** Between the head and the page. */
  readonly bars?: ReactNode
  readonly stage?: Ref<HTMLDivElement>
  /** The page is a view of the desktop's, which lies above the stage. */
  readonly holdsView?: boolean
  /** What lies on the stage, if it isn't the page itself. */
  readonly children?: ReactNode
  /** Under the page, which ends sooner but never moves. */
  readonly footer?: ReactNode
}

/** The frame of the browser: beside the screen, over it, or on a phone in its place. */
export function BrowserPanel(props: BrowserPanelProps) {
  const { hint, isYours = false, isHintSaid, actions, bars, stage, holdsView } = props
  const t = useTexts('chat')
  const place = useStore(browserPane)
  const isPhone = place === 'over'
  const isDocked = useStore(isBrowserDocked) && isPhone
  const isDrawer = place === 'drawer'
  const isCalled = useStore(shownBrowser)?.isCalled === true
  const panel = useRef<HTMLElement>(null)
  const dock = () => isBrowserDocked.set(!isBrowserDocked.get())
  const leave = isPhone ? dock : closeBrowser
  // Whoever is writing when the agent calls goes on until they want to look.
  useInFront(panel, isDrawer && !isCalled)
  useWayBack((isDrawer || isPhone) && !isDocked, leave)
  useEscape(isDocked ? null : leave)
  if (isDocked) {
    return (
      <button
        type="button"
        className={cx('browser-dock', isYours && 'is-yours')}
        aria-label={t('browser.expand')}
        onClick={dock}
      >
        <Icon of="globe" size={16} />
        <b>{t('browser.title')}</b>
        <span className="cut">{hint}</span>
        <Icon of="chevDown" size={16} />
      </button>
    )
  }
  return (
    <>
      {isDrawer && <div className="browser-scrim" aria-hidden="true" onClick={closeBrowser} />}
      <section
        ref={panel}
        className={cx('browser', isYours && 'is-yours')}
        data-place={place}
        aria-label={t('browser.shared')}
      >
        <header className={cx('browser-head', hint === '' && 'is-plain')}>
          <Icon of="globe" size={16} />
          <div>
            <h2>{t('browser.title')}</h2>
            <output title={hint} aria-live={isHintSaid ? 'off' : undefined}>
              {hint}
            </output>
          </div>
          {actions}
          <IconButton
            of={isPhone ? 'minus' : 'close'}
            size="sm"
            iconSize={16}
            tooltipSide="left"
            data-twin="browser"
            label={t(isPhone ? 'browser.minimize' : 'browser.close')}
            onClick={leave}
          />
        </header>
        {bars}
        <div ref={stage} className="browser-stage" data-holds-view={holdsView || undefined}>
          {props.children}
        </div>
        {props.footer}
      </section>
    </>
  )
}

/** The key belongs to the field that has the focus, if one has it. */
function useEscape(leave: (() => void) | null): void {
  const act = useEffectEvent(() => leave?.())
  useEffect(
    () =>
      onEvent(window, 'keydown', (event) => {
        const isFree = event.target === document.body && !event.defaultPrevented
        if (event.key === 'Escape' && isFree) act()
      }),
    [],
  )
}
