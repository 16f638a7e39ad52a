/** Which coding tasks the list of all tasks shows, and in which order. */
import { type PlainTextKey, sharedTranslator } from '../../../lib/i18n'
import type { CodeProject } from '../../api/coding/records/projects'
import type { CodingSession } from '../../api/coding/records/session'
import { describeCodeTaskStatus } from '../../lib/code-tasks/status'
import { compareNames } from '../../lib/compare-names'
import { matchesSearch } from '../../lib/matches-search'

/**
 * Turns off the project filter as well as the status filter, so both compare with this value.
 */
export const ALL = 'all'
/** Tasks that belong to no project. */
const NO_PROJECT = 'none'

/**
 * Apart from ALL and 'attention', passesStatus compares these values directly with the tone of a
 * task, so they must be spelled like the tones. A task of tone 'danger' passes both 'attention'
 * and 'danger'.
 */
export const STATUS_FILTERS = [
  { value: ALL, label: 'tasksView.status.all' },
  { value: 'attention', label: 'tasksView.status.attention' },
  { value: 'accent', label: 'tasksView.status.inProgress' },
  { value: 'success', label: 'tasksView.status.completed' },
  { value: 'danger', label: 'tasksView.status.failed' },
  { value: 'neutral', label: 'tasksView.status.readyOrStopped' },
] as const satisfies readonly { value: string; label: PlainTextKey<'code'> }[]

/**
 * The literal ids survive through "as const", and TaskSort is derived from them. A new entry here
 * therefore does not compile until COMPARE has a function for it.
 */
export const SORTS = [
  { id: 'updated', label: 'tasksView.sort.updated' },
  { id: 'created', label: 'tasksView.sort.created' },
  { id: 'title', label: 'tasksView.sort.title' },
] as const satisfies readonly { id: string; label: PlainTextKey<'code'> }[]
export type TaskSort = (typeof SORTS)[number]['id']

export interface TaskChoices {
  readonly query: string
  readonly project: string
  readonly status: string
  readonly isArchived: boolean
  readonly sort: TaskSort
}

type Labels = ReadonlyMap<string, string>

/** The names of all projects that have tasks, or could have. Those that were deleted have none. */
export function projectLabels(
  sessions: readonly CodingSession[],
  projects: readonly CodeProject[],
): Labels {
  const unavailable = sharedTranslator('code')('tasksView.unavailableProject')
  // Later entries of a Map replace earlier ones, so the current name of a project wins over the
  // one kept in a session. A project known from sessions alone keeps that name, or reads as
  // unavailable if the name is missing or empty.
  return new Map([
    ...sessions.flatMap(({ project_id: id, project_name: name }) =>
      id ? [[id, name || unavailable] as const] : [],
    ),
    ...projects.map(({ id, name }) => [id, name] as const),
  ])
}

/** Where a project lies, for those whose names are the same. */
function placeOf(
  id: string,
  sessions: readonly CodingSession[],
  projects: readonly CodeProject[],
): string {
  // Only the first resource counts. The chains with || pass over empty strings as well as missing
  // values.
  const resource = projects.find((project) => project.id === id)?.resources[0]
  if (resource?.kind === 'repository') {
    return resource.local_path || resource.source_url || resource.name
  }
  if (resource) return resource.path || resource.name
  // Without a resource, as for a deleted project, the first session that belongs to it tells the
  // place. The id comes last, so there is still something to show.
  const task = sessions.find(({ project_id }) => project_id === id)
  return task?.repository_root || task?.source_path || id
}

export function projectOptions(
  labels: Labels,
  sessions: readonly CodingSession[],
  projects: readonly CodeProject[],
): readonly { readonly value: string; readonly label: string }[] {
  const t = sharedTranslator('code')
  const named = [...labels].map(([value, label]) => ({ value, label }))
  // Two projects named Shop in /one and /two become "Shop — /one" and "Shop — /two", while a name
  // that occurs once stays short.
  const placed = tellApart(named, ({ value, label }) => {
    return `${label} — ${placeOf(value, sessions, projects)}`
  })
  // Projects that share both name and place still read alike after the first pass. The second adds
  // the id, which differs because the ids are the keys of the map.
  const told = tellApart(placed, ({ value, label }) => `${label} (${value})`)
  // The two fixed choices stay on top; only the projects are sorted, by the labels they ended up
  // with.
  return [
    { value: ALL, label: t('tasksView.filters.allProjects') },
    { value: NO_PROJECT, label: t('sidebarSessions.noProject') },
    ...told.toSorted((one, other) => compareNames(one.label, other.label)),
  ]
}

/** Says more of those that would read alike. */
function tellApart<Option extends { readonly value: string; readonly label: string }>(
  options: readonly Option[],
  sayMore: (option: Option) => string,
): readonly Option[] {
  // Comparing the values keeps an option from counting itself as its own double.
  const isShared = ({ value, label }: Option) =>
    options.some((other) => other.label === label && other.value !== value)
  return options.map((option) =>
    isShared(option) ? { ...option, label: sayMore(option) } : option,
  )
}

function passesStatus(session: CodingSession, filter: string): boolean {
  if (filter === ALL) return true
  // A task without a described status has an undefined tone, and so passes under ALL alone.
  const tone = describeCodeTaskStatus(session)?.tone
  return filter === 'attention' ? tone === 'warning' || tone === 'danger' : tone === filter
}

/**
 * Dates sort newest first, titles by compareNames. timeOf is declared further down, which works
 * because these functions run only once something is sorted.
 */
const COMPARE: Readonly<Record<TaskSort, (one: CodingSession, other: CodingSession) => number>> = {
  title: (one, other) => compareNames(one.title, other.title),
  created: (one, other) => timeOf(other.created_at) - timeOf(one.created_at),
  updated: (one, other) => timeOf(other.updated_at) - timeOf(one.updated_at),
}
/**
 * Date.parse gives NaN for text it cannot read, and NaN in a comparison would make the order
 * inconsistent. As 0 such a task counts as from 1970 and goes behind later ones.
 */
const timeOf = (text: string): number => Date.parse(text) || 0

export function shownTasks(
  sessions: readonly CodingSession[],
  labels: Labels,
  { query, project, status, isArchived, sort }: TaskChoices,
): readonly CodingSession[] {
  return sessions
    .filter((session) => {
      // A missing project_id becomes an empty string, which the test for NO_PROJECT below relies
      // on.
      const { project_id: id = '' } = session
      // The project's name comes from labels, not from the session, so a search matches the name
      // that the filter is built from.
      const words = [session.title, labels.get(id), session.repository_root, session.source_path]
      return (
        session.archived === isArchived &&
        (project === ALL || (project === NO_PROJECT ? id === '' : id === project)) &&
        passesStatus(session, status) &&
        matchesSearch(query, ...words)
      )
    })
    .toSorted(COMPARE[sort])
}

/** The project that new tasks from here would belong to. */
export const scopeOf = (projectId: string | null, filter: string): string | null =>
  projectId ?? (filter === ALL || filter === NO_PROJECT ? null : filter)
