/*
 * Turns what a browser reports about a visit into values to store, and stored visits into figures
 * about a publication. readTime and machineOf read the report and the user agent, with 0 or an
 * empty string where nothing usable is found. statsOf counts visits by day and by viewer, and adds
 * analyticsOf over the tracked visits while the publication tracks reading; visitsOfViewer lists
 * those of one viewer. The figures are worked out anew from the list given, and nothing is kept
 * between calls.
 */
import { asText, type JsonRecord, recordsOf } from '../../../shared/json'
import type { Item } from '../../../node/collection'
import type { Publication } from './publication'

interface Section {
  readonly key: string
  readonly index: number
  readonly label: string
  readonly seconds: number
}

/** Somebody opened a page. What they did there is written down only where its owner wants that. */
export interface Visit extends Item {
  readonly publication: string
  readonly startedAt: string
  /**
   * The publication's setting when the visit began; the reading figures leave out visits without
   * it.
   */
  readonly isTracked: boolean
  /** A person, or a browser that nobody knows. */
  readonly viewer: string
  /** Empty where nobody was asked for it. */
  readonly email: string
  readonly device: string
  readonly os: string
  readonly seconds: number
  readonly sections: readonly Section[]
}

/** What a page tells of a visit while it goes on. */
export const readTime = ({
  seconds,
  sections,
}: JsonRecord): Pick<Visit, 'seconds' | 'sections'> => ({
  seconds: Math.max(0, Number(seconds) || 0),
  sections: recordsOf(sections).map((section, index) => ({
    index,
    key: asText(section.key),
    label: asText(section.label),
    seconds: Math.max(0, Number(section.seconds) || 0),
  })),
})

export function machineOf(agent = ''): Pick<Visit, 'device' | 'os'> {
  // The first match wins, so the order matters: an Android agent also says Linux, and an iPhone's
  // also says Mac OS.
  const systems = [
    ['Android', 'Android'],
    ['iPhone|iPad', 'iOS'],
    ['Mac OS', 'macOS'],
    ['Windows', 'Windows'],
    ['Linux', 'Linux'],
  ] as const
  const os = systems.find(([mark]) => new RegExp(mark).test(agent))?.[1] ?? ''
  // Tablets are looked for first, because an iPad's agent can contain Mobile as well.
  const device = /iPad|Tablet/.test(agent) ? 'tablet' : /Mobi/.test(agent) ? 'mobile' : 'desktop'
  return { device, os }
}

const DAYS = 30
const DAY_MS = 86_400_000
const sum = (numbers: readonly number[]) => numbers.reduce((all, one) => all + one, 0)
/**
 * Dividing by at least 1 makes the average of an empty list 0.
 */
const average = (numbers: readonly number[]) => sum(numbers) / Math.max(1, numbers.length)
/**
 * ISO times in UTC sort as text in order of time; without visits the result is undefined.
 */
const newest = (visits: readonly Visit[]) =>
  visits
    .map(({ startedAt }) => startedAt)
    .toSorted()
    .at(-1)

const byViewer = (visits: readonly Visit[]): ReadonlyMap<string, readonly Visit[]> =>
  new Map(visits.map(({ viewer }) => [viewer, visits.filter((one) => one.viewer === viewer)]))

/** A page counts as read once somebody has rested there. */
const completionOf = ({ sections }: Visit) =>
  sections.length === 0 ? 1 : sections.filter(({ seconds }) => seconds > 0).length / sections.length

export function statsOf({ tracking }: Publication, visits: readonly Visit[]): JsonRecord {
  const today = Date.now()
  const dayAt = (age: number) => new Date(today - age * DAY_MS).toISOString().slice(0, 10)
  // Thirty UTC dates, oldest first: index 0 is 29 days ago and index 29 is today. Days without
  // visits stay in the list with 0 views.
  const daily = Array.from({ length: DAYS }, (_, day) => dayAt(DAYS - 1 - day)).map((date) => ({
    date,
    views: visits.filter(({ startedAt }) => startedAt.startsWith(date)).length,
  }))
  const viewers = byViewer(visits)
  // A viewer's first visit decides whether there is an email to show; unique_viewers counts those
  // without one too.
  const known = [...viewers.values()].filter(([first]) => first?.email)
  return {
    tracking,
    require_email: false,
    total_views: visits.length,
    views_in_period: sum(daily.map(({ views }) => views)),
    last_viewed: newest(visits),
    unique_viewers: viewers.size,
    daily,
    viewers: known.map((own) => ({ email: own[0]?.email, last_seen: newest(own) })),
    ...(tracking && { analytics: analyticsOf(visits.filter(({ isTracked }) => isTracked)) }),
  }
}

function analyticsOf(visits: readonly Visit[]): JsonRecord {
  // The last visit in the list decides which sections are reported, so one that it lacks is left
  // out even if earlier visits had it.
  const outline = visits.at(-1)?.sections ?? []
  return {
    visits: visits.length,
    avg_seconds: average(visits.map(({ seconds }) => seconds)),
    completion: average(visits.map(completionOf)),
    viewers: [...byViewer(visits)].map(([id, own]) => ({
      id,
      ...(own[0]?.email && { email: own[0].email }),
      last_seen: newest(own),
      visits: own.length,
      total_seconds: sum(own.map(({ seconds }) => seconds)),
      completion: Math.max(...own.map(completionOf)),
    })),
    sections: outline.map(({ key, index, label }) => {
      // Sections are matched by key, not by position. Seconds of 10, 0 and 20 in three visits
      // average 10 with a reach of 2/3; a fourth visit without the key lowers the reach to 2/4 and
      // leaves the average alone.
      const times = visits.flatMap(({ sections }) => sections.filter((one) => one.key === key))
      const reached = times.filter(({ seconds }) => seconds > 0)
      return {
        key,
        index,
        label,
        avg_seconds: average(times.map(({ seconds }) => seconds)),
        reach: reached.length / Math.max(1, visits.length),
      }
    }),
  }
}

export const visitsOfViewer = (visits: readonly Visit[], viewer: string): JsonRecord => {
  const own = visits.filter((visit) => visit.viewer === viewer && visit.isTracked)
  return {
    viewer: { id: viewer, email: own[0]?.email },
    visits: own.toReversed().map(({ id, startedAt, seconds, device, os, sections }) => ({
      id,
      started_at: startedAt,
      seconds,
      device,
      os,
      sections,
    })),
  }
}
