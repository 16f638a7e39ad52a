/*
 * Leads from a function's name to the code that works it out. An entry gets its arguments as
 * unread lazies, calls those it needs and returns a value, in many cases with the format of what
 * it read. Small factories such as ofNumbers and ofOne turn plain arithmetic into entries.
 * Conditional counts and lookups share conditionOf, so wildcards and nearly equal numbers are
 * treated alike in both. A FormulaFault carries an error of the sheet, which IFERROR can replace,
 * while NotKnown is thrown for forms that aren't worked out here.
 */
import {
  FormulaFault,
  inDigits,
  isAlike,
  isDateFormat,
  NotKnown,
  numberOf,
  one,
  resultsOf,
  sharedFormat,
  textOf,
} from './values'
import type { Area, Lazy, Result, Value } from './values'
import { typedCells } from '../amounts'
import { DAY_MS, FIRST_DAY } from './days'
import { all, areaGiven, isTrue, numberAt } from './given'
import type { Apply } from './given'
import { PLANS_AND_LOANS } from './plans-and-loans'
import { TEXTS } from './texts'

const numeric = (results: readonly Result[]) =>
  results.filter(({ value }) => typeof value === 'number')

/** Of cells only the numbers. What is given itself has to be one, or is a fault: programs overlook no text there. */
const numbersIn = (given: Value): readonly Result[] =>
  'results' in given ? numeric(given.results) : [{ ...given, value: numberOf(given) }]

/** Counts with the numbers among its cells, and keeps their unit. */
const ofNumbers =
  (count: (numbers: readonly number[]) => number, keepsDays = false): Apply =>
  (given) => {
    const results = given.flatMap((lazy) => numbersIn(lazy()))
    const format = sharedFormat(results)
    // A sum or an average of dates would be shown as some odd day, so a date format is dropped.
    // MIN and MAX give back one of the dates themselves and ask to keep it.
    const isLost = format !== undefined && isDateFormat(format) && !keepsDays
    return { value: count(results.map(numberOf)), format: isLost ? undefined : format }
  }

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)

/**
 * No numbers at all is a fault here, unlike in sum, which gives 0. The median relies on this too.
 */
function average(numbers: readonly number[]): number {
  if (numbers.length === 0) throw new FormulaFault('#DIV/0!')
  return sum(numbers) / numbers.length
}

/**
 * Goes pair by pair, since spreading a very long column into Math.min can exceed the limit on
 * arguments. It starts from the first number, because starting from 0 would win over positive
 * ones. Without numbers it gives 0.
 */
const least = (numbers: readonly number[]) =>
  numbers.reduce((found, number) => Math.min(found, number), numbers[0] ?? 0)
const most = (numbers: readonly number[]) =>
  numbers.reduce((found, number) => Math.max(found, number), numbers[0] ?? 0)

function median(numbers: readonly number[]): number {
  const sorted = numbers.toSorted((a, b) => a - b)
  const half = sorted.length / 2
  // Takes the middle one or two. Of 3 numbers half is 1.5, so slice(1, 2) leaves one; of 4 it is
  // 2, so slice(1, 3) leaves two to average. Of none, the empty slice makes average throw.
  return average(sorted.slice(Math.ceil(half) - 1, Math.floor(half) + 1))
}

/** Of one number, with others that say how. The first keeps its unit. */
const ofOne =
  (count: (number: number, ...others: readonly number[]) => number): Apply =>
  (given) => {
    const results = given.map((lazy) => one(lazy()))
    // Others that were left out stay undefined, so the defaults in each count apply to them. The
    // first falls back to 0.
    const [number = 0, ...others] = results.map(numberOf)
    return { value: count(number, ...others), format: results[0]?.format }
  }

/** To a number of digits, away from nothing: people round 2.5 to 3 and -2.5 to -3. */
const roundedBy =
  (round: (size: number) => number) =>
  (number: number, digits = 0) => {
    // Written out, since 1.005 times 100 is less than 100.5.
    const size = Number(`${Number(Math.abs(number).toPrecision(15))}e${digits}`)
    // 1.005 to 2 digits becomes "1.005e2", which is 100.5, rounds to 101 and comes back as
    // "101e-2", 1.01. A tiny size such as 1e-7 already has an exponent, so "1e-7e2" is no number
    // and counts as 0. The sign comes back last, as rounding only sees the size.
    return Math.sign(number) * Number(`${round(Number.isNaN(size) ? 0 : size)}e${-digits}`)
  }

