import { type DragEvent, type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { cx } from '../../../../ui'
import { filesFromDrop } from './file-transfer'
import './attachments.css'

interface FileDropOptions {
  readonly onFiles: (files: readonly File[]) => unknown
  readonly disabled?: boolean
}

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
      setDepth((entered) => entered + 1)
    }),
    onDragOver: whileTaking((event) => {
      event.preventDefault()
      event.dataTransfer.dropEffect = 'copy'
    }),
    onDragLeave: whileTaking(() => setDepth((entered) => Math.max(0, entered - 1))),
    onDrop(event: DragEvent) {
      if (!carriesFiles(event)) return
      event.preventDefault()
      event.stopPropagation()
      setDepth(0)
      const files = disabled ? [] : filesFromDrop(event)
      if (files.length > 0) void onFiles(files)
    },
  }
  return { isDragging: depth > 0, dropHandlers }
}

/**
 * Lets the whole screen around an element take files: people drop them anywhere. What an answer
 * draws anew under the pointer never tells that it was left, so only where the pointer goes counts.
 */
export function useScreenDrop(around: RefObject<HTMLElement | null>, options: FileDropOptions) {
  const { onFiles, disabled = false } = options
  const [isDragging, setIsDragging] = useState(false)
  const isMeant = ({ dataTransfer, target }: globalThis.DragEvent): boolean => {
    const types = dataTransfer?.types ?? []
    // A picture of a page is a file, too, and soon dragged by mistake.
    const isOfPage = types.includes('text/html') && !around.current?.contains(target as Node)
    return types.includes('Files') && !isOfPage
  }
  const onOver = useEffectEvent((event: globalThis.DragEvent) => {
    const takes = !disabled && isMeant(event)
    setIsDragging(takes)
    if (!takes || !event.dataTransfer) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
  })
  const onDrop = useEffectEvent((event: globalThis.DragEvent) => {
    setIsDragging(false)
    if (!event.dataTransfer || !isMeant(event)) return
    event.preventDefault()
    const files = disabled ? [] : filesFromDrop({ dataTransfer: event.dataTransfer })
    if (files.length > 0) void onFiles(files)
  })
  useEffect(() => {
    const screen = around.current?.closest<HTMLElement>('.screen-main') ?? around.current
    const left = new AbortController()
    const { signal } = left
    screen?.addEventListener('dragenter', onOver, { signal })
    screen?.addEventListener('dragover', onOver, { signal })
    screen?.addEventListener('drop', onDrop, { signal })
    const onLeave = ({ relatedTarget }: globalThis.DragEvent) => {
      if (!screen?.contains(relatedTarget as Node | null)) setIsDragging(false)
    }
    screen?.addEventListener('dragleave', onLeave, { signal })
    return () => left.abort()
  }, [around])
  return isDragging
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
