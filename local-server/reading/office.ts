import { strFromU8, unzipSync } from 'fflate'
import { readMarkedText } from './marked-text'
import { sheetsText } from './sheets'
import { wordText } from './word'
import { decodeEntities } from './xml'

/** Small files can unpack to more than a machine holds. */
const MOST_UNPACKED_BYTES = 128 * 1024 * 1024

/** @throws for a package that holds too much */
export function unpack(bytes: Uint8Array, isWanted: (name: string) => boolean) {
  let room = MOST_UNPACKED_BYTES
  // No part is unpacked past the size that it names.
  return unzipSync(bytes, {
    filter: ({ name, originalSize }) => {
      if (!isWanted(name)) return false
      room -= originalSize
      if (room < 0) throw new Error('This file unpacks to too much.')
      return true
    },
  })
}

/** The text of a document, a workbook or slides, or null for another kind of package. */
export function readPackage(bytes: Buffer): string | null {
  const parts = unpack(bytes, (name) => /\.(xml|rels)$|^mimetype$/.test(name))
  const part = (name: string) => (parts[name] ? strFromU8(parts[name]) : null)
  const text = (name: string) => part(name) ?? ''
  if (part('word/document.xml') !== null) return wordText(text)
  const slides = Object.keys(parts)
    .map((name) => Number(/^ppt\/slides\/slide(\d+)\.xml$/.exec(name)?.[1]))
    .filter((number) => number > 0)
    .toSorted((a, b) => a - b)
  if (slides.length > 0) {
    const textOf = (number: number) => slideText(text(`ppt/slides/slide${number}.xml`))
    return slides.map((number) => `[Slide ${number}]\n${textOf(number)}`).join('\n\n')
  }
  if (part('xl/workbook.xml') !== null) return sheetsText(text)
  return part('mimetype')?.includes('opendocument') ? openText(text('content.xml')) : null
}

const slideText = (xml: string) =>
  readMarkedText(xml, {
    linkOf: () => '',
    written({ runs, level }) {
      const text = runs.map((run) => run.text).join('')
      return { text: level > 0 ? `${'  '.repeat(level)}- ${text}` : text }
    },
  })
    .map(({ text }) => text.trimEnd())
    .join('\n')

const openText = (xml: string) =>
  decodeEntities(
    xml
      .slice(xml.indexOf('<office:body'))
      .replaceAll(/<text:tab\/>|<\/text:p>\s*<\/table:table-cell>/g, '\t')
      .replaceAll(/<text:line-break\/>|<\/text:(?:p|h)>|<\/table:table-row>/g, '\n')
      .replaceAll(/<text:s\b[^<>]*>/g, ' ')
      .replaceAll(/<[^<>]*>/g, ''),
  ).trim()
