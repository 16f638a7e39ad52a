/*
 * Turns drag events into lists of files, for one element through React handlers or for the whole
 * screen around it through native listeners. Both hooks cancel the default while files are over
 * them, since a browser drops only where that was done, and both keep a flag for whether files
 * hover there. The overlay can show that flag, along with progress and errors.
 */
import { type DragEvent, type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { endAll } from '../../../lib/end-all'
import { useTexts } from '../../../lib/i18n'
import { onEvent } from '../../../lib/page/on-event'
import { cx } from '../../../ui'
import { filesFromDrop } from './file-transfer'
import '../composer/attachments/attachments.css'

interface FileDropOptions {
  readonly onFiles: (files: readonly File[]) => unknown
  readonly disabled?: boolean
}

/**
 * During a drag the browser tells only the types and not yet the files, so the 'Files' entry has
 * to do.
 */
const carriesFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer.types.includes('Files')

/**
 * Every element inside tells of its own leaving, but not what is drawn anew under the pointer: only where
 * the pointer goes counts.
 */
const hasLeft = (
  { relatedTarget }: { readonly relatedTarget: EventTarget | null },
  place: Element,
): boolean => !place.contains(relatedTarget as Node | null)

/** Lets an element take files that are dropped on it. */
export function useFileDrop({ onFiles, disabled = false }: FileDropOptions) {
  const [isDragging, setIsDragging] = useState(false)
  const onOver = (event: DragEvent) => {
    if (disabled || !carriesFiles(event)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
    setIsDragging(true)
  }
  const dropHandlers = {
    onDragEnter: onOver,
    onDragOver: onOver,
    onDragLeave: (event: DragEvent) => {
      // When the pointer leaves the window there is no related target. `contains(null)` is false,
      // so that counts as leaving, too.
      if (hasLeft(event, event.currentTarget)) setIsDragging(false)
    },
    onDrop(event: DragEvent) {
      if (!carriesFiles(event)) return
      // Cancelled also when disabled, so that a drop that gets here does not make the browser open
      // the file in place of the page.
      event.preventDefault()
      // Keeps React handlers of outer elements from taking the same files again.
      event.stopPropagation()
      setIsDragging(false)
      const files = disabled ? [] : filesFromDrop(event)
      if (files.length > 0) void onFiles(files)
    },
  }
  return { isDragging, dropHandlers }
}

/** Lets the whole screen around an element take files: people drop them anywhere. */
export function useScreenDrop(around: RefObject<HTMLElement | null>, options: FileDropOptions) {
  const { onFiles, disabled = false } = options
  const [isDragging, setIsDragging] = useState(false)
  // Files alone count anywhere on the screen. Files that come together with 'text/html' count only
  // when the target lies within `around`.
  const isMeant = ({ dataTransfer, target }: globalThis.DragEvent): boolean => {
    const types = dataTransfer?.types ?? []
    // A picture of a page is a file, too, and soon dragged by mistake.
    const isOfPage = types.includes('text/html') && !around.current?.contains(target as Node)
    return types.includes('Files') && !isOfPage
  }
  // An effect event sees the `disabled` and `onFiles` of the latest render, while the listeners
  // below stay attached.
  const onOver = useEffectEvent((event: globalThis.DragEvent) => {
    const takes = !disabled && isMeant(event)
    // Set at each move and not only on entering, so the flag falls as soon as a page's picture is
    // dragged from `around` to elsewhere on the screen.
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
    // The nearest ancestor with either class, or the element itself where there is none. It is
    // looked up when the effect runs, so the ref must be filled by then.
    const screen =
      around.current?.closest<HTMLElement>('.screen-main, .code-workspace') ?? around.current
    if (!screen) return
    return endAll([
      onEvent(screen, 'dragenter', onOver),
      onEvent(screen, 'dragover', onOver),
      onEvent(screen, 'drop', onDrop),
      onEvent(screen, 'dragleave', (event) => hasLeft(event, screen) && setIsDragging(false)),
    ])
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
  // Any of the three shows the overlay. In the text an error goes before the progress, and that
  // before the label.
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
