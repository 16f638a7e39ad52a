import { strFromU8, unzipSync } from 'fflate'
import { sheetsText } from './sheets'
import { decodeEntities } from './xml'

/** Small files can unpack to more than a machine holds. */
const MOST_UNPACKED_BYTES = 128 * 1024 * 1024

/** The text of a document, a workbook or slides, or null for another kind of package. */
export function readPackage(bytes: Buffer): string | null {
  let room = MOST_UNPACKED_BYTES
  // No part is unpacked past the size that it names.
  const parts = unzipSync(bytes, {
    filter: ({ name, originalSize }) => {
      if (!/\.(xml|rels)$|^mimetype$/.test(name)) return false
      room -= originalSize
      if (room < 0) throw new Error('This file unpacks to too much.')
      return true
    },
  })
  const part = (name: string) => (parts[name] ? strFromU8(parts[name]) : null)
  const written = part('word/document.xml')
  if (written !== null) return officeText(written)
  const slides = Object.keys(parts)
    .map((name) => Number(/^ppt\/slides\/slide(\d+)\.xml$/.exec(name)?.[1]))
    .filter((number) => number > 0)
    .toSorted((a, b) => a - b)
  if (slides.length > 0) {
    const textOf = (number: number) => officeText(part(`ppt/slides/slide${number}.xml`) ?? '')
    return slides.map((number) => `[Slide ${number}]\n${textOf(number)}`).join('\n\n')
  }
  if (part('xl/workbook.xml') !== null) return sheetsText((path) => part(path) ?? '')
  return part('mimetype')?.includes('opendocument') ? openText(part('content.xml') ?? '') : null
}

/**
 * Runs of text, and what stands between them. Deleted text is in elements of another name. No pattern
 * reads on past the next "<": a file of nothing else would take it for ever.
 */
const OFFICE_MARKS =
  /<(?:w|a):t(?: [^<>]*)?>([^<]*)<|<w:tab\/>|<(?:w:br|a:br|w:cr)\b[^<>]*>|<\/(?:w|a):p>(\s*<\/(?:w|a):(?:tc|txBody)>)?|<\/(?:w|a):tr>/g

const officeText = (xml: string) =>
  [...xml.matchAll(OFFICE_MARKS)]
    .map(([mark, text, endOfCell]) => {
      if (text !== undefined) return decodeEntities(text)
      return mark.startsWith('<w:tab') || endOfCell?.includes(':tc') ? '\t' : '\n'
    })
    .join('')
    .trim()

const openText = (xml: string) =>
  decodeEntities(
    xml
      .slice(xml.indexOf('<office:body'))
      .replaceAll(/<text:tab\/>|<\/text:p>\s*<\/table:table-cell>/g, '\t')
      .replaceAll(/<text:line-break\/>|<\/text:(?:p|h)>|<\/table:table-row>/g, '\n')
      .replaceAll(/<text:s\b[^<>]*>/g, ' ')
      .replaceAll(/<[^<>]*>/g, ''),
  ).trim()
