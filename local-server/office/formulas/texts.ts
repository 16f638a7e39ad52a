import { shownNumber } from '../../../shared/text/shown-number'
import { all, isTrue, numberAt } from './given'
import type { Apply } from './given'
import { FormulaFault, NotKnown, numberOf, one, textOf } from './values'

const ofText =
  (change: (text: string, count: number, more: number) => string | number): Apply =>
  (given) => {
    const [text = { value: '' }, count = { value: 1 }, more = { value: 0 }] = given.map((lazy) =>
      one(lazy()),
    )
    return { value: change(textOf(text), numberOf(count), numberOf(more)) }
  }

const asShown: Apply = ([number, pattern]) => {
  const { value } = one(number?.() ?? { value: null })
  const shown = textOf(one(pattern?.() ?? { value: '' }))
  try {
    return { value: shownNumber(shown, value ?? 0) }
  } catch {
    throw new NotKnown()
  }
}

const joined: Apply = (given) => ({ value: all(given).map(textOf).join('') })
const found = (place: number): number => {
  if (place < 0) throw new FormulaFault('#VALUE!')
  return place + 1
}

/** Where a text stands in another one. */
const placeWithin =
  (change: (text: string) => string): Apply =>
  (given) => {
    const [part = '', whole = ''] = given.map((lazy) => change(textOf(one(lazy()))))
    if (/[*?~]/.test(part)) throw new NotKnown()
    return { value: found(whole.indexOf(part, numberAt(given, 2, 1) - 1)) }
  }

const replaced: Apply = (given) => {
  const [text = '', old = '', next = '', nth] = given.map((lazy) => textOf(one(lazy())))
  if (nth !== undefined || old === '') throw new NotKnown()
  return { value: text.replaceAll(old, () => next) }
}

const joinedWith: Apply = ([sign, leavesOut, ...texts]) => {
  const parts = all(texts).map(textOf)
  const kept = isTrue(leavesOut) ? parts.filter(Boolean) : parts
  return { value: kept.join(textOf(one(sign?.() ?? { value: '' }))) }
}

export const TEXTS: readonly (readonly [name: string, apply: Apply])[] = [
  ['CONCAT', joined],
  ['CONCATENATE', joined],
  ['LEFT', ofText((text, length) => text.slice(0, length))],
  ['RIGHT', ofText((text, length) => text.slice(Math.max(0, text.length - length)))],
  ['MID', ofText((text, from, length) => text.slice(from - 1, from - 1 + length))],
  ['TEXT', asShown],
  ['TEXTJOIN', joinedWith],
  ['SUBSTITUTE', replaced],
  ['FIND', placeWithin((text) => text)],
  ['SEARCH', placeWithin((text) => text.toLowerCase())],
  ['LEN', ofText((text) => text.length)],
  ['TRIM', ofText((text) => text.trim().replaceAll(/ +/g, ' '))],
  ['UPPER', ofText((text) => text.toUpperCase())],
  ['LOWER', ofText((text) => text.toLowerCase())],
]
