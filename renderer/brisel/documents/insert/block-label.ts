/*
 * Builds the name of a block from its translated kind and its own words. The words are folded into
 * one line and cut to a set length. Where there are none, a text block gets a label that says it
 * is empty, and another block just its kind.
 */
import type { DocBlock } from '../../../../shared/documents/document'
import { isTextBlock, unknownBlock } from '../../../../shared/documents/document'
import { cut } from '../../../lib/cut'
import { sharedTranslator } from '../../../lib/i18n'
import { blockPlainText } from '../model/block-text'

const LONGEST = 40

const KINDS = {
  paragraph: 'paragraph',
  heading: 'heading',
  bullet: 'listItem',
  numbered: 'listItem',
  task: 'task',
  quote: 'quote',
  callout: 'callout',
} as const

function kindOf(block: DocBlock) {
  if (isTextBlock(block)) return KINDS[block.type]
  switch (block.type) {
    case 'table':
    case 'chart':
    case 'metrics':
    case 'code':
    case 'image':
    case 'divider':
    case 'pending':
      return block.type
    default:
      return unknownBlock(block, 'other')
  }
}

/**
 * A block with no level, or with level 0, counts as 2, so the translator has a number to fill in.
 */
const levelOf = (block: DocBlock): number => ('level' in block && block.level) || 2

/** What a block is called for those who hear the page. */
export function blockLabel(block: DocBlock): string {
  const t = sharedTranslator('docs')
  const level = levelOf(block)
  const isNamed = isTextBlock(block) || block.type === 'pending'
  // A chart gives its bare title, since blockPlainText would put "Chart: " before it and the kind
  // would be heard twice. Tables, metrics, code, images and dividers give no words.
  const named = block.type === 'chart' ? block.title : isNamed ? blockPlainText(block) : ''
  const words = named.replaceAll(/\s+/g, ' ').trim()
  const kind = t(`block.kind.${kindOf(block)}`, { level })
  if (words !== '') return t('block.named', { kind, words: cut(words, LONGEST) })
  return isTextBlock(block) ? t(`block.empty.${KINDS[block.type]}`, { level }) : kind
}
