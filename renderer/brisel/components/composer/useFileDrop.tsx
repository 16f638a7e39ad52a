import { type DragEvent, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { cx } from '../../../ui'
import { filesFromDrop } from './file-transfer'
import './attachments.css'

interface FileDropOptions {
  readonly onFiles: (files: readonly File[]) => unknown
  readonly disabled?: boolean
}

const carriesFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer.types.includes('Files')

/** Lets an element take files that are dropped on it. */
export function useFileDrop({ onFiles, disabled = false }: FileDropOptions) {
  const [isDragging, setIsDragging] = useState(false)
  // Every element inside tells of its own entering and leaving.
  const depth = useRef(0)
  const enter = (next: number) => {
    depth.current = Math.max(0, next)
    setIsDragging(depth.current > 0)
  }
  const whileTaking = (act: (event: DragEvent) => void) => (event: DragEvent) => {
    if (!disabled && carriesFiles(event)) act(event)
  }
  const dropHandlers = {
    onDragEnter: whileTaking((event) => {
      event.preventDefault()
      enter(depth.current + 1)
    }),
    onDragOver: whileTaking((event) => {
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
    }),
    onDragLeave: whileTaking(() => enter(depth.current - 1)),
    onDrop(event: DragEvent) {
      if (!carriesFiles(event)) return
      event.preventDefault()
      event.stopPropagation()
      enter(0)
      const files = disabled ? [] : filesFromDrop(event)
      if (files.length > 0) void onFiles(files)
    },
  }
  return { isDragging, dropHandlers }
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
