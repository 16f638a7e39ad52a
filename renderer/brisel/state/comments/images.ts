/** Pictures in the comments of one artifact: each is read once. */
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { fetchCommentImage, uploadCommentImage } from '../../api/comment-images'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { joinCommentImages } from '../../lib/comments/images'

export interface CommentPictures {
  readonly load: (id: string) => Promise<Blob>
  /** Puts them into the text that refers to them. Null where one could not be sent. */
  readonly attach: (text: string, files: readonly File[]) => Promise<string | null>
}

export function createCommentPictures(
  artifact: ArtifactRecord,
  onError: (error: string) => void,
): CommentPictures {
  const loaded = new Map<string, Promise<Blob>>()
  return {
    load(id) {
      const known = loaded.get(id) ?? fetchCommentImage(artifact, id)
      loaded.set(id, known)
      // Whoever looks at it later may have more luck.
      known.catch(() => loaded.delete(id))
      return known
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
