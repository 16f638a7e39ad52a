/*
 * Works out the menu of one block from its type, its neighbours and whether an agent can be asked.
 * The choices are plain data: a leaf carries an action and a parent carries a submenu, and nothing
 * here changes the document itself. Operations name blocks by id, so an index is needed only to
 * find the block and its neighbours.
 */
import type { DocBlock, DocText } from '../../../../shared/documents/document'
import { isTextBlock } from '../../../../shared/documents/document'
import { newDocId } from '../../../../shared/documents/new-block'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { sharedTranslator } from '../../../lib/i18n'
import type { TextKind } from '../editing/turn-into'
import { itemLabel, TEXT_KINDS } from './catalogue'

export const CALLOUT_TONES = ['info', 'success', 'warning', 'danger', 'note'] as const

/** What a choice does: a change, another kind of text, or a question to the agent. */
export type BlockOptionAction =
  | { readonly kind: 'change'; readonly ops: readonly DocOp[] }
  | { readonly kind: 'turn'; readonly into: TextKind }
  | { readonly kind: 'ask' }

export interface BlockOption {
  readonly key: string
  readonly label: string
  readonly danger?: boolean
  readonly action?: BlockOptionAction
  /**
   * The options built here have either an action or a submenu, though the type allows both or
   * neither.
   */
  readonly submenu?: readonly BlockOption[]
}

const change = (...ops: readonly DocOp[]): BlockOptionAction => ({ kind: 'change', ops })

const turnOptions = (): readonly BlockOption[] =>
  TEXT_KINDS.map(({ key, type, level }) => ({
    key,
    label: itemLabel(key),
    action: { kind: 'turn', into: { type, level } },
  }))

const toneOptions = ({ id }: DocText): readonly BlockOption[] =>
  CALLOUT_TONES.map((tone) => ({
    key: tone,
    label: sharedTranslator('docs')(`tone.${tone}`),
    action: change({ op: 'update', id, set: { tone } }),
  }))

/** A copy of a block, under an id of its own and by nobody yet. */
function copyOf(block: DocBlock): DocBlock {
  // `v` and `by` are left out of the copy, and the new id keeps it apart from its source, as
  // operations find blocks by id. The copy is shallow: nested values, such as the rows of a table,
  // are shared with the source.
  const { v: _mark, by: _author, ...content } = block
  return { ...content, id: newDocId() } as DocBlock
}

/** What can be done with a block, in groups that lines part. */
export function blockOptionsItems(
  blocks: readonly DocBlock[],
  index: number,
  canAsk: boolean,
): readonly (readonly BlockOption[])[] {
  const t = sharedTranslator('docs')
  const block = blocks[index]
  // An index outside the list gives no groups at all, not even the one for deleting.
  if (!block) return []
  const { id } = block
  // Index -1 and the index past the end both read as undefined, which is how the first block goes
  // without "up" and the last without "down".
  const [previous, next] = [blocks[index - 1], blocks[index + 1]]
  const move = (key: string, label: string, position: { before: string } | { after: string }) => ({
    key,
    label,
    action: change({ op: 'move', ids: [id], position }),
  })
  const words: readonly BlockOption[] = [
    ...(isTextBlock(block)
      ? [{ key: 'turn', label: t('menu.turnInto'), submenu: turnOptions() }]
      : []),
    ...(block.type === 'callout'
      ? [{ key: 'tone', label: t('menu.calloutColor'), submenu: toneOptions(block) }]
      : []),
    ...(canAsk
      ? [{ key: 'ask', label: t('menu.editWithAgent'), action: { kind: 'ask' } as const }]
      : []),
  ]
  // The copy gets its id when the options are built, not when one is chosen, so one set of options
  // carries one id for it.
  const insert = { op: 'insert', position: { after: id }, blocks: [copyOf(block)] } as const
  const places: readonly BlockOption[] = [
    { key: 'dup', label: t('menu.duplicate'), action: change(insert) },
    ...(previous ? [move('up', t('menu.moveUp'), { before: previous.id })] : []),
    ...(next ? [move('down', t('menu.moveDown'), { after: next.id })] : []),
  ]
  const remove: BlockOption = {
    key: 'del',
    label: t('menu.delete'),
    danger: true,
    action: change({ op: 'delete', target: [id] }),
  }
  // A table has no text kinds and no tone, so without an agent its first group is empty. It is
  // dropped here, and two groups are left.
  return [words, places, [remove]].filter((group) => group.length > 0)
}
