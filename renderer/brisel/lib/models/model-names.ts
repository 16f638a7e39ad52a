/** What models are called, who makes them, and in which order they stand. */
import type { JsonRecord } from '../../../../shared/json'
import type { ProviderType } from '../../../../shared/model-providers'
import type { ModelCatalog } from './model-catalog'

/** Sends each message to the model that the account has for it. */
export const MODEL_ROUTER_ID = 'model-router'
/** The maker's own hosted model. */
export const HOUSE_MODEL_ID = 'verdile_ruv'

/**
 * Only the first character changes, so "k2" becomes "K2" while "4o" and an empty text stay as they
 * are.
 */
export const capitalize = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

/** The name that people know a model by, from its id. */
export function modelDisplayName(id: string): string {
  // The date of a version says nothing to people; a short number belongs to the name.
  const [maker = '', ...parts] = id.replace(/-\d{6,}$/, '').split('-')
  const [first = '', ...rest] = parts.map(capitalize)
  // An id with no dash left has nothing to arrange and comes back as it is, so "o3" stays "o3" and
  // an empty id stays empty.
  if (parts.length === 0) return maker
  switch (maker) {
    case 'claude':
      // What follows the first word is read as a version and joined with dots: sonnet, 4 and 5
      // give "Claude Sonnet 4.5". The filter drops an empty version, which would otherwise leave a
      // space at the end.
      return [`Claude ${first}`, rest.join('.')].filter(Boolean).join(' ')
    case 'gpt':
      // A number hangs on with a dash and a word with a space, so "gpt-5" gives "GPT-5" and
      // "gpt-oss-120b" gives "GPT Oss 120b".
      return [/^\d/.test(first) ? `GPT-${first}` : `GPT ${first}`, ...rest].join(' ')
    case 'gemini':
      return ['Gemini', first, ...rest].join(' ')
    default:
      return [maker, first, ...rest].join(' ')
  }
}

/**
 * The own-property check keeps an id such as "constructor" from finding an inherited member
 * instead of a label. An empty label counts as none and falls back to the name made from the id.
 */
export const modelLabel = (id: string, labels: ModelCatalog['modelLabels'] = {}): string =>
  (Object.hasOwn(labels, id) && labels[id]) || modelDisplayName(id)

// --- Families -------------------------------------------------------------------------------

type Families = ModelCatalog['modelFamilies']

/** The newest of a model's family, unless it is that one itself. */
const headOf = (id: string, families: Families): string | null => {
  const head = Object.hasOwn(families, id) ? families[id] : undefined
  return head && head !== id ? head : null
}

/** Each family together, behind its newest model. */
export function modelFamilyOrder(
  ids: readonly string[],
  families: Families = {},
): readonly string[] {
  const ordered = new Set<string>()
  // Puts an id down and then, by calling itself, the listed members that name it as their head.
  // The check for ids already placed also ends the recursion where families name each other in a
  // circle.
  const add = (id: string): void => {
    if (ordered.has(id)) return
    ordered.add(id)
    for (const member of ids) if (headOf(member, families) === id) add(member)
  }
  // A member whose head is listed waits until that head brings it along. With a1 naming a2, the
  // list a1, b, a2 skips a1, places b, then places a2 with a1 behind it.
  for (const id of ids) {
    const head = headOf(id, families)
    if (head === null || !ids.includes(head)) add(id)
  }
  // Families that only name each other have no newest one to stand behind.
  for (const id of ids) add(id)
  return [...ordered]
}

/** The models that stand before older ones of their family. */
export function latestFamilyHeads(
  ids: readonly string[],
  families: Families = {},
): ReadonlySet<string> {
  const heads = ids.flatMap((id) => headOf(id, families) ?? [])
  // A head counts if it names itself and is in the list. Two models that name each other yield
  // none, and neither does a head without an older member listed.
  return new Set(heads.filter((head) => families[head] === head && ids.includes(head)))
}

// --- Makers and groups ----------------------------------------------------------------------

interface Maker {
  readonly key: string
  readonly name: string
  /**
   * Tested against lower-case text with spaces for separators, so a pattern must be in lower case.
   * A global flag would make test() remember its position between calls.
   */
  readonly words: RegExp
}

export const MODEL_MAKERS = [
  { key: 'verdile', name: 'Verdile', words: /\bverdile\b/ },
  { key: 'openai', name: 'OpenAI', words: /\b(?:gpt|codex|chatgpt|openai|o\d)\b/ },
  { key: 'anthropic', name: 'Anthropic', words: /\b(?:claude|opus|sonnet|haiku|fable)\b/ },
  { key: 'google', name: 'Google', words: /\b(?:gemini|gemma)\b/ },
  { key: 'xai', name: 'xAI', words: /\bgrok\b/ },
  { key: 'moonshot', name: 'Moonshot', words: /\bkimi\b/ },
  { key: 'alibaba', name: 'Alibaba', words: /\b(?:qwen\d?|qwq)\b/ },
  { key: 'deepseek', name: 'DeepSeek', words: /\bdeepseek\b/ },
  { key: 'zai', name: 'Z.ai', words: /\bglm\b/ },
  {
    key: 'mistral',
    name: 'Mistral',
    words: /\b(?:mistral|codestral|devstral|magistral|pixtral)\b/,
  },
  { key: 'meta', name: 'Meta', words: /\b(?:llama|muse)\b/ },
] as const satisfies readonly Maker[]

