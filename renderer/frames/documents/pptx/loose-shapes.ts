import type { Parts } from '../archive'
import type { PictureSource } from '../picture-source'
import { relationsOf } from '../relations'
import { parseXml } from '../xml'
import { readTheme, type Theme } from './deck'
import type { Surroundings } from './shapes'

const NAMES = new Map([
  ['tx1', 'dk1'],
  ['bg1', 'lt1'],
  ['tx2', 'dk2'],
  ['bg2', 'lt2'],
])

/** Of a letter or a sheet, which name its colours in one way. */
export function themeOf(parts: Parts): Theme {
  const [, bytes] = [...parts].find(([name]) => /^\w+\/theme\/[^/]+\.xml$/.test(name)) ?? []
  return readTheme(bytes && parseXml(bytes), NAMES)
}

/**
 * What shapes need that lie on no slide, and inherit nothing.
 * @param path of the part that they stand in
 */
export function looseSurroundings(
  root: Element,
  path: string,
  theme: Theme,
  { parts, pictures }: { readonly parts: Parts; readonly pictures: PictureSource },
): Surroundings {
  const relations = relationsOf(parts, path)
  const deck = { parts, width: 0, height: 0, slides: [], defaultText: undefined }
  return {
    slide: { root, relations, layout: undefined, master: undefined, theme, deck },
    paints: { theme, pictures: pictures.for(relations) },
    isBehind: false,
  }
}
