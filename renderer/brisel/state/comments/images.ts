/** Pictures in the comments of one artifact: each is read once. */
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { fetchCommentImage, uploadCommentImage } from '../../api/comment-images'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { joinCommentImages, threadImageRefs } from '../../lib/comments/images'
import type { Thread } from '../../lib/comments/thread'
import type { MessageAttachment } from '../../lib/turn/types'

export interface CommentPictures {
  readonly load: (id: string) => Promise<Blob>
  /** What the agent sees of a thread, as far as it can be had: a lost picture keeps no comment from it. */
  readonly attachmentsOf: (thread: Thread) => Promise<readonly MessageAttachment[]>
  /** Puts them into the text that refers to them. Null where one could not be sent. */
  readonly attach: (text: string, files: readonly File[]) => Promise<string | null>
}

export function createCommentPictures(
  artifact: ArtifactRecord,
  onError: (error: string) => void,
): CommentPictures {
  const loaded = new Map<string, Promise<Blob>>()
  function load(id: string): Promise<Blob> {
    const known = loaded.get(id) ?? fetchCommentImage(artifact, id)
    loaded.set(id, known)
    // Whoever looks at it later may have more luck.
    known.catch(() => loaded.delete(id))
    return known
  }
  return {
    load,
    async attachmentsOf(thread) {
      const found = await Promise.allSettled(
        threadImageRefs(thread).map(async ({ id, name }) => {
          const image = await load(id)
          const fileName = name.includes('.') ? name : id
          const pendingFile = new File([image], fileName, { type: image.type })
          return { id, name: fileName, mime: image.type, size: image.size, pendingFile }
        }),
      )
      return found.flatMap((one) => (one.status === 'fulfilled' ? [one.value] : []))
    },
    async attach(text, files) {
      try {
        const images = await Promise.all(
          files.map(async (file) => ({
            id: await uploadCommentImage(artifact, file),
            name: file.name,
          })),
        )
        return joinCommentImages(text, images)
      } catch (error) {
        onError(messageOf(error, sharedTranslator('artifacts')('imageAttachments.uploadFailed')))
        return null
      }
    },
  }
}
