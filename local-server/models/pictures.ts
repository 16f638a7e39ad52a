import type { Image } from './model'

export interface Seen {
  readonly text: string
  readonly images?: readonly Image[]
}

/** What a model reads instead. */
const LEFT_OUT = '[A picture belongs here, which you cannot see. Go by the words.]'

export const hasPictures = ({ images = [] }: Seen): boolean => images.length > 0

export const withoutPictures = <One extends Seen>(one: One): One =>
  hasPictures(one) ? { ...one, images: [], text: `${one.text}\n\n${LEFT_OUT}`.trim() } : one
