/*
 * Shows its children in a large modal whose full-bleed state comes from a shared store rather than
 * from the component. While the modal is open, a key listener on the window toggles that same
 * store value, and the modal is drawn again from it.
 */
import { useEffect, type ReactNode } from 'react'
import { onEvent } from '../../../lib/page/on-event'
import { useStore } from '../../../lib/store'
import { Modal } from '../../../ui'
import type { OpenedArtifact } from '../../state/artifacts/opened'
import { isViewerMaximized, toggleViewerSize } from '../../state/artifacts/viewer-layout'

export interface ViewerProps {
  readonly opened: OpenedArtifact
  /** False while it leaves the screen. */
  readonly isOpen: boolean
}

interface ViewerModalProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  readonly labelledBy?: string
  readonly ariaLabel?: string
  readonly children: ReactNode
}

/** Lies above the screen, or fills the window: that is remembered, and changed by a key, too. */
export function ViewerModal({ isOpen, ...props }: ViewerModalProps) {
  const isMaximized = useStore(isViewerMaximized)
  useEffect(() => (isOpen ? onEvent(window, 'keydown', changeSize) : undefined), [isOpen])
  return (
    <Modal open={isOpen} size="lg" height="min(820px, 88vh)" fullBleed={isMaximized} {...props} />
  )
}

function changeSize(event: KeyboardEvent): void {
  // Takes Shift and Enter together with Cmd or Ctrl; Shift+Enter alone passes untouched, as a line
  // break in a text field needs it.
  if (event.key !== 'Enter' || !event.shiftKey || !(event.metaKey || event.ctrlKey)) return
  event.preventDefault()
  toggleViewerSize()
}