/** The day that the person's calendar shows. */
const today = (now: Date): number =>
  (Date.UTC(now.getFullYear(), now.getMonth(), now.getDate()) - FIRST_DAY) / DAY_MS

/**
 * Days are counted from FIRST_DAY in UTC, as today does. The parts have to be read with the UTC
 * getters, or the time zone of the computer could shift them to a neighbouring day.
 */
const ofDay =
  (part: (day: Date) => number): Apply =>
  (given) => ({ value: part(new Date(FIRST_DAY + sum(all(given).map(numberOf)) * DAY_MS)) })

/**
 * Compared with the number of parts between stars: "a*b*c*d" has four parts and is still read, one
 * more star is not.
 */
const MOST_STARS = 4
/**
 * Holds only characters that a pattern with the u flag lets be escaped. A needless backslash, as
 * before "-", would make it a syntax error.
 */
const ESCAPED = /[.*+?^${}()|[\]\\]/g

/** The number, share, day or time that a text stands for. */
function figureIn(text: string): number | null {
  // Reads the text as a sheet of one cell. If it stays a string, it stands for no figure.
  const [[cell = ''] = []] = typedCells([[text.trim()]])
  if (typeof cell === 'string') return null
  return typeof cell === 'number' ? cell : cell.amount
}

/** Reads conditions such as ">100", ">=2027-03-01", "<>open" and "Rent*". */
function conditionOf(wanted: Result): (result: Result) => boolean {
  // To programs, an empty cell asks for a nought.
  if (wanted.value === null) return ({ value }) => value === 0
  // The signs of two characters come first, or ">=5" would be read as ">" with the text "=5".
  // Without a sign, "=" is meant.
  const [, sign = '=', text = ''] = /^(<=|>=|<>|[<>=])?([^]*)$/.exec(textOf(wanted)) ?? []
  const number = figureIn(text)
  // Each star can end anywhere: with many of them a text is tried for ever.
  if (text.split('*').length > MOST_STARS) throw new NotKnown()
  // The brackets in the split keep the stars and question marks as parts of their own, so the rest
  // can be escaped apart from them: "Rent*" becomes "Rent.*".
  const words = text
    .split(/([*?])/)
    .map((part) => (part === '*' ? '.*' : part === '?' ? '.' : part.replaceAll(ESCAPED, '\\$&')))
  // Matches the whole text in either case. The s flag lets a wildcard cross line breaks.
  const pattern = new RegExp(`^${words.join('')}$`, 'isu')
  // A cell with a number is compared by its value and not tried against the pattern, so its format
  // makes no difference.
  const isSame = (result: Result) =>
    typeof result.value === 'number'
      ? number !== null && isAlike(result.value, number)
      : pattern.test(textOf(result))
  if (sign === '=') return isSame
  // The plain opposite, so "<>5" also holds for a cell with text.
  if (sign === '<>') return (result) => !isSame(result)
  return ({ value }) => {
    if (typeof value !== 'number' || number === null) return false
    // Numbers that are alike count as equal before their order is looked at. A tiny error of
    // arithmetic thus can't make ">" hold or ">=" fail.
    if (isSame({ value })) return sign.endsWith('=')
    return sign.startsWith('<') ? value < number : value > number
  }
}

/** Which cells of areas of one shape are asked for, by pairs of an area and its condition. */
function chosen(pairs: readonly Lazy[]): (place: number) => boolean {
  // Areas and conditions are read once here, and the function returned is then asked for each
  // place. An area that is too short counts as empty cells from there on.
  const rules = pairs.flatMap((lazy, at) => {
    if (at % 2 === 1) return []
    const condition = pairs[at + 1]
    if (!condition) throw new NotKnown()
    return [{ results: resultsOf(lazy()), holds: conditionOf(one(condition())) }]
  })
  return (place) => rules.every(({ results, holds }) => holds(results[place] ?? { value: null }))
}

