/** What the search palette lists, in groups by kind. */
import type { SearchResult } from '../api/search'
import { sharedTranslator, type PlainTextKey, type Translate } from '../../lib/i18n'
import type { IconName } from '../../ui'
import { matchesSearch } from '../lib/matches-search'
import { projectDisplayName } from '../lib/project-names'
import type { ProjectRecord } from '../lib/projects'
import { relativeTimeAgo, timeOf } from '../lib/relative-time'
import type { TaskRecord } from '../lib/turn/types'

const MOST_TASKS = 5
const MOST_PROJECTS = 3
const MOST_NAMED = 40

interface ItemKind {
  readonly label: PlainTextKey<'shell'>
  readonly icon: IconName
}

const KINDS: Readonly<Record<string, ItemKind>> = {
  task: { label: 'search.types.task', icon: 'list' },
  project: { label: 'search.types.project', icon: 'folder' },
  artifact: { label: 'search.types.artifact', icon: 'spark' },
  attachment: { label: 'search.types.attachment', icon: 'paperclip' },
  schedule: { label: 'search.types.schedule', icon: 'clock' },
  pin: { label: 'search.types.pin', icon: 'pin' },
}

export const iconOf = ({ type }: SearchResult): IconName => KINDS[type ?? '']?.icon ?? 'list'

const capitalized = (text: string): string => text.slice(0, 1).toUpperCase() + text.slice(1)

export interface SearchGroup {
  readonly key: string
  readonly label: string
  readonly items: readonly SearchResult[]
}

/** In the order in which each kind comes first. */
export function groupSearchResults(
  items: readonly SearchResult[],
  t: Translate<'shell'>,
): readonly SearchGroup[] {
  const types = [...new Set(items.map(({ type = '' }) => type))]
  return types.map((key) => {
    const kind = KINDS[key]
    const found = items.filter(({ type = '' }) => type === key)
    return { key, label: kind ? t(kind.label) : capitalized(key), items: found }
  })
}

/** Runs of one schedule have the same title, project and words. */
const dated = ({ updatedAt }: TaskRecord, about = ''): string =>
  [relativeTimeAgo(updatedAt), about].filter(Boolean).join(' · ')

/** Answers of the server, with the time of each task that the page knows. */
export function datedResults(
  results: readonly SearchResult[],
  tasks: Tasks,
): readonly SearchResult[] {
  const known = new Map(tasks.map((task) => [task.id, task]))
  return results.map((result) => {
    const task = result.type === 'task' && known.get(result.id ?? '')
    // The server knows a project by its stored name.
    const subtitle = projectDisplayName({ name: result.subtitle })
    return { ...result, subtitle: task ? dated(task, subtitle) : subtitle }
  })
}

type Tasks = readonly TaskRecord[]
type Projects = readonly ProjectRecord[]

const latestFirst = (tasks: Tasks): Tasks =>
  tasks.toSorted((one, other) => timeOf(other.updatedAt) - timeOf(one.updatedAt))

const rowsOf = (tasks: Tasks, projects: Projects, all: Projects): readonly SearchResult[] => {
  const untitled = sharedTranslator('app')('common.untitledTask')
  return [
    ...tasks.map((task) => ({
      type: 'task',
      id: task.id,
      title: task.title || untitled,
      subtitle: dated(task, projectNameOf(task, all)),
    })),
    ...projects.map((project) => ({
      type: 'project',
      id: project.id ?? project.name,
      title: projectDisplayName(project),
    })),
  ]
}

/** A busy schedule would leave no room for anything else. */
const withoutMoreRuns = (tasks: Tasks): Tasks =>
  tasks.filter(
    ({ scheduledId: own }, at) =>
      !own || tasks.findIndex(({ scheduledId }) => scheduledId === own) === at,
  )

/** The tasks touched last and the first projects, for a search that has not begun. */
export const recentSearchRows = (tasks: Tasks, projects: Projects): readonly SearchResult[] =>
  rowsOf(
    withoutMoreRuns(latestFirst(tasks)).slice(0, MOST_TASKS),
    projects.slice(0, MOST_PROJECTS),
    projects,
  )

/** What the page knows by name, while the server still looks through everything. */
export function namedSearchRows(
  query: string,
  tasks: Tasks,
  projects: Projects,
): readonly SearchResult[] {
  const named = tasks.filter(({ title }) => matchesSearch(query, title))
  const known = projects.filter((project) => matchesSearch(query, projectDisplayName(project)))
  return rowsOf(latestFirst(named).slice(0, MOST_NAMED), known.slice(0, MOST_NAMED), projects)
}

function projectNameOf(
  { projectName, projectPath }: TaskRecord,
  projects: Projects,
): string | undefined {
  const known =
    projects.find(({ name }) => projectName && name === projectName) ??
    projects.find(({ path }) => projectPath && path === projectPath)
  if (known) return projectDisplayName(known)
  return projectPath ? projectName || projectPath.split(/[\\/]/).at(-1) : undefined
}
