import type { DragEvent, KeyboardEvent, MouseEvent } from 'react'
import { isComposing } from '../../../ui'
import { readBlockSelection } from '../floating/selection'
import { arrowWay } from '../text/caret'
import type { DocEditor } from './editor'
import { IMAGE_TYPES, imagesAmong } from './insert-images'

const blockAround = (target: EventTarget): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>('[data-block-id]') : null

/** In comment mode a press is about the block, or about the words that are selected. */
export function commentClickCapture(
  editor: DocEditor,
  page: HTMLElement | null,
  event: MouseEvent,
): void {
  const { target } = event
  if (!(target instanceof Element) || target.closest('.doc-floating')) return
  const selected = readBlockSelection(page)
  const block = blockAround(target)
  if (!selected && !block) return
  event.preventDefault()
  event.stopPropagation()
  editor.toolbar.set(null)
  const about = selected
    ? {
        rect: selected.range.getBoundingClientRect(),
        blockIds: selected.blockIds,
        quote: selected.quote,
      }
    : {
        rect: block?.getBoundingClientRect(),
        blockIds: [block?.dataset['blockId'] ?? ''],
        quote: '',
      }
  editor.composer.set({ mode: 'comment', ...about })
}

export const carriesImages = ({ items }: DataTransfer): boolean =>
  Array.from(items).some(({ kind, type }) => kind === 'file' && IMAGE_TYPES.includes(type))

/** Pictures go below the block that they were dropped on, or to the end. */
export function dropImages(editor: DocEditor, event: DragEvent): void {
  const images = imagesAmong(event.dataTransfer.files)
  if (images.length === 0 || !editor.can.canImage) return
  event.preventDefault()
  const blockId = blockAround(event.target)?.dataset['blockId'] ?? null
  editor.insertImages(images, { blockId })
}

/** Titles of charts, captions and figures are one line each: one goes on in the text around. */
export function leaveLine(editor: DocEditor, event: KeyboardEvent): void {
  const { key, target } = event
  const isLine = target instanceof HTMLElement && target.closest('figure, .doc-metrics') !== null
  if (!isLine || !target.isContentEditable || isComposing(event)) return
  const isUpOrDown = key === 'ArrowUp' || key === 'ArrowDown'
  const way = key === 'Enter' ? 'down' : isUpOrDown && arrowWay(event, target)
  if (!way) return
  event.preventDefault()
  editor.leave(blockAround(target)?.dataset['blockId'] ?? '', way)
}
