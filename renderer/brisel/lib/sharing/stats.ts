/** The figures of a published page, as the server tells them. */
import { asRecord, isRecord, type JsonRecord, recordsOf, textOf } from '../../../../shared/json'

/** One page of an artifact, or one section of a long one. */
export interface StatsSection {
  /**
   * Joins a section of the outline to the same one in a visit. Without a key from the server it is
   * "#" and the index, so the match then hangs on equal indexes.
   */
  readonly key: string
  readonly index: number
  readonly label: string
  /**
   * An average per visit when read from the page's figures, the time of one visit when read from a
   * visit, and a sum after merging.
   */
  readonly seconds: number
  /** The share of visits that came this far. */
  readonly reach: number | null
}

export interface AnalyticsViewer {
  readonly id: string
  /** Empty for somebody who did not say who they are. */
  readonly email: string
  readonly lastSeen: string
  readonly visits: number
  readonly totalSeconds: number
  readonly completion: number | null
}

export interface PublishStats {
  readonly tracking: boolean
  readonly requireEmail: boolean
  readonly totalViews: number
  /**
   * Can be true while totalViews is 0, since views within the period count here too.
   */
  readonly hasViews: boolean
  readonly lastViewed: string
  readonly viewerCount: number
  readonly daily: readonly { readonly date: string; readonly views: number }[]
  /** People whom a restricted page let in. */
  readonly recorded: readonly { readonly email: string; readonly lastSeen: string }[]
  /**
   * Null, as is completion, unless there are visits with an average above zero, so that unmeasured
   * time is not shown as 0.
   */
  readonly avgSeconds: number | null
  readonly completion: number | null
  readonly viewers: readonly AnalyticsViewer[]
  readonly sections: readonly StatsSection[]
}

/**
 * Only finite numbers pass: a numeric string such as "3" gives the substitute, while a real 0 is
 * kept.
 */
const numberOr = <Instead>(value: unknown, instead: Instead): number | Instead =>
  typeof value === 'number' && Number.isFinite(value) ? value : instead

const readSections = (
  value: unknown,
  seconds: 'seconds' | 'avg_seconds',
): readonly StatsSection[] =>
  recordsOf(value)
    .map((section, position) => {
      // The position is that in the server's order, before sorting. It stands in for a missing
      // index and so can end up in the key.
      const index = numberOr(section['index'], position)
      return {
        key: textOf(section['key']) || `#${index}`,
        index,
        label: textOf(section['label']),
        seconds: Math.max(0, numberOr(section[seconds], 0)),
        reach: numberOr(section['reach'], null),
      }
    })
    .toSorted((one, other) => one.index - other.index)

const readViewer = (viewer: JsonRecord): AnalyticsViewer => ({
  id: textOf(viewer['id']),
  email: textOf(viewer['email']),
  lastSeen: textOf(viewer['last_seen']),
  visits: numberOr(viewer['visits'], 0),
  totalSeconds: numberOr(viewer['total_seconds'], 0),
  completion: numberOr(viewer['completion'], null),
})

/**
 * Brings two sources together: the plain view counts at the top level and the measured visits
 * under analytics. Missing or malformed fields fall back one by one, so a partial answer still
 * gives a complete object.
 */
