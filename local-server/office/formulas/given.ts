/*
 * Reads arguments for the functions. A lazy is called when its helper runs, and again on each
 * further call, so faults of unread arguments don't arise.
 */
import { areaOf, numberOf, one, resultsOf } from './values'
import type { Area, Lazy, Value } from './values'

/** Gets what is given to it unread, since some of it may not count. */
export type Apply = (given: readonly Lazy[]) => Value

export const areaGiven = (lazy: Lazy | undefined): Area => areaOf(lazy?.() ?? { value: null })

export const all = (given: readonly Lazy[]) => given.flatMap((lazy) => resultsOf(lazy()))

export const numberAt = (given: readonly Lazy[], at: number, usual: number) => {
  const lazy = given[at]
  // The usual value replaces only an argument that was left out, not an empty cell.
  return lazy ? numberOf(one(lazy())) : usual
}

export const isTrue = (lazy: Lazy | undefined) => {
  const result = one(lazy?.() ?? { value: false })
  return typeof result.value === 'string' ? Boolean(numberOf(result)) : Boolean(result.value)
}