/** @param isLast whether the cells to count with follow the condition, or stand before all of them */
const ofChosen =
  (count: (numbers: readonly number[]) => number, isLast: boolean): Apply =>
  (given) => {
    const [first, second, third] = given
    const pairs = isLast ? given.slice(0, 2) : given.slice(1)
    // SUMIF has the area, the condition and then perhaps the cells to add; without those, the
    // tested area itself is added. SUMIFS has the cells first and any number of pairs after them.
    const cells = isLast ? (third ?? first) : first
    if (!cells || !second) throw new NotKnown()
    const isChosen = chosen(pairs)
    // Handed on as an area and not one by one, so that ofNumbers overlooks texts among the chosen
    // cells instead of taking them for faults.
    return ofNumbers(count)([
      () => ({ width: 1, results: resultsOf(cells()).filter((_, place) => isChosen(place)) }),
    ])
  }

const countChosen: Apply = (given) => {
  const isChosen = chosen(given)
  return { value: areaGiven(given[0]).results.filter((_, place) => isChosen(place)).length }
}

const FOUND_BY_ORDER = 1

/**
 * Values of different kinds don't compare, so a text heading above sorted numbers is passed over.
 */
const isNoLarger = ({ value }: Result, { value: wanted }: Result) =>
  typeof value === 'number' && typeof wanted === 'number'
    ? value <= wanted
    : typeof value === 'string' && typeof wanted === 'string' && value <= wanted

/** Where a value stands in cells, from 0. Sorted cells can also be asked for the last that is no larger. */
function placeIn(results: readonly Result[], wanted: Result, how: number): number {
  // The "=" in front keeps a wanted text such as ">5" from being read as a comparison. An empty
  // one goes in as it is, to be treated as a nought.
  const isWanted = conditionOf(wanted.value === null ? wanted : { value: `=${textOf(wanted)}` })
  // Among 10, 20 and 30, a sorted search for 25 stops at place 1, and one for 5 finds nothing,
  // which is #N/A.
  const place =
    how === FOUND_BY_ORDER
      ? results.findLastIndex((result) => isNoLarger(result, wanted))
      : results.findIndex(isWanted)
  if (place < 0) throw new FormulaFault('#N/A')
  return place
}

const resultAt = ({ width, results }: Area, row: number, column: number): Result => {
  // Cells lie row after row: with a width of 3, row 1 and column 2 are at 5. A column beyond the
  // width has to be refused, or it would run on into the next row.
  const result = column < width ? results[row * width + column] : undefined
  if (!result) throw new FormulaFault('#REF!')
  return result
}

const lookUp: Apply = (given) => {
  const [wanted, table] = given
  const area = areaGiven(table)
  const firsts = area.results.filter((_, at) => at % area.width === 0)
  // Only the first column is searched. If the fourth argument is left out, the column is taken as
  // sorted; with 0, the value itself has to be there.
  const row = placeIn(firsts, one(wanted?.() ?? { value: null }), numberAt(given, 3, 1))
  return resultAt(area, row, numberAt(given, 2, 1) - 1)
}

const lookUpAcross: Apply = (given) => {
  const [wanted, keys, values, instead] = given
  // Sorted steps, such as prices for so many pieces, are asked for with -1.
  const how = -numberAt(given, 4, 0)
  // The sign was turned, so -1 arrives as the 1 that placeIn knows. Other ways of searching are
  // not worked out here.
  if (how !== 0 && how !== FOUND_BY_ORDER) throw new NotKnown()
  try {
    const place = placeIn(areaGiven(keys).results, one(wanted?.() ?? { value: null }), how)
    return areaGiven(values).results[place] ?? { value: null }
  } catch (error) {
    // The replacement is read only now, so a fault within it does no harm while a match is found.
    if (instead && error instanceof FormulaFault) return instead()
    throw error
  }
}