export function readStats(stats: JsonRecord): PublishStats {
  const analytics = asRecord(stats['analytics'])
  const recorded = recordsOf(stats['viewers']).map(({ email, last_seen }) => ({
    email: textOf(email),
    lastSeen: textOf(last_seen),
  }))
  const viewers = recordsOf(analytics['viewers']).map(readViewer)
  const visits = numberOr(analytics['visits'], 0)
  // Null keeps a missing total apart from a real 0: only a missing one is replaced by the number
  // of visits.
  const views = numberOr(stats['total_views'], null)
  const avgSeconds = numberOr(analytics['avg_seconds'], 0)
  const hasTime = visits > 0 && avgSeconds > 0
  // The viewer count is never below the number of viewers listed: with 5 listed and unique_viewers
  // at 2 it is 5. Sections are left out entirely when there are no visits.
  return {
    tracking: stats['tracking'] === true,
    requireEmail: stats['require_email'] === true,
    totalViews: views ?? visits,
    hasViews: (views ?? 0) > 0 || numberOr(stats['views_in_period'], 0) > 0 || visits > 0,
    lastViewed: textOf(stats['last_viewed']),
    viewerCount: Math.max(viewers.length, numberOr(stats['unique_viewers'], recorded.length)),
    daily: recordsOf(stats['daily']).map(({ date, views: ofDay }) => ({
      date: textOf(date),
      views: numberOr(ofDay, 0),
    })),
    recorded,
    avgSeconds: hasTime ? avgSeconds : null,
    completion: hasTime ? numberOr(analytics['completion'], null) : null,
    viewers,
    sections: visits > 0 ? readSections(analytics['sections'], 'avg_seconds') : [],
  }
}

// --- One viewer -------------------------------------------------------------------------------

export interface Whereabouts {
  readonly device: string
  readonly os: string
  readonly location: string
}

export interface Visit extends Whereabouts {
  readonly id: string
  readonly startedAt: string
  readonly seconds: number
  readonly sections: readonly StatsSection[]
}

export interface ViewerDetail {
  readonly visits: readonly Visit[]
  readonly last: Whereabouts
}

const placeOf = (location: unknown): string =>
  isRecord(location)
    ? [location['city'], location['region'], location['country']]
        .map(textOf)
        .filter(Boolean)
        .join(', ')
    : ''

/**
 * A visit without an id gets its position in the answer, so ids of this kind hold only within one
 * answer.
 */
const readVisit = (visit: JsonRecord, position: number): Visit => ({
  id: textOf(visit['id']) || String(position),
  startedAt: textOf(visit['started_at']),
  seconds: numberOr(visit['seconds'], 0),
  device: textOf(visit['device']),
  os: textOf(visit['os']),
  location: placeOf(visit['location']),
  sections: readSections(visit['sections'], 'seconds'),
})

/**
 * Each part of the last whereabouts falls back separately to the newest visit, so the device may
 * come from the viewer's record and the location from a visit.
 */
export function readViewerDetail(answer: JsonRecord): ViewerDetail {
  const visits = recordsOf(answer['visits']).map(readVisit)
  const viewer = asRecord(answer['viewer'])
  // The start times are compared as text, which follows time only while they share one sortable
  // format. A visit without a start time sorts last.
  const newest = visits.toSorted((a, b) => b.startedAt.localeCompare(a.startedAt))[0]
  return {
    visits,
    last: {
      device: textOf(viewer['last_device']) || (newest?.device ?? ''),
      os: textOf(viewer['last_os']) || (newest?.os ?? ''),
      location: placeOf(viewer['last_location']) || (newest?.location ?? ''),
    },
  }
}

/** The time on each page over several visits. Pages that are gone by now come last. */
export function mergeSectionTimes(
  outline: readonly StatsSection[],
  visits: readonly Visit[],
): readonly StatsSection[] {
  // The outline's seconds are averages, so they are reset before visits are added up; its reach
  // does not describe these visits and is cleared. The map keeps insertion order, which keeps the
  // outline's order in the result.
  const times = new Map(outline.map((one) => [one.key, { ...one, seconds: 0, reach: null }]))
  const gone: StatsSection[] = []
  for (const section of visits.flatMap((visit) => visit.sections)) {
    const known = times.get(section.key)
    const merged = known
      ? { ...known, label: known.label || section.label, seconds: known.seconds + section.seconds }
      : { ...section, reach: null }
    // An unknown section is stored on first sight, so its next visit finds it, adds to it, and
    // does not list it as gone again.
    times.set(section.key, merged)
    if (!known) gone.push(section)
  }
  const isGone = ({ key }: StatsSection) => gone.some((one) => one.key === key)
  const all = [...times.values()]
  return [
    ...all.filter((one) => !isGone(one)),
    ...all.filter(isGone).toSorted((one, other) => one.index - other.index),
  ]
}
