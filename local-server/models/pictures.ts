import type { Image, ModelResult } from './model'

interface Seen {
  readonly text: string
  readonly images: readonly Image[]
}

/** What a model reads instead. */
const PICTURE_LEFT_OUT = '[A picture was attached here, which you cannot see.]'
const VIEW_LEFT_OUT = '[A picture belongs here, which you cannot see. Go by the words.]'

export const hasPictures = ({ images }: Seen): boolean => images.length > 0

export const withoutPictures = <One extends Seen>(said: One): One =>
  hasPictures(said)
    ? { ...said, images: [], text: `${said.text}\n\n${PICTURE_LEFT_OUT}`.trim() }
    : said

/** Some providers take no more than five. Null where there are no older ones to leave out. */
export function withNewestPictures<One extends Seen>(said: readonly One[]): readonly One[] | null {
  const newest = said.findLastIndex(hasPictures)
  return said.slice(0, Math.max(0, newest)).some(hasPictures)
    ? said.map((one, at) => (at < newest ? withoutPictures(one) : one))
    : null
}

/** Without what a tool showed. */
export const withoutView = ({ images, ...result }: ModelResult): ModelResult =>
  images ? { ...result, text: `${result.text}\n\n${VIEW_LEFT_OUT}` } : result
