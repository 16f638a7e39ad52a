import type { Parts } from './archive'
import { notShown } from './language'
import { isPictureTooLarge } from './pictures'
import type { Relation } from './relations'
import { attribute, within } from './xml'

/** Those that a browser draws. Others come with a twin of these, or not at all. */
const TYPES: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  webp: 'image/webp',
  svg: 'image/svg+xml',
}

/** Gives the pictures of a deck addresses, each one once. */
export class PictureSource {
  readonly #addresses: Map<string, string>
  readonly #parts: Parts
  readonly #relations: readonly Relation[]
  readonly #maxPixels: number

  constructor(
    parts: Parts,
    relations: readonly Relation[],
    maxPixels: number,
    addresses = new Map<string, string>(),
  ) {
    this.#parts = parts
    this.#relations = relations
    this.#maxPixels = maxPixels
    this.#addresses = addresses
  }

  /** The same pictures as another part of the deck refers to them. */
  for(relations: readonly Relation[]): PictureSource {
    return new PictureSource(this.#parts, relations, this.#maxPixels, this.#addresses)
  }

  /** A picture, or what stands in its place. Null where the file names none. */
  draw(blip: Element | undefined, description: string): HTMLElement | null {
    const address = this.addressOf(blip)
    if (!address) return attribute(blip, 'embed') || attribute(blip, 'link') ? notShown() : null
    return Object.assign(new Image(), { src: address, alt: description })
  }

  addressOf(blip: Element | undefined): string {
    const [drawn] = within(blip, 'svgBlip')
    return this.#address(attribute(drawn, 'embed')) || this.#address(attribute(blip, 'embed'))
  }

  #address(id: string): string {
    const path = this.#relations.find(
      (relation) => relation.id === id && !relation.isOutside,
    )?.target
    const bytes = path && this.#parts.get(path)
    const type = TYPES[path?.split('.').at(-1)?.toLowerCase() ?? '']
    if (!path || !bytes || !type || isPictureTooLarge(bytes, this.#maxPixels)) return ''
    const known = this.#addresses.get(path)
    if (known) return known
    const address = URL.createObjectURL(new Blob([bytes], { type }))
    this.#addresses.set(path, address)
    return address
  }
}
