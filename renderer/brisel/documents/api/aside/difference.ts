import { deepEqualJson } from '../../../../../shared/deep-equal'
import { asRecord, isRecord, type JsonRecord } from '../../../../../shared/json'
import { commonEnds } from '../../../../lib/common-ends'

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
      /** Where others stand now, or in another order: in place of so many, those of these ids. */
      readonly moved: {
        readonly at: number
        readonly gone: number
        readonly ids: readonly string[]
      } | null
      /** By their new places. */
      readonly changed: readonly (readonly [at: number, difference: Difference])[]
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
  const changed = next.flatMap((item, at) => {
    const difference = differenceOf(known.get(item.id), item)
    return difference.kind === 'none' ? [] : [[at, difference] as const]
  })
  const { start, end } = commonEnds(former, next, (one, other) => one.id === other.id)
  const gone = former.length - start - end
  const ids = next.slice(start, next.length - end).map(({ id }) => id)
  const isOrdered = gone === 0 && ids.length === 0
  if (isOrdered && changed.length === 0) return NONE
  return { kind: 'items', moved: isOrdered ? null : { at: start, gone, ids }, changed }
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
      const before = asRecord(former)
      const kept = Object.entries(before).filter(([name]) => !difference.gone.includes(name))
      const changed = Object.entries(difference.changed).map(([name, change]) => {
        const value = Object.hasOwn(before, name) ? before[name] : undefined
        return [name, withDifference(value, change)] as const
      })
      return Object.fromEntries([...kept, ...changed])
    }
    case 'items': {
      const before = former as readonly Item[]
      const { at, gone, ids } = difference.moved ?? { at: 0, gone: 0, ids: [] }
      const known = byId(before.slice(at, at + gone))
      const moved = ids.map((id) => known.get(id))
      const items: unknown[] = [...before.slice(0, at), ...moved, ...before.slice(at + gone)]
      for (const [at, change] of difference.changed) items[at] = withDifference(items[at], change)
      return items
    }
  }
}
