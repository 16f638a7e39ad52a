import { strFromU8, unzipSync } from 'fflate'
import { openChecksums } from '../checksums'
import type { DocumentText } from '../document-text'
import { mainPartOf } from './links'
import { openText } from './open-document'
import { slidesText } from './slides'
import { workbookText } from './sheets-around'
import { wordText } from './word'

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

/** What a document, a workbook or slides say, or null for another kind of package. */
export function openPackage(bytes: Uint8Array): DocumentText | null {
  const parts = unpack(bytes, (name) => /\.(xml|rels)$|^mimetype$/.test(name))
  const isSound = openChecksums(bytes)
  const part = (name: string) => {
    const content = parts[name]
    if (!content) return ''
    if (!isSound(name, content)) throw new Error(`${name} is damaged.`)
    return strFromU8(content)
  }
  const main = mainPartOf(part, '')
  if (parts['word/document.xml'] ?? main.startsWith('word/')) return wordText(part)
  if (main.startsWith('ppt/')) return slidesText(part, main)
  if (parts['xl/workbook.xml']) return workbookText(part)
  return part('mimetype').includes('opendocument') ? openText(part) : null
}

/** What the agent wrote into such a file, or would have. */
export const readPackage = (bytes: Uint8Array): string | null => openPackage(bytes)?.text ?? null
