import type { Parts } from '../archive'
import { fontStack, withoutSymbolFonts } from '../fonts'
import { attribute, childOf, childrenOf, decodeXml, numberOf, parseXml } from '../xml'

const FONT_NAME = /(\b(?:w:ascii|w:eastAsia|typeface)=")([^"]+)"/g

/**
 * The library names fonts as the file does, without any that stand in for them, and takes signs of
 * symbol fonts for letters. So both are mended in the file's own text.
 */
export function mendFonts(parts: Parts): Parts {
  return new Map(
    [...parts].map(([name, bytes]) => {
      if (!/^word\/(?:theme\/)?[^/]+\.xml$/.test(name)) return [name, bytes]
      const text = decodeXml(bytes)
        .replaceAll(FONT_NAME, (_all, start: string, font: string) => `${start}${fontStack(font)}"`)
        .replaceAll(/(<w:lvlText w:val=")([^"]*)/g, (_all, start: string, sign: string) => {
          return start + withoutSymbolFonts(sign)
        })
      return [name, new TextEncoder().encode(text)]
    }),
  )
}

/**
 * What the library leaves out: paragraphs of some styles, as in lists, stand close together, and their
 * marks are as large as the text.
 */
export function missingStyles(parts: Parts): string {
  const bytes = parts.get('word/styles.xml')
  const root = bytes && parseXml(bytes)
  const close = childrenOf(root, 'style')
    .filter((style) => childOf(style, 'pPr', 'contextualSpacing'))
    .map((style) => {
      const name = attribute(style, 'styleId').replaceAll(/[ .]+/g, '-').toLowerCase()
      const own = `p.docx_${CSS.escape(name)}`
      return `${own}:has(+ ${own}){margin-bottom:0 !important}${own} + ${own}{margin-top:0 !important}`
    })
  const halfPoints = numberOf(childOf(root, 'docDefaults', 'rPrDefault', 'rPr', 'sz'), 'val') || 20
  return `${close.join('')}.docx.paper{font-size:${halfPoints / 2}pt}`
}
