import { useEffect, useEffectEvent, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Icon, Popover } from '../../../ui'
import { logShareOpened } from '../../state/publishing/share-events'
import { shareKindIcon } from '../common/share-kind'
import { SharedPanel } from './SharedPanel'
import { SharePanel } from './SharePanel'
import type { PublishMenuProps } from './panel-props'
import { useSharingView } from './sharing-view'
import { useShareMenu } from './use-share-menu'
import './publish.css'

/** The way to others: who can open an artifact, at which address, and how to take it back. */
export function PublishMenu({ isOpen, disabledReason = '', ...props }: PublishMenuProps) {
  const { controller } = props
  const t = useTexts('artifacts')
  const view = useSharingView(controller)
  // Who came to share it decides with whom: nothing is chosen for them.
  const [isRequested, setIsRequested] = useState(isOpen.get)
  const menu = useShareMenu(controller, view, !isRequested)
  const open = useStore(isOpen) && !disabledReason
  const { isShared, shareState } = view
  useOpening(open, () => {
    menu.begin()
    const isKnown = view.accessStatus === 'ready' && shareState.kind !== 'unknown'
    logShareOpened(controller, isKnown ? isShared : null)
  })
  const change = (next: boolean, { reason }: { readonly reason: string }) => {
    // Only the topmost layer closes: first a list of people, then a question, then the menu.
    if (!next && document.querySelector('.recipient-menu')) return
    if (!next && reason === 'escape-key' && menu.asked) return menu.dropQuestion()
    isOpen.set(next)
    setIsRequested(false)
  }
  useFocusWithin(open, `${menu.isPublished} ${menu.shown}`)
  const panel = { noun: 'app' as const, ...props, view, menu, onClose: () => isOpen.set(false) }
  return (
    <Popover
      tooltip={disabledReason || (isShared && !open ? shareState.hint : null)}
      open={open}
      onOpenChange={change}
      align="end"
      sideOffset={8}
      className="share-popup"
      ariaLabel={t(isShared ? 'publish.shared' : 'publish.share')}
      trigger={
        <Button size="sm" disabled={disabledReason !== ''} data-share-state={shareState.kind}>
          {isShared && <Icon of={shareKindIcon(shareState.kind)} size={14} />}
          {t(isShared ? 'publish.shared' : 'publish.share')}
          {isShared && <Icon of="chevDown" size={12} />}
        </Button>
      }
    >
      {menu.isPublished ? <SharedPanel {...panel} /> : <SharePanel {...panel} />}
    </Popover>
  )
}

/** Whoever pressed a button that is gone goes on in the menu, not at the top of the page. */
function useFocusWithin(open: boolean, shown: string): void {
  useEffect(() => {
    if (!open || document.activeElement !== document.body) return
    document.querySelector<HTMLElement>('.share-popup')?.focus()
  }, [open, shown])
}

/** Begins anew with each opening. */
function useOpening(open: boolean, opened: () => void): void {
  const begin = useEffectEvent(opened)
  useEffect(() => {
    if (open) begin()
  }, [open])
}
