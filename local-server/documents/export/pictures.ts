import { readFile } from 'node:fs/promises'
import { unescape as decoded } from 'node:querystring'
import type { DocBlock, DocRecord, DocTab } from '../../../shared/documents/document'
import { createBlock } from '../../../shared/documents/new-block'
import { inside } from '../../../node/files'
import { typeOfFile } from '../../../node/http/send-file'
import { isHiddenIn } from '../../reading/peoples-files'
import type { SupportedLocale } from '../../../shared/i18n/locales'
import { asShown } from './as-shown'
import { chartSvg } from './chart-svg'
import { chipTextIn } from './chip-text'

/** Blocks as they are shown, for all that knows no chips and can't draw charts. */
export const drawnBlocks = (tab: DocTab, locale: SupportedLocale): readonly DocBlock[] => {
  const chipText = chipTextIn(locale)
  return tab.blocks.map((block) => {
    if (block.type !== 'chart') return asShown(block, chipText)
    const { id, title, caption } = block
    const drawing = Buffer.from(chartSvg(block, tab, chipText)).toString('base64')
    const image = createBlock('image', { src: `data:image/svg+xml;base64,${drawing}`, alt: title })
    return { ...image, id, ...(caption ? { caption } : {}) }
  })
}

/**
 * The document with its pictures in it, since no file goes along with it: those that lie beside it, and
 * its charts as they are drawn. What can't be read keeps its address.
 */
export async function withPictures(
  document: DocRecord,
  folder: string,
  locale: SupportedLocale,
): Promise<DocRecord> {
  const tabs = document.tabs.map(async (tab) => ({
    ...tab,
    blocks: await Promise.all(drawnBlocks(tab, locale).map((block) => withPicture(block, folder))),
  }))
  return { ...document, tabs: await Promise.all(tabs) }
}

async function withPicture(block: DocBlock, folder: string): Promise<DocBlock> {
  if (block.type !== 'image' || /^[a-z][a-z\d+.-]*:/i.test(block.src)) return block
  const file = await inside(folder, decoded(block.src)).catch(() => null)
  const isOpen = file !== null && !(await isHiddenIn(folder, file))
  const bytes = isOpen ? await readFile(file).catch(() => null) : null
  if (!bytes) return block
  return { ...block, src: `data:${typeOfFile(block.src)};base64,${bytes.toString('base64')}` }
}

/** Markdown stays readable with its pictures below all of its text. */
export function picturesBelow(markdown: string): string {
  const pictures: string[] = []
  const text = markdown.replaceAll(
    /(!\[[^[\]\n]*\])\((data:image\/[^()\s]+)\)/g,
    (_, name: string, address: string) => {
      pictures.push(`[picture-${pictures.length + 1}]: ${address}`)
      return `${name}[picture-${pictures.length}]`
    },
  )
  return pictures.length === 0 ? text : `${text.trimEnd()}\n\n${pictures.join('\n')}\n`
}