const indexIn: Apply = (given) => {
  const area = areaGiven(given[0])
  const [first, second] = [numberAt(given, 1, 1), numberAt(given, 2, 0)]
  // In a single row, one index counts columns: 3 means the third cell. Otherwise the first index
  // is the row, and a column that is left out or 0 means the first.
  const isRow = area.results.length === area.width && second === 0
  return isRow ? resultAt(area, 0, first - 1) : resultAt(area, first - 1, Math.max(0, second - 1))
}

const placeOf: Apply = (given) => {
  const [wanted, how] = [one(given[0]?.() ?? { value: null }), numberAt(given, 2, 1)]
  if (how < 0) throw new NotKnown()
  // Places are counted from 0 inside and from 1 in the sheet.
  return { value: placeIn(areaGiven(given[1]).results, wanted, how) + 1 }
}

const unless =
  (isMeant: (fault: string) => boolean): Apply =>
  ([value, instead]) => {
    try {
      // Has to be read inside the try, because a fault is thrown while the lazy is called.
      const result = one(value?.() ?? { value: null })
      // The root of a debt is no number.
      if (Number.isNaN(result.value)) throw new FormulaFault('#NUM!')
      return result
    } catch (error) {
      // IFNA lets other faults through, including the #NUM! from above.
      if (error instanceof FormulaFault && isMeant(error.message))
        return instead?.() ?? { value: '' }
      throw error
    }
  }

/**
 * Only the branch that is taken gets read, so a fault in the other doesn't count. If that branch
 * is missing, the answer is the condition itself, true or false.
 */
const choose: Apply = ([condition, then, otherwise]) =>
  (isTrue(condition) ? then : otherwise)?.() ?? { value: isTrue(condition) }

const firstThatHolds: Apply = (given) => {
  // Conditions stand at even places, each followed by its value. The search ends at the first that
  // holds, and later ones stay unread.
  const at = given.findIndex((lazy, index) => index % 2 === 0 && isTrue(lazy))
  if (at < 0) throw new FormulaFault('#N/A')
  return given[at + 1]?.() ?? { value: null }
}

const products: Apply = (given) => {
  const areas = given.map((lazy) => resultsOf(lazy()))
  // Multiplies cells at the same place and adds up the products. Text or a missing cell counts as
  // 0: 2 and 3 with 10 and "x" give 20 + 0.
  const rows = (areas[0] ?? []).map((_, at) =>
    areas.reduce((product, results) => {
      const value = results[at]?.value
      return product * (typeof value === 'number' ? value : 0)
    }, 1),
  )
  return { value: sum(rows), format: sharedFormat(areas.flat()) }
}

/** The first, second or a later one of sorted numbers. */
const ofOrder =
  (order: (a: number, b: number) => number): Apply =>
  (given) => {
    const results = numeric(areaGiven(given[0]).results)
    // Of 5, 9 and 7 from the largest down, the second is 7. An order of 0 or beyond the last finds
    // undefined, which becomes #NUM!.
    const number = results.map(numberOf).toSorted(order)[numberAt(given, 1, 1) - 1]
    if (number === undefined) throw new FormulaFault('#NUM!')
    return { value: number, format: sharedFormat(results) }
  }

const rank: Apply = (given) => {
  const [number, isUpward] = [numberAt(given, 0, 0), numberAt(given, 2, 0) !== 0]
  const others = numeric(areaGiven(given[1]).results).map(numberOf)
  if (!others.includes(number)) throw new FormulaFault('#N/A')
  // Equal numbers share a rank and the next one skips: among 9, 7, 7 and 5, both 7s are 2 and the
  // 5 is 4.
  return { value: 1 + others.filter((one) => (isUpward ? one < number : one > number)).length }
}

const count =
  (holds: (result: Result) => boolean): Apply =>
  (given) => ({
    value: all(given).filter(holds).length,
  })

const isKind =
  (holds: (value: Result['value']) => boolean): Apply =>
  ([lazy]) => {
    try {
      return { value: holds(one(lazy?.() ?? { value: null }).value) }
    } catch (error) {
      // A fault is simply not of the kind asked for, so ISNUMBER around a failed MATCH gives
      // false.
      if (error instanceof FormulaFault) return { value: false }
      throw error
    }
  }

