import { asList, asRecord, asText, recordsOf, textOf } from '../../shared/json'
import type { JsonRecord } from '../../shared/json'

/** A piece of a page's own text, with its place from the lower left corner. */
export interface PlacedText {
  readonly str: string
  readonly transform: readonly number[]
  readonly height: number
}

interface Answer {
  readonly text: string
  readonly isBox: boolean
  readonly left: number
  readonly bottom: number
  readonly top: number
}

/** What a person chose is known by a name that they never saw. */
function chosen({ fieldValue, options }: JsonRecord): string {
  const shown = new Map(
    recordsOf(options).map(({ exportValue, displayValue }) => [exportValue, asText(displayValue)]),
  )
  const values = Array.isArray(fieldValue) ? asList(fieldValue) : [fieldValue]
  return values
    .map((value) => shown.get(value) ?? textOf(value))
    .filter((value) => value !== '')
    .join(', ')
}

function answerText(annotation: JsonRecord): string {
  const { subtype, fieldType, fieldValue, contentsObj } = annotation
  if (subtype === 'Widget') {
    if (annotation['checkBox'] === true) {
      return fieldValue === annotation['exportValue'] ? '[x]' : '[ ]'
    }
    if (annotation['radioButton'] === true) {
      return fieldValue === annotation['buttonValue'] ? '[x]' : '[ ]'
    }
    const value = fieldType === 'Tx' || fieldType === 'Ch' ? chosen(annotation).trim() : ''
    return value === '' ? '' : `[Filled in: ${value}]`
  }
  const said = asText(asRecord(contentsObj)['str']).trim()
  if (said === '' || subtype === 'Link' || subtype === 'Popup') return ''
  return subtype === 'FreeText' ? `[Written on it: ${said}]` : `[Comment: ${said}]`
}

function answerOf(annotation: JsonRecord): readonly Answer[] {
  const text = answerText(annotation)
  const [left = 0, bottom = 0, , top = 0] = asList(annotation['rect']).map(Number)
  return text === '' ? [] : [{ text, isBox: text.length === '[x]'.length, left, bottom, top }]
}

/** The text that an answer belongs to: that beside it, or else the nearest one above. */
function neighbour(items: readonly PlacedText[], answer: Answer) {
  const places = items.flatMap(({ str, transform, height }, at) => {
    const [left = 0, bottom = 0] = transform.slice(4)
    return str.trim() === '' ? [] : [{ at, left, middle: bottom + height / 3 }]
  })
  const beside = places.filter(
    ({ middle }) => middle >= answer.bottom - 1 && middle <= answer.top + 1,
  )
  const before = beside
    .filter(({ left }) => left <= answer.left)
    .toSorted((a, b) => b.left - a.left)
  const behind = beside.filter(({ left }) => left > answer.left).toSorted((a, b) => a.left - b.left)
  if (answer.isBox && behind[0]) return { at: behind[0].at, isBefore: true }
  if (before[0]) return { at: before[0].at, isBefore: false }
  const above = places
    .filter(({ middle }) => middle > answer.top)
    .toSorted((a, b) => a.middle - b.middle || b.at - a.at)
  if (above[0]) return { at: above[0].at, isBefore: false }
  return { at: items.length - 1, isBefore: false }
}

/** What a person filled in or noted on a page, before or behind the pieces of its text, by their number. */
export function answersAmong(items: readonly PlacedText[], annotations: readonly unknown[]) {
  const before = new Map<number, string>()
  const behind = new Map<number, string>()
  const answers = recordsOf(annotations)
    .flatMap(answerOf)
    .toSorted((a, b) => b.top - a.top || a.left - b.left)
  for (const answer of answers) {
    const { at, isBefore } = neighbour(items, answer)
    if (isBefore) before.set(at, `${before.get(at) ?? ''}${answer.text} `)
    else behind.set(at, `${behind.get(at) ?? ''} ${answer.text}`)
  }
  return { before, behind }
}
