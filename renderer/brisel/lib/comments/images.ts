/** Pictures travel in the text of a comment, by their names. */
import { asList } from '../../../../shared/json'
import type { Thread } from './thread'

export interface CommentImageRef {
  readonly id: string
  readonly name: string
}

const ID = String.raw`[0-9a-f]{32}\.(?:png|jpg|gif|webp)`
const REFERENCE = new RegExp(String.raw`!\[([^[\]]*)\]\(brisel-image:(${ID})\)`, 'g')
const WHOLE_ID = new RegExp(`^${ID}$`)
const LONGEST_NAME = 80

const labelOf = (name: string): string =>
  name
    .replaceAll(/[[\]()\n\r]/g, ' ')
    .trim()
    .slice(0, LONGEST_NAME) || 'image'

export function joinCommentImages(text: string, images: readonly CommentImageRef[]): string {
  const references = images
    .filter(({ id }) => WHOLE_ID.test(id))
    .map(({ id, name }) => `![${labelOf(name)}](brisel-image:${id})`)
  return [text.trim(), references.join('\n')].filter(Boolean).join('\n\n')
}

export function splitCommentImages(text: string): {
  readonly body: string
  readonly images: readonly CommentImageRef[]
} {
  const found = new Map<string, CommentImageRef>()
  for (const [, name = '', id = ''] of text.matchAll(REFERENCE)) {
    if (!found.has(id)) found.set(id, { id, name })
  }
  if (found.size === 0) return { body: text, images: [] }
  const body = text
    .replaceAll(REFERENCE, '')
    .replaceAll(/\n{3,}/g, '\n\n')
    .trim()
  return { body, images: [...found.values()] }
}

export function threadImageRefs({ text, replies }: Thread): readonly CommentImageRef[] {
  const all = [text, ...replies.map((reply) => reply.text)]
  const images = all.flatMap((said) => splitCommentImages(said).images)
  return images.filter(({ id }, at) => images.findIndex((one) => one.id === id) === at)
}

// --- What may be attached ---------------------------------------------------------------------

export const COMMENT_IMAGE_TYPES: readonly string[] = [
  'image/png',
  'image/jpeg',
  'image/gif',
  'image/webp',
]
export const MOST_IMAGE_BYTES = 5 * 1024 * 1024
const MOST_IMAGES = 4

/** A page may send anything in the place of pictures. */
export const imagesFromPage = (images: unknown): readonly File[] =>
  asList(images)
    .filter(
      (image): image is Blob =>
        image instanceof Blob &&
        COMMENT_IMAGE_TYPES.includes(image.type.toLowerCase()) &&
        image.size > 0 &&
        image.size <= MOST_IMAGE_BYTES,
    )
    .slice(0, MOST_IMAGES)
    .map((image) =>
      image instanceof File ? image : new File([image], 'image', { type: image.type }),
    )
