import { FormulaFault, NotKnown, numberOf, one, resultsOf, textOf } from './values'
import type { Lazy } from './values'
import { DAY_MS, FIRST_DAY } from './days'
import type { Apply } from './given'

const numbersOf = (given: readonly Lazy[]): readonly number[] =>
  given.map((lazy) => numberOf(one(lazy())))

const dateOf = (days: number) => new Date(FIRST_DAY + Math.floor(days) * DAY_MS)
const daysTo = (year: number, month: number, day: number) =>
  (Date.UTC(year, month, day) - FIRST_DAY) / DAY_MS

/** Some months later; the last day of a month has none of its number in each other one. */
function monthsLater(days: number, months: number): number {
  const date = dateOf(days)
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth() + Math.trunc(months)]
  return Math.min(daysTo(year, month, date.getUTCDate()), daysTo(year, month + 1, 0))
}

const monthsEnd = (days: number, months: number): number => {
  const date = dateOf(days)
  return daysTo(date.getUTCFullYear(), date.getUTCMonth() + Math.trunc(months) + 1, 0)
}

const dayAfter =
  (count: (days: number, months: number) => number): Apply =>
  (given) => {
    const [days = 0, months = 0] = numbersOf(given)
    const { format = 'yyyy-mm-dd' } = one(given[0]?.() ?? { value: null })
    return { value: count(days, months), format }
  }

const weekday: Apply = (given) => {
  const [days = 0, kind = 1] = numbersOf(given)
  if (kind !== 1 && kind !== 2) throw new NotKnown()
  const fromSunday = dateOf(days).getUTCDay()
  return { value: kind === 2 ? ((fromSunday + 6) % 7) + 1 : fromSunday + 1 }
}

const isWorkday = (day: number) => ![0, 6].includes(dateOf(day).getUTCDay())

/** Both days count. */
const workdays: Apply = ([first, last, free]) => {
  const [start = 0, end = 0] = numbersOf([first, last].filter((lazy) => lazy !== undefined)).map(
    Math.floor,
  )
  const [from, to] = [Math.min(start, end), Math.max(start, end)]
  if (to - from > MOST_DAYS) throw new NotKnown()
  const holidays = new Set(free ? resultsOf(free()).map(({ value }) => value) : [])
  let count = 0
  for (let day = from; day <= to; day += 1) if (isWorkday(day) && !holidays.has(day)) count += 1
  return { value: start > end ? -count : count }
}
const MOST_DAYS = 100_000

/** The first week of a year is the one with its first Thursday. */
function weekOf(day: number): number {
  const thursday = Math.floor(day) - ((dateOf(day).getUTCDay() + 6) % 7) + 3
  return 1 + Math.floor((thursday - daysTo(dateOf(thursday).getUTCFullYear(), 0, 1)) / 7)
}

const week: Apply = (given) => {
  const [day = 0, kind = 1] = numbersOf(given)
  if (kind === 21) return { value: weekOf(day) }
  if (kind !== 1 && kind !== 2) throw new NotKnown()
  const first = daysTo(dateOf(day).getUTCFullYear(), 0, 1)
  const before = (dateOf(first).getUTCDay() + (kind === 2 ? 6 : 0)) % 7
  return { value: 1 + Math.floor((Math.floor(day) - first + before) / 7) }
}

/** Whole days, months or years from one day to another. */
const between: Apply = ([first, last, unit]) => {
  const [start = 0, end = 0] = numbersOf([first, last].filter((lazy) => lazy !== undefined)).map(
    Math.floor,
  )
  if (start > end) throw new FormulaFault('#NUM!')
  const kind = textOf(one(unit?.() ?? { value: '' })).toLowerCase()
  if (kind === 'd') return { value: end - start }
  if (kind !== 'm' && kind !== 'y') throw new NotKnown()
  const [from, to] = [dateOf(start), dateOf(end)]
  const months =
    (to.getUTCFullYear() - from.getUTCFullYear()) * 12 +
    to.getUTCMonth() -
    from.getUTCMonth() -
    (to.getUTCDate() < from.getUTCDate() ? 1 : 0)
  return { value: kind === 'm' ? months : Math.floor(months / 12) }
}

const DAY_S = 86_400
const ofClock =
  (part: (seconds: number) => number): Apply =>
  (given) => {
    const [time = 0] = numbersOf(given)
    return { value: Math.floor(part(Math.round((time - Math.floor(time)) * DAY_S) % DAY_S)) }
  }

/** What is paid back of a loan each time, or put aside for later. */
function payment([rate = 0, times = 0, now = 0, later = 0, isAtStart = 0]: readonly number[]) {
  if (times === 0) throw new FormulaFault('#NUM!')
  if (rate === 0) return -(now + later) / times
  const growth = (1 + rate) ** times
  return (-(now * growth + later) * rate) / ((growth - 1) * (isAtStart ? 1 + rate : 1))
}

function worthLater([rate = 0, times = 0, paid = 0, now = 0, isAtStart = 0]: readonly number[]) {
  if (rate === 0) return -(now + paid * times)
  const growth = (1 + rate) ** times
  return -(now * growth + (paid * (isAtStart ? 1 + rate : 1) * (growth - 1)) / rate)
}

/** Money has the unit of the money that it comes from. */
const ofMoney =
  (count: (numbers: readonly number[]) => number, source: number): Apply =>
  (given) => {
    const { format } = one(given[source]?.() ?? { value: null })
    return { value: count(numbersOf(given)), format }
  }

function interest([
  rate = 0,
  time = 1,
  times = 0,
  now = 0,
  later = 0,
  isAtStart = 0,
]: readonly number[]) {
  // What is paid at once has cost nothing yet.
  if (isAtStart && time === 1) return 0
  const paid = payment([rate, times, now, later, isAtStart])
  const owed = worthLater([rate, time - 1, paid, now, isAtStart])
  return (owed * rate) / (isAtStart ? 1 + rate : 1)
}

export const PLANS_AND_LOANS: readonly (readonly [name: string, apply: Apply])[] = [
  [
    'DATE',
    (given) => {
      const [year = 0, month = 1, day = 1] = numbersOf(given)
      return { value: daysTo(year, month - 1, day), format: 'yyyy-mm-dd' }
    },
  ],
  ['EDATE', dayAfter(monthsLater)],
  ['EOMONTH', dayAfter(monthsEnd)],
  ['WEEKDAY', weekday],
  ['WEEKNUM', week],
  ['ISOWEEKNUM', (given) => ({ value: weekOf(numbersOf(given)[0] ?? 0) })],
  ['NETWORKDAYS', workdays],
  ['DATEDIF', between],
  ['HOUR', ofClock((seconds) => seconds / 3600)],
  ['MINUTE', ofClock((seconds) => (seconds / 60) % 60)],
  [
    'TIME',
    (given) => {
      const [hours = 0, minutes = 0, seconds = 0] = numbersOf(given)
      return { value: ((hours * 3600 + minutes * 60 + seconds) / DAY_S) % 1, format: 'hh:mm' }
    },
  ],
  [
    'DAYS',
    (given) => {
      const [end = 0, start = 0] = numbersOf(given)
      return { value: end - start }
    },
  ],
  ['PMT', ofMoney(payment, 2)],
  ['FV', ofMoney(worthLater, 2)],
  ['IPMT', ofMoney(interest, 3)],
  [
    'PPMT',
    ofMoney((given) => {
      const [rate = 0, , ...loan] = given
      return payment([rate, ...loan]) - interest(given)
    }, 3),
  ],
]
