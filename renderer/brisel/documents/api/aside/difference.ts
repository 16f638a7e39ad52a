import { deepEqualJson } from '../../../../../shared/deep-equal'
import { isRecord, type JsonRecord } from '../../../../../shared/json'

/** What makes one plain value of another. */
export type Difference =
  | { readonly kind: 'none' }
  | { readonly kind: 'whole'; readonly value: unknown }
  | {
      readonly kind: 'fields'
      readonly changed: Readonly<Record<string, Difference>>
      readonly gone: readonly string[]
    }
  | {
      readonly kind: 'items'
      /** Their order, where that changed. */
      readonly ids: readonly string[] | null
      readonly changed: readonly (readonly [id: string, difference: Difference])[]
    }

interface Item extends JsonRecord {
  readonly id: string
}

const NONE = { kind: 'none' } as const

const areItems = (value: unknown): value is readonly Item[] =>
  Array.isArray(value) && value.every((item) => isRecord(item) && typeof item['id'] === 'string')

const byId = (items: readonly Item[]) => new Map(items.map((item) => [item.id, item]))

function betweenItems(former: readonly Item[], next: readonly Item[]): Difference {
  const known = byId(former)
  const isOrdered =
    former.length === next.length && next.every(({ id }, at) => id === former[at]?.id)
  const changed = next.flatMap((item) => {
    const difference = differenceOf(known.get(item.id), item)
    return difference.kind === 'none' ? [] : [[item.id, difference] as const]
  })
  if (isOrdered && changed.length === 0) return NONE
  return { kind: 'items', ids: isOrdered ? null : next.map(({ id }) => id), changed }
}

function betweenRecords(former: JsonRecord, next: JsonRecord): Difference {
  const changed = Object.entries(next).flatMap(([name, value]) => {
    const before = Object.hasOwn(former, name) ? former[name] : undefined
    const difference = differenceOf(before, value)
    return difference.kind === 'none' ? [] : [[name, difference] as const]
  })
  const gone = Object.keys(former).filter((name) => !Object.hasOwn(next, name))
  if (changed.length === 0 && gone.length === 0) return NONE
  return { kind: 'fields', changed: Object.fromEntries(changed), gone }
}

/** Lists are compared by the ids of their items, where these have any. */
export function differenceOf(former: unknown, next: unknown): Difference {
  if (areItems(former) && areItems(next) && byId(next).size === next.length) {
    return betweenItems(former, next)
  }
  if (isRecord(former) && isRecord(next)) return betweenRecords(former, next)
  return deepEqualJson(former, next) ? NONE : { kind: 'whole', value: next }
}

/** The next value. Whatever did not change in it is the very object that it was. */
export function withDifference(former: unknown, difference: Difference): unknown {
  switch (difference.kind) {
    case 'none':
      return former
    case 'whole':
      return difference.value
    case 'fields': {
      const before = isRecord(former) ? former : {}
      const kept = Object.entries(before).filter(([name]) => !difference.gone.includes(name))
      const changed = Object.entries(difference.changed).map(([name, change]) => {
        const value = Object.hasOwn(before, name) ? before[name] : undefined
        return [name, withDifference(value, change)] as const
      })
      return Object.fromEntries([...kept, ...changed])
    }
    case 'items': {
      const items = areItems(former) ? former : []
      const changes = new Map(difference.changed)
      const known = difference.ids && byId(items)
      const ordered = difference.ids?.map((id) => known?.get(id)) ?? items
      return ordered.map((item, at) => {
        const change = changes.get(difference.ids?.[at] ?? item?.id ?? '')
        return change ? withDifference(item, change) : item
      })
    }
  }
}
