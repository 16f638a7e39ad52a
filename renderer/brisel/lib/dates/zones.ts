/** Clocks in named time zones. What they show is known to the platform's date formatting alone. */
import { sharedTranslator } from '../../../lib/i18n'
import { civilDay, type CivilDay } from './calendar'

/** What a clock shows. */
export interface WallClock extends CivilDay {
  /** 0 to 23. */
  readonly h: number
  readonly mi: number
}

const DAY_MS = 86_400_000
const UTC = 'UTC'

/** One costs more than all that is asked of it. Null for zones that the platform doesn't know. */
const formatters = new Map<string, Intl.DateTimeFormat | null>()

function formatterOf(zone: string): Intl.DateTimeFormat | null {
  const known = formatters.get(zone)
  if (known !== undefined) return known
  const made = makeFormatter(zone)
  formatters.set(zone, made)
  return made
}

function makeFormatter(timeZone: string): Intl.DateTimeFormat | null {
  const numeric = 'numeric'
  try {
    return new Intl.DateTimeFormat('en-US', {
      timeZone,
      hourCycle: 'h23',
      year: numeric,
      month: numeric,
      day: numeric,
      hour: numeric,
      minute: numeric,
    })
  } catch {
    return null
  }
}

export const localTimeZone = (): string =>
  new Intl.DateTimeFormat().resolvedOptions().timeZone || UTC

/** The zone of this machine stands in for none, for "local" and for names that nobody knows. */
export const resolveTimeZone = (zone: string | null | undefined): string =>
  zone && zone !== 'local' && formatterOf(zone) ? zone : localTimeZone()

const isUtcZone = (zone: string): boolean => zone === UTC || zone === 'Etc/UTC'

export function timeZoneLabel(zone?: string): string {
  const resolved = resolveTimeZone(zone)
  if (isUtcZone(resolved)) return UTC
  const city = (resolved.split('/').at(-1) ?? resolved).replaceAll('_', ' ')
  return sharedTranslator('projects')('messages.scheduleWhen.timeZone', { city })
}

/** The zones that can be chosen for something that has one already, or has none yet. */
export function timeZoneChoices(zone?: string): readonly string[] {
  const all = [localTimeZone(), UTC, ...(zone ? [resolveTimeZone(zone)] : [])]
  return [...new Set(all.map((one) => (isUtcZone(one) ? UTC : one)))]
}

/** @param zone one that was resolved */
export function wallClockInZone(instant: number, zone: string): WallClock {
  const parts = formatterOf(zone)?.formatToParts(instant) ?? []
  const field = (type: Intl.DateTimeFormatPartTypes) =>
    Number(parts.find((part) => part.type === type)?.value)
  return {
    ...civilDay(field('year'), field('month'), field('day')),
    h: field('hour'),
    mi: field('minute'),
  }
}

type ClockReading = Omit<WallClock, 'wd'>

const asIfUtc = ({ y, mo, d, h, mi }: ClockReading): number => Date.UTC(y, mo - 1, d, h, mi)

/**
 * When a zone's clocks show this. Where they do so twice, as they are set back, it is the first time.
 * Where they never do, as they are set forward, it is as much later as they are set.
 */
export function zonedToUtc(clock: ClockReading, zone: string): number {
  const wanted = asIfUtc(clock)
  const shownAt = (instant: number) => asIfUtc(wallClockInZone(instant, zone))
  const offsetAt = (instant: number) => shownAt(instant) - instant
  const before = wanted - offsetAt(wanted - DAY_MS)
  const after = wanted - offsetAt(wanted + DAY_MS)
  const fitting = [before, after].filter((instant) => shownAt(instant) === wanted)
  return fitting.length > 0 ? Math.min(...fitting) : before
}
