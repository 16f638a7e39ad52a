/**
 * Calendar versions, `MAJOR.YY.M.D.SEQ`. The major number differs between the components, so every
 * order goes by the date that a version encodes.
 */
export interface CalVer {
  readonly major: number
  readonly yy: number
  readonly m: number
  readonly d: number
  /** Counts the releases of one day. */
  readonly seq: number
  /** Commits past the last tag. */
  readonly distance: number
  readonly sha: string
  readonly raw: string
}

/** The release week that a set of components belongs to. */
export interface UnifiedVersion {
  readonly label: string
  readonly buildDate: string
  readonly cycleRange: string
  readonly newest: CalVer
  readonly skewDays: number
}

type VersionText = string | null | undefined

const MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ')
export const DAY_MS = 86_400_000
const THURSDAY = 4
const FRIDAY = 5

/** Releases are cut weekly: components this far apart are out of step. */
export const SKEW_WARN_DAYS = 7

export function parseCalVer(raw: VersionText): CalVer | null {
  const text = (raw ?? '').trim().replace(/^v/, '')
  const numbers = /^(\d+)\.(\d+)\.(\d+)\.(\d+)\.(\d+)/.exec(text)
  if (typeof raw !== 'string' || !numbers) return null
  const [major = 0, yy = 0, m = 0, d = 0, seq = 0] = numbers.slice(1).map(Number)
  const distance = /-(\d+)-g[0-9a-f]/.exec(text) ?? /\.dev(\d+)/.exec(text)
  const sha = /[-+]g([0-9a-f]+)/.exec(text)
  return { major, yy, m, d, seq, distance: Number(distance?.[1] ?? 0), sha: sha?.[1] ?? '', raw }
}

export const calverDate = ({ yy, m, d }: CalVer): Date => new Date(Date.UTC(2000 + yy, m - 1, d))

export const compareCalVer = (a: CalVer, b: CalVer): number =>
  calverDate(a).getTime() - calverDate(b).getTime() || a.seq - b.seq || a.distance - b.distance

const parseAll = (versions: readonly VersionText[]): readonly CalVer[] =>
  versions.flatMap((version) => parseCalVer(version) ?? [])

export const newestCalVer = (versions: readonly VersionText[]): CalVer | null =>
  parseAll(versions).reduce<CalVer | null>(
    (best, version) => (best && compareCalVer(version, best) <= 0 ? best : version),
    null,
  )

/** Whole days between the newest and the oldest. */
export function versionSkewDays(versions: readonly VersionText[]): number {
  const times = parseAll(versions).map((version) => calverDate(version).getTime())
  return times.length < 2 ? 0 : Math.round((Math.max(...times) - Math.min(...times)) / DAY_MS)
}

const addDays = (date: Date, days: number): Date => new Date(date.getTime() + days * DAY_MS)
const midnight = (date: Date): Date => new Date(Math.floor(date.getTime() / DAY_MS) * DAY_MS)

/** The ISO week, as "2026-W28". A week belongs to the year of its Thursday. */
export function isoWeekLabel(date: Date): string {
  const day = midnight(date)
  const thursday = addDays(day, THURSDAY - (day.getUTCDay() || 7))
  const year = thursday.getUTCFullYear()
  const week = Math.floor((thursday.getTime() - Date.UTC(year, 0, 1)) / DAY_MS / 7) + 1
  return `${year}-W${String(week).padStart(2, '0')}`
}

/** The Friday on which the changes of a release are frozen: its week starts there. */
export function releaseWeekStart(date: Date): Date {
  const day = midnight(date)
  return addDays(day, -((day.getUTCDay() - FRIDAY + 7) % 7))
}

const monthAndDay = (date: Date): string => `${MONTHS[date.getUTCMonth()]} ${date.getUTCDate()}`

export const formatDay = (date: Date): string => `${monthAndDay(date)}, ${date.getUTCFullYear()}`

export function releaseWeekRange(start: Date): string {
  const end = addDays(start, 6)
  const sameYear = start.getUTCFullYear() === end.getUTCFullYear()
  return `${sameYear ? monthAndDay(start) : formatDay(start)} – ${formatDay(end)}`
}

export function unifiedVersion(versions: readonly VersionText[]): UnifiedVersion | null {
  const newest = newestCalVer(versions)
  if (!newest) return null
  const built = calverDate(newest)
  const week = releaseWeekStart(built)
  return {
    label: isoWeekLabel(week),
    buildDate: formatDay(built),
    cycleRange: releaseWeekRange(week),
    newest,
    skewDays: versionSkewDays(versions),
  }
}

// --- For the shell's updater, which orders three numbers -------------------------------------

const TAGGED = /^v?(\d+)\.(\d\d)\.(\d{1,2})\.(\d{1,2})\.(\d+)(?:-(\d+)-g([\da-f]+))?$/i

/**
 * As `2.260727.1`, so that the order of the numbers is that of the dates. A build past its tag comes
 * before the next release of that number. Null for what is no release, and no build past one.
 */
export function calVerToUpdaterSemVer(raw: VersionText): string | null {
  const [, major, yy = '', m = '', d = '', seq, distance, sha = ''] =
    TAGGED.exec(raw?.trim() ?? '') ?? []
  const isDate = Number(m) >= 1 && Number(m) <= 12 && Number(d) >= 1 && Number(d) <= 31
  if (!isDate || ![major, seq].every((part) => Number.isSafeInteger(Number(part)))) return null
  const date = Number(yy + m.padStart(2, '0') + d.padStart(2, '0'))
  const version = `${Number(major)}.${date}.${Number(seq)}`
  return distance === undefined ? version : `${version}-${distance}.g${sha.toLowerCase()}`
}

const UPDATER_VERSION = /^(\d+)\.(\d+)\.(\d+)(?:-(\d+)\.g[\da-f]+)?$/i

/** Null when one of them is no such version. */
export function compareUpdaterSemVer(one: string, other: string): number | null {
  const [a, b] = [one, other].map((text) => UPDATER_VERSION.exec(text))
  if (!a || !b) return null
  for (const part of [1, 2, 3]) {
    const difference = Number(a[part]) - Number(b[part])
    if (difference !== 0) return difference
  }
  if (a[4] === b[4]) return 0
  // A release comes after the builds that led to it.
  if (a[4] === undefined) return 1
  return b[4] === undefined ? -1 : Number(a[4]) - Number(b[4])
}
