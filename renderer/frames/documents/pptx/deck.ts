/*
 * Reads a presentation into a Deck, which holds the size in pixels and the paths of the slides in
 * order, and then turns such a path into a Slide. The Deck has to be read first, since slideReader
 * works from it. A slide finds what it inherits along a chain of relations: from the slide to its
 * layout, from there to the master, and from the master to the theme. Parts met along that chain
 * are kept for as long as the reader lives, while the slide itself is parsed anew on each call.
 */
import type { Parts } from '../archive'
import { readThemeColours } from '../colours'
import type { DrawingColours } from '../drawing-colours'
import { Refusal } from '../refusal'
import { mainPart, relationsOf, type Relation } from '../relations'
import { attribute, childOf, childrenOf, numberOf, parseXml } from '../xml'

/** Lengths in drawings are counted in these. */
const UNITS_A_PIXEL = 9525
export const toPixels = (units: number): number => units / UNITS_A_PIXEL

/** A part with what it refers to: a slide, its layout or their master. */
export interface Sheet {
  readonly root: Element
  readonly relations: readonly Relation[]
}

/** What a slide inherits: everything that it does not say itself. */
export interface Slide extends Sheet {
  readonly layout: Sheet | undefined
  readonly master: Sheet | undefined
  readonly theme: Theme
  readonly deck: Deck
}

export interface Theme extends DrawingColours {
  readonly fonts: { readonly major: string; readonly minor: string }
  /** The fills, lines and grounds that shapes name by number. */
  readonly formats: Element | undefined
}

export interface Deck {
  readonly parts: Parts
  readonly width: number
  readonly height: number
  readonly slides: readonly string[]
  readonly defaultText: Element | undefined
}

/**
 * In drawing units, as in the file, so it still goes through toPixels: 12,192,000 / 9525 is 1280
 * pixels and 6,858,000 / 9525 is 720.
 */
const USUAL = { width: 12_192_000, height: 6_858_000 }

export function readDeck(parts: Parts): Deck {
  const path = mainPart(parts, 'ppt/presentation.xml')
  const bytes = parts.get(path)
  if (!bytes) throw new Refusal('parse-failed', undefined, 'no presentation')
  const root = parseXml(bytes)
  const relations = relationsOf(parts, path)
  const size = childOf(root, 'sldSz')
  return {
    parts,
    width: toPixels(numberOf(size, 'cx') || USUAL.width),
    height: toPixels(numberOf(size, 'cy') || USUAL.height),
    slides: childrenOf(childOf(root, 'sldIdLst')).flatMap((slide) => {
      // The reference to the part is the attribute with a prefix, whatever that prefix is; the
      // plain id beside it would match no relation. A slide whose relation or part is absent is
      // left out, so the list may be shorter than the one in the file.
      const id = [...slide.attributes].find(({ name }) => name.includes(':'))?.value
      const target = relations.find((relation) => relation.id === id)?.target ?? ''
      return parts.has(target) ? [target] : []
    }),
    defaultText: childOf(root, 'defaultTextStyle'),
  }
}

function readSheet(parts: Parts, path: string | undefined): Sheet | undefined {
  const bytes = parts.get(path ?? '')
  return bytes && path ? { root: parseXml(bytes), relations: relationsOf(parts, path) } : undefined
}

const targetOf = (sheet: Sheet | undefined, type: string): string | undefined =>
  sheet?.relations.find((relation) => relation.type === type)?.target

const typefaceOf = (scheme: Element | undefined, kind: string): string =>
  attribute(childOf(scheme, kind, 'latin'), 'typeface')

export function readTheme(root: Element | undefined, names: Theme['names']): Theme {
  const elements = childOf(root, 'themeElements')
  const fonts = childOf(elements, 'fontScheme')
  return {
    colours: readThemeColours(root),
    names,
    fonts: { major: typefaceOf(fonts, 'majorFont'), minor: typefaceOf(fonts, 'minorFont') },
    formats: childOf(elements, 'fmtScheme'),
  }
}

/** Layouts, masters and themes are shared by many slides, and read once. */
export function slideReader(deck: Deck): (path: string) => Slide {
  const sheets = new Map<string, Sheet | undefined>()
  const shared = (path: string | undefined): Sheet | undefined => {
    if (!path) return undefined
    // Asking with has, and not for the value, also remembers a part that is absent, so that it is
    // not looked for again.
    if (!sheets.has(path)) sheets.set(path, readSheet(deck.parts, path))
    return sheets.get(path)
  }
  return (path) => {
    const slide = readSheet(deck.parts, path)
    if (!slide) throw new Refusal('parse-failed', undefined, `no ${path}`)
    const layout = shared(targetOf(slide, 'slideLayout'))
    const master = shared(targetOf(layout, 'slideMaster'))
    // The first mapping found is taken whole and not merged with the others. As a slide may
    // override it, the theme is put together for each slide, though its part is parsed once.
    const map =
      childOf(slide.root, 'clrMapOvr', 'overrideClrMapping') ??
      childOf(layout?.root, 'clrMapOvr', 'overrideClrMapping') ??
      childOf(master?.root, 'clrMap')
    const names = new Map(Array.from(map?.attributes ?? [], ({ name, value }) => [name, value]))
    return {
      ...slide,
      layout,
      master,
      deck,
      theme: readTheme(shared(targetOf(master, 'theme'))?.root, names),
    }
  }
}
