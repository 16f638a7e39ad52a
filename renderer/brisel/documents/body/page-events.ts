import type { DragEvent, MouseEvent } from 'react'
import { readBlockSelection } from '../floating/selection'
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