export type ModelMakerKey = (typeof MODEL_MAKERS)[number]['key'] | 'other'
export interface ModelMaker {
  readonly key: ModelMakerKey
  readonly name: string
}

const OTHER_MAKER: ModelMaker = { key: 'other', name: 'Other' }

export function modelMakerOf(id: string, label = ''): ModelMaker {
  // An underscore counts as part of a word in a pattern, so without the replacement "verdile_ruv"
  // would not match the word "verdile". The word boundaries also keep "solo3" from matching as
  // "o3".
  const text = `${id} ${label}`.toLowerCase().replace(/[_\-./]/g, ' ')
  return MODEL_MAKERS.find(({ words }) => words.test(text)) ?? OTHER_MAKER
}

/**
 * Groups are shown in this order. The last must stay in sixth place, because modelGroupOf takes
 * its fallback by position.
 */
export const MODEL_GROUPS = [
  { key: 'verdile', name: 'Verdile', makers: ['verdile'] },
  { key: 'anthropic', name: 'Anthropic', makers: ['anthropic'] },
  { key: 'openai', name: 'OpenAI', makers: ['openai'] },
  { key: 'google', name: 'Google', makers: ['google'] },
  {
    key: 'open-weight',
    name: 'Open Weight',
    makers: ['moonshot', 'alibaba', 'deepseek', 'zai', 'mistral'],
  },
  { key: 'other', name: 'Other', makers: ['xai', 'meta', 'other'] },
] as const satisfies readonly {
  readonly key: string
  readonly name: string
  readonly makers: readonly ModelMakerKey[]
}[]

export type ModelGroupKey = (typeof MODEL_GROUPS)[number]['key']

/** Who serves a model can say more than its name. */
const PROVIDER_GROUPS = {
  anthropic: 'anthropic',
  openai: 'openai',
  gemini: 'google',
  fireworks: 'open-weight',
  moonshot: 'open-weight',
  meta: 'other',
} as const satisfies Readonly<Record<OneMaker, ModelGroupKey>> & JsonRecord
/**
 * The two types left out have no fixed group, so their rows are sorted by maker. Any other type
 * added to ProviderType fails the type check until it has an entry above.
 */
type OneMaker = Exclude<ProviderType, 'quorl-cloud' | 'openai-compatible'>
const GROUP_OF_PROVIDER: ReadonlyMap<string, ModelGroupKey> = new Map(
  Object.entries(PROVIDER_GROUPS),
)

interface GroupedRow {
  readonly value: string
  readonly label: string
  readonly maker?: string
  readonly provider?: string
}

/**
 * The house model comes first, then the provider, and the maker decides last. So "my-claude"
 * served by openai stands under OpenAI, while "verdile_ruv" from the same provider stays under
 * Verdile.
 */
export function modelGroupOf({
  value,
  label,
  maker,
  provider = '',
}: GroupedRow): (typeof MODEL_GROUPS)[number] {
  const made = maker ?? modelMakerOf(value, label).key
  const isHouse = value === HOUSE_MODEL_ID || made === 'verdile'
  const key = isHouse ? 'verdile' : GROUP_OF_PROVIDER.get(provider)
  const isMakers = ({ makers }: { readonly makers: readonly string[] }) => makers.includes(made)
  const [, , , , , other] = MODEL_GROUPS
  // A maker passed in is a free string and may belong to no group, in which case the row lands in
  // the last one.
  return MODEL_GROUPS.find((group) => (key ? group.key === key : isMakers(group))) ?? other
}

export interface ModelRowGroup<Row> {
  readonly key: ModelGroupKey
  readonly name: string
  readonly items: readonly Row[]
}

/**
 * Empty places in the input are skipped, groups without rows are left out, and rows keep their
 * given order within a group.
 */
export function groupModelRows<Row extends GroupedRow>(
  rows: readonly (Row | null | undefined)[],
): readonly ModelRowGroup<Row>[] {
  const grouped = rows.flatMap((row) => (row ? [{ row, group: modelGroupOf(row).key }] : []))
  return MODEL_GROUPS.flatMap(({ key, name }) => {
    const items = grouped.filter(({ group }) => group === key).map(({ row }) => row)
    return items.length > 0 ? [{ key, name, items }] : []
  })
}