const chosenByNumber: Apply = (given) => {
  // The number itself stands at 0, so the choices already count from 1, and 2.9 means the second.
  // Anything below 1 lands on the number itself and is refused below, like one past the end.
  const value = given[Math.max(0, Math.floor(numberAt(given, 0, 0)))]
  if (!value || value === given[0]) throw new FormulaFault('#VALUE!')
  return value()
}

/** To the next multiple, such as a quarter of an hour. */
const toMultiple = (round: (count: number) => number) =>
  ofOne((number, by = 1) => (by === 0 ? 0 : round(inDigits(number / by)) * by))

/** What models write into the sheets of households and offices. All else is left to the program. */
export const FUNCTIONS: ReadonlyMap<string, Apply> = new Map<string, Apply>([
  ['SUM', ofNumbers(sum)],
  ['AVERAGE', ofNumbers(average)],
  ['MIN', ofNumbers(least, true)],
  ['MAX', ofNumbers(most, true)],
  ['MEDIAN', ofNumbers(median)],
  ['SUMPRODUCT', products],
  ['COUNT', count(({ value }) => typeof value === 'number')],
  ['COUNTA', count(({ value }) => value !== null)],
  ['COUNTBLANK', count(({ value }) => value === null || value === '')],
  ['SUMIF', ofChosen(sum, true)],
  ['SUMIFS', ofChosen(sum, false)],
  ['AVERAGEIF', ofChosen(average, true)],
  ['AVERAGEIFS', ofChosen(average, false)],
  ['MINIFS', ofChosen(least, false)],
  ['MAXIFS', ofChosen(most, false)],
  ['COUNTIF', countChosen],
  ['COUNTIFS', countChosen],
  ['ABS', ofOne(Math.abs)],
  // Seven hours are no hair less, although a day has none of them exactly.
  ['INT', ofOne((number) => Math.floor(inDigits(number)))],
  ['MOD', ofOne((number, by = 0) => number - by * Math.floor(number / by))],
  ['ROUND', ofOne(roundedBy(Math.round))],
  ['ROUNDUP', ofOne(roundedBy(Math.ceil))],
  ['ROUNDDOWN', ofOne(roundedBy(Math.floor))],
  ['SQRT', ofOne(Math.sqrt)],
  ['POWER', ofOne((number, by = 0) => number ** by)],
  ['TRUNC', ofOne(roundedBy(Math.floor))],
  ['CEILING', toMultiple(Math.ceil)],
  ['FLOOR', toMultiple(Math.floor)],
  ['MROUND', toMultiple(Math.round)],
  ['PRODUCT', ofNumbers((numbers) => numbers.reduce((product, number) => product * number, 1))],
  ['IF', choose],
  ['IFS', firstThatHolds],
  ['IFERROR', unless(() => true)],
  ['IFNA', unless((fault) => fault === '#N/A')],
  ['AND', (given) => ({ value: given.every(isTrue) })],
  ['OR', (given) => ({ value: given.some(isTrue) })],
  ['TRUE', () => ({ value: true })],
  ['FALSE', () => ({ value: false })],
  ['ISBLANK', isKind((value) => value === null)],
  ['ISNUMBER', isKind((value) => typeof value === 'number')],
  ['ISTEXT', isKind((value) => typeof value === 'string')],
  ['CHOOSE', chosenByNumber],
  ['NOT', ([lazy]) => ({ value: !isTrue(lazy) })],
  ['VLOOKUP', lookUp],
  ['XLOOKUP', lookUpAcross],
  ['INDEX', indexIn],
  ['MATCH', placeOf],
  ['HYPERLINK', ([address, name]) => (name ?? address)?.() ?? { value: null }],
  ['TODAY', () => ({ value: today(new Date()), format: 'yyyy-mm-dd' })],
  ['YEAR', ofDay((day) => day.getUTCFullYear())],
  ['MONTH', ofDay((day) => day.getUTCMonth() + 1)],
  ['DAY', ofDay((day) => day.getUTCDate())],
  ['LARGE', ofOrder((a, b) => b - a)],
  ['SMALL', ofOrder((a, b) => a - b)],
  ['RANK', rank],
  ...PLANS_AND_LOANS,
  ...TEXTS,
])
