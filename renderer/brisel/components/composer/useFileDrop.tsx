/*
 * Tracks whether files are being dragged over an element and passes on those dropped there. The
 * hook gives back the handlers for that element and `isDragging`, which suits the `active` of the
 * overlay; the overlay puts an error before the busy text, and that before the label.
 */
import { type DragEvent, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { cx } from '../../../ui'
import { filesFromDrop } from './file-transfer'
import './attachments.css'

interface FileDropOptions {
  readonly onFiles: (files: readonly File[]) => unknown
  readonly disabled?: boolean
}

/**
 * During a drag the browser names the types but keeps the files back until the drop. Dragged text
 * or links don't have this type and are left alone.
 */
const carriesFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer.types.includes('Files')

/** Lets an element take files that are dropped on it. */
export function useFileDrop({ onFiles, disabled = false }: FileDropOptions) {
  // Every element inside tells of its own entering and leaving.
  const [depth, setDepth] = useState(0)
  const whileTaking = (act: (event: DragEvent) => void) => (event: DragEvent) => {
    if (!disabled && carriesFiles(event)) act(event)
  }
  const dropHandlers = {
    onDragEnter: whileTaking((event) => {
      event.preventDefault()
      // Going from the surface into a child enters the child before it leaves the surface, so the
      // count runs 1, 2, 1 and `isDragging` doesn't flicker.
      setDepth((entered) => entered + 1)
    }),
    onDragOver: whileTaking((event) => {
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
    }),
    onDragLeave: whileTaking(() => setDepth((entered) => Math.max(0, entered - 1))),
    // Doesn't go through `whileTaking`: a disabled element must still prevent the default, or the
    // browser would open the file. The count is reset by hand because a drop brings no leave
    // event.
    onDrop(event: DragEvent) {
      if (!carriesFiles(event)) return
      event.preventDefault()
      // Keeps a drop target further out from taking the same files again.
      event.stopPropagation()
      setDepth(0)
      const files = disabled ? [] : filesFromDrop(event)
      if (files.length > 0) void onFiles(files)
    },
  }
  return { isDragging: depth > 0, dropHandlers }
}

interface FileDropOverlayProps {
  readonly active: boolean
  readonly label: string
  readonly busy?: boolean
  readonly error?: string
}

/** Says, over a whole surface, what dropping there will do. */
export function FileDropOverlay({ active, label, busy = false, error = '' }: FileDropOverlayProps) {
  const t = useTexts('projects')
  const isShown = active || busy || error !== ''
  return (
    <div
      className={cx('file-drop-overlay', isShown && 'is-shown', error !== '' && 'is-error')}
      aria-hidden={!isShown}
    >
      {error || (busy ? t('messages.fileDrop.uploading') : label)}
    </div>
  )
}
