/** The pictures that go with a few words about an artifact. */
import { useState, type ClipboardEvent } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { useBriefly } from '../../../lib/use-briefly'
import { COMMENT_IMAGE_TYPES, MOST_IMAGE_BYTES } from '../../lib/comments/images'
import type { MessageAttachment } from '../../lib/turn/types'
import { filesFromClipboard, renameClipboardImages } from '../common/file-transfer'
import { useFileDrop } from '../common/use-file-drop'

const ERROR_MS = 6000

/** Of what is wrong with several files, the first is told. */
export function filterCommentImages(
  files: readonly File[],
  count: number,
  most: number,
): { readonly accepted: readonly File[]; readonly error: string } {
  const t = sharedTranslator('artifacts')
  const accepted: File[] = []
  let error = ''
  for (const file of files) {
    if (!COMMENT_IMAGE_TYPES.includes(file.type.toLowerCase()))
      error ||= t('imageAttachments.onlyImages')
    else if (file.size > MOST_IMAGE_BYTES) {
      error ||= t('imageAttachments.tooLarge', { name: file.name })
    } else if (count + accepted.length >= most) {
      error ||= t('imageAttachments.tooMany', { count: most })
    } else accepted.push(file)
  }
  return { accepted, error }
}

const attachmentOf = (pendingFile: File): MessageAttachment => {
  const { name, type: mime, size } = pendingFile
  return { id: crypto.randomUUID(), name, mime, size, pendingFile }
}

export function useCommentImages({ disabled = false, max = 4 } = {}) {
  const [images, setImages] = useState<readonly MessageAttachment[]>([])
  const [error, showError] = useBriefly('')
  const add = (files: readonly File[]) => {
    const { accepted, error: refused } = filterCommentImages(files, images.length, max)
    showError(refused, ERROR_MS)
    if (accepted.length === 0) return
    setImages([...images, ...renameClipboardImages(accepted).map(attachmentOf)])
  }
  const drop = useFileDrop({ onFiles: add, disabled })
  return {
    images,
    error,
    remove: (id: string) => {
      showError('')
      setImages(images.filter((one) => one.id !== id))
    },
    clear: () => {
      showError('')
      setImages([])
    },
    /** For those that were taken along and did not arrive. */
    putBack: setImages,
    onPaste: (event: ClipboardEvent) => {
      const files = disabled ? [] : filesFromClipboard(event.clipboardData)
      if (files.length === 0) return
      event.preventDefault()
      add(files)
    },
    ...drop,
  }
}
