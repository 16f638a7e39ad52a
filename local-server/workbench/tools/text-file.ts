import { orIfMissing, readForeign } from '../../../node/files'

export type TextFile =
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'none' }
  /** Not all of it would come back as it was: a picture, or a text in an old encoding. */
  | { readonly kind: 'other'; readonly text: string }

export async function readTextFile(path: string): Promise<TextFile> {
  const bytes = await orIfMissing(readForeign(path), null)
  if (!bytes) return { kind: 'none' }
  const text = bytes.toString('utf8')
  const isWhole = !bytes.includes(0) && Buffer.from(text).equals(bytes)
  return { kind: isWhole ? 'text' : 'other', text }
}
