import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { BrowserState } from '../../../../shared/ipc-records'
import { useTexts } from '../../../lib/i18n'
import { nextPaint } from '../../../lib/page/frame-scheduler'
import { onEvent } from '../../../lib/page/on-event'
import { host } from '../../../platform/host'
import { Button, Tooltip } from '../../../ui'
import { pageHasCome } from './address-focus'
import { tellPane } from './place-page'

interface HolderButtonProps {
  readonly state: BrowserState
  /** The page can't go on without an answer. */
  readonly asks: boolean
  /** Nothing else waits for the person. */
  readonly isFirst: boolean
  readonly hasPage: boolean
}

/** Gives the browser to the other side. The Tab key leaves websites out, so the way into the page begins here. */
export function HolderButton(props: HolderButtonProps) {
  const { asks, isFirst, hasPage } = props
  const { sessionId, control } = props.state
  const t = useTexts('chat')
  const { takeOver, handBack, focusPage } = host.inAppBrowser
  const isYours = control.holder === 'human'
  const button = useRef<HTMLButtonElement>(null)
  const [isTold, setIsTold] = useState(false)
  // For the button the focus has never gone to the page.
  useEffect(() => onEvent(window, 'blur', () => setIsTold(false)), [])
  useEffect(() => {
    if (hasPage) pageHasCome(button.current)
  }, [hasPage])
  const goOnInPage = useEffectEvent(() => {
    if (!isYours || document.activeElement !== document.body) return
    button.current?.focus()
    // It is shown again by then.
    void nextPaint().then(() => tellPane(focusPage(sessionId)))
  })
  const hasAsked = useRef(false)
  useEffect(() => {
    if (hasAsked.current && !asks) goOnInPage()
    hasAsked.current = asks
  }, [asks])
  const changePlace = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'F6' || event.ctrlKey || event.altKey || event.metaKey) return
    event.preventDefault()
    // Pressed in the page, the desktop repeats it here.
    if (!event.isTrusted) button.current?.focus()
    else if (isYours) void tellPane(focusPage(sessionId))
  })
  useEffect(() => onEvent(window, 'keydown', changePlace), [])
  const change = async () => {
    await tellPane((isYours ? handBack : takeOver)(sessionId))
    if (!isYours) await tellPane(focusPage(sessionId))
  }
  return (
    // The page lies below it. Whoever takes over is there at once, and has to know the way back by then.
    <Tooltip content={t('browser.pageKey')} side="left" open={isTold} onOpenChange={setIsTold}>
      <Button
        ref={button}
        size="sm"
        variant={isYours && isFirst ? 'primary' : 'default'}
        aria-description={t('browser.pageKey')}
        onClick={() => void change()}
      >
        {t(isYours ? 'browser.done' : 'browser.takeOver')}
      </Button>
    </Tooltip>
  )
}
