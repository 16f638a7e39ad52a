import { createBlock } from '../../../../shared/documents/new-block'
import type { BlockPosition, DocOp } from '../../../../shared/documents/operations/operation'
import { nextPaint } from '../../../lib/page/frame-scheduler'
import type { EditResult } from '../editing/edit-result'
import { showBlock } from '../near/show-block'

export const IMAGE_TYPES: readonly string[] = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']

export const imagesAmong = (files: Iterable<File>): readonly File[] =>
  [...files].filter(({ type }) => IMAGE_TYPES.includes(type))

export interface ImagePlace {
  /** After this block, or at the end of the tab. */
  readonly blockId: string | null
  /** In place of what was typed in it, as from the insert menu. */
  readonly forLine?: boolean
}

/** What it needs of the editor. */
interface ImageEditor {
  readonly textIn: (id: string) => string
  readonly edit: (result: EditResult) => void
  readonly post: (ops: readonly DocOp[]) => unknown
}

/** Uploads pictures one after the other, and puts them in in their order. */
export async function insertDocImages(
  editor: ImageEditor,
  files: Iterable<File>,
  upload: (file: File) => Promise<string | null>,
  { blockId, forLine = false }: ImagePlace,
): Promise<void> {
  const images = imagesAmong(files)
  if (images.length === 0) return
  if (forLine && blockId) {
    const hadText = editor.textIn(blockId) !== ''
    editor.edit({
      ops: hadText ? [{ op: 'update', id: blockId, set: { text: '' } }] : [],
      write: { id: blockId, text: '' },
    })
  }
  let position: BlockPosition = blockId
    ? forLine
      ? { before: blockId }
      : { after: blockId }
    : 'end'
  for (const image of images) {
    const src = await upload(image)
    if (!src) continue
    const block = createBlock('image', { src, alt: image.name.replace(/\.[^.]*$/, '') })
    void editor.post([{ op: 'insert', position, blocks: [block] }])
    position = { after: block.id }
    void nextPaint().then(() => showBlock(block.id, 'nearest'))
  }
}
