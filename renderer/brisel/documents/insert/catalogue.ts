/*
 * Holds the rows of what can be inserted and finds those that fit a query. Rows are joined, put in
 * the order of their groups and given translated names; a query then grades them and sorts the
 * best first. The keys are typed from the English texts, so a row whose key has no English name
 * does not compile, and the same texts are searched at run time.
 */
import englishDocs from '../../../../shared/i18n/locales/en/docs.json'
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'
import type { BlockType } from '../../../../shared/documents/document'
import type { TextKind } from '../editing/turn-into'

type ItemKey = keyof (typeof englishDocs)['insert']['item']
type GroupKey = keyof (typeof englishDocs)['insert']['group']

interface ItemRow {
  readonly key: ItemKey
  readonly type: BlockType | 'ask'
  readonly level?: number
  /** What can be typed in place of choosing it. */
  readonly hint?: string
  readonly group: GroupKey
}

export interface InsertItem extends ItemRow {
  readonly label: string
  readonly groupName: string
}

type TextKindRow = ItemRow & TextKind

export const TEXT_KINDS: readonly TextKindRow[] = [
  { key: 'paragraph', type: 'paragraph', group: 'basic' },
  { key: 'heading1', type: 'heading', level: 1, hint: '#', group: 'basic' },
  { key: 'heading2', type: 'heading', level: 2, hint: '##', group: 'basic' },
  { key: 'heading3', type: 'heading', level: 3, hint: '###', group: 'basic' },
  { key: 'bullet', type: 'bullet', hint: '-', group: 'basic' },
  { key: 'numbered', type: 'numbered', hint: '1.', group: 'basic' },
  { key: 'task', type: 'task', hint: '[]', group: 'basic' },
  { key: 'quote', type: 'quote', hint: '>', group: 'basic' },
  { key: 'callout', type: 'callout', group: 'basic' },
]

const OBJECT_KINDS: readonly ItemRow[] = [
  { key: 'table', type: 'table', group: 'data' },
  { key: 'chart', type: 'chart', group: 'data' },
  { key: 'metrics', type: 'metrics', group: 'data' },
  { key: 'code', type: 'code', hint: '```', group: 'other' },
  { key: 'divider', type: 'divider', hint: '---', group: 'other' },
]
/**
 * Image and ask stand apart from the other rows because each is offered only when the caller
 * allows it.
 */
const IMAGE_ITEM: ItemRow = { key: 'image', type: 'image', group: 'data' }
const ASK_ITEM: ItemRow = { key: 'ask', type: 'ask', group: 'agent' }

export const itemLabel = (key: ItemKey): string =>
  sharedTranslator('docs')(`insert.item.${key}` as PlainTextKey<'docs'>)

/** Each name stands in the menu once. */
const GROUPS: readonly GroupKey[] = ['basic', 'data', 'other', 'agent']

const groupName = (group: GroupKey): string => sharedTranslator('docs')(`insert.group.${group}`)

/** 0 where a word begins with the query, 1 where it stands elsewhere in the text. */
function gradeOf(text: string, query: string): number | null {
  // Only the text is lowered here, so the query must come in lower case. For "Heading 1", "head"
  // and "1" give 0, "ead" gives 1 and "table" gives null.
  const words = text.toLowerCase()
  // The check on the whole text is for queries with a space, such as "heading 1", which no single
  // word can begin with.
  if (words.startsWith(query) || words.split(/\s+/).some((word) => word.startsWith(query))) return 0
  return words.includes(query) ? 1 : null
}

/**
 * Ranks run from 0, the best, to 3: the label gives 0 or 1, the type 2, and the English name 3
 * however well it fits. Null means no match.
 */
function rankOf({ key, type, label }: InsertItem, query: string): number | null {
  const grade = gradeOf(label, query)
  if (grade !== null) return grade
  if (type.includes(query)) return 2
  // Who works in another language may still know the English names.
  return gradeOf(englishDocs.insert.item[key], query) === null ? null : 3
}

/** What can be inserted, the best match of a query first. */
export function insertItemsFor(
  query: string,
  { canAsk, canImage = false }: { readonly canAsk: boolean; readonly canImage?: boolean },
): readonly InsertItem[] {
  // The sort is stable, so rows of one group keep the order in which they are joined. Image is
  // joined after divider but belongs to "data", so it ends up after metrics and before code.
  const rows = [
    ...TEXT_KINDS,
    ...OBJECT_KINDS,
    ...(canImage ? [IMAGE_ITEM] : []),
    ...(canAsk ? [ASK_ITEM] : []),
  ].toSorted((one, other) => GROUPS.indexOf(one.group) - GROUPS.indexOf(other.group))
  const items = rows.map((row) => ({
    ...row,
    label: itemLabel(row.key),
    groupName: groupName(row.group),
  }))
  const wanted = query.trim().toLowerCase()
  // Without a query the groups stay whole. With one, rank decides, and items of one group may
  // stand apart; equal ranks keep the order of the groups.
  if (wanted === '') return items
  return items
    .flatMap((item) => {
      // Rank 0 is the best match and also falsy, so the test must be against null.
      const rank = rankOf(item, wanted)
      return rank === null ? [] : [{ item, rank }]
    })
    .toSorted((a, b) => a.rank - b.rank)
    .map(({ item }) => item)
}
