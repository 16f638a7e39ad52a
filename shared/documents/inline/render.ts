import { escapeHtml } from '../../text/escape-html'
import { statusTone } from '../status'
import { tokenizeInline, type ChipKind, type InlinePiece } from './tokenize'

/** What a chip shows, in the reader's language. */
export type ChipText = (kind: ChipKind, value: string) => string

/** A chip is one piece: the caret passes it, and a deletion takes it whole. */
export function chipHtml(kind: ChipKind, value: string, chipText: ChipText): string {
  const tone = kind === 'status' ? ` doc-tone--${statusTone(value)}` : ''
  const data = escapeHtml(`${kind}:${value}`)
  const look = `class="doc-chip doc-chip--${kind}${tone}"`
  const shown = escapeHtml(chipText(kind, value))
  return `<span contenteditable="false" data-chip="${data}" ${look}>${shown}</span>`
}

function pieceHtml(piece: InlinePiece, chipText: ChipText): string {
  switch (piece.kind) {
    case 'text':
      return escapeHtml(piece.text).replaceAll('\n', '<br>')
    case 'code':
      return `<code>${escapeHtml(piece.text)}</code>`
    case 'chip':
      return chipHtml(piece.chip, piece.value, chipText)
    case 'open': {
      const { tag, href } = piece
      return href === undefined
        ? `<${tag}>`
        : `<a href="${escapeHtml(href)}" target="_blank" rel="noopener noreferrer">`
    }
    case 'close':
      return `</${piece.tag}>`
  }
}

export const inlineHtml = (source: string, chipText: ChipText): string =>
  tokenizeInline(source)
    .map((piece) => pieceHtml(piece, chipText))
    .join('')

/** The text as it is read, without its marks. */
export function inlineText(source: string, chipText: ChipText): string {
  const texts = tokenizeInline(source).map((piece) => {
    if (piece.kind === 'text' || piece.kind === 'code') return piece.text
    return piece.kind === 'chip' ? chipText(piece.chip, piece.value) : ''
  })
  return texts.join('')
}
