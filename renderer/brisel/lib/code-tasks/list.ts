/** The order of coding tasks, what finds them, and which have ended unseen. */
import { asRecord, isRecord } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { readStoredJson, writeStored } from '../../../lib/storage'
import { matchesSearch } from '../matches-search'
import { describeCodeTaskStatus, type CodeTask } from './status'

const NAVIGATION_KEY = 'brisel:code-task-navigation:v1'
const SEEN_KEY = 'brisel:code-task-seen:v1'

export interface CodeTaskNavigation {
  readonly organization: 'list' | 'project'
  readonly sortOrder: 'priority' | 'updated'
}

export function readCodeTaskNavigation(): CodeTaskNavigation {
  const stored = readStoredJson(NAVIGATION_KEY)
  const { organization, sortOrder } = asRecord(stored)
  return {
    organization: organization === 'project' ? 'project' : 'list',
    sortOrder: sortOrder === 'updated' ? 'updated' : 'priority',
  }
}

export const saveCodeTaskNavigation = (navigation: CodeTaskNavigation): void =>
  void writeStored(NAVIGATION_KEY, JSON.stringify(navigation))

// --- Order and search -----------------------------------------------------------------------

/** Who waits for the person comes first, then what works. */
function codeTaskPriorityRank(task: CodeTask): number {
  const tone = describeCodeTaskStatus(task)?.tone
  if (tone === 'warning' || tone === 'danger') return 0
  return tone === 'accent' ? 1 : 2
}

const timeOf = (text: string): number => Date.parse(text) || 0

export const compareCodeTasks = (
  one: CodeTask,
  other: CodeTask,
  order: CodeTaskNavigation['sortOrder'],
): number =>
  (order === 'priority' && codeTaskPriorityRank(one) - codeTaskPriorityRank(other)) ||
  timeOf(other.updated_at) - timeOf(one.updated_at)

const segmentsOf = (path: string): readonly string[] => path.split(/[/\\]/).filter(Boolean)

export const codeTaskProjectLabel = ({ project_name: name }: CodeTask): string =>
  name?.trim() || sharedTranslator('code')('sidebarSessions.noProject')

export function codeTaskProjectName(task: CodeTask): string {
  const path = task.repository_root || task.source_path || ''
  return task.project_name || segmentsOf(path).at(-1) || path
}

export const matchesCodeTaskQuery = (task: CodeTask, query: string): boolean =>
  matchesSearch(
    query,
    [task.title, codeTaskProjectName(task), codeTaskProjectLabel(task)].join(' '),
  )

export function shortenPath(path: string): string {
  const segments = segmentsOf(path)
  if (segments.length <= 3) return path
  const separator = path.includes('\\') ? '\\' : '/'
  return ['…', ...segments.slice(-3)].join(separator)
}

// --- What the person has seen ---------------------------------------------------------------

interface CodeTaskSeen {
  /** Everything before it counts as seen. */
  readonly baseline: string
  /** Up to when the person has seen each task. */
  readonly seen: Readonly<Record<string, string>>
}

export const saveCodeTaskSeen = (state: CodeTaskSeen): void =>
  void writeStored(SEEN_KEY, JSON.stringify(state))

export function loadCodeTaskSeen(): CodeTaskSeen {
  const stored = readStoredJson(SEEN_KEY)
  if (isRecord(stored) && typeof stored['baseline'] === 'string' && isRecord(stored['seen'])) {
    const entries = Object.entries(stored['seen']).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string',
    )
    return { baseline: stored['baseline'], seen: Object.fromEntries(entries) }
  }
  const fresh = { baseline: new Date().toISOString(), seen: {} }
  saveCodeTaskSeen(fresh)
  return fresh
}

const isLater = (time: string, than: string): boolean => Date.parse(time) > Date.parse(than)

export const laterTime = (known: string, next: string): string =>
  isLater(next, known) ? next : known

export const isUnseenCompletion = (
  task: CodeTask,
  { seen, baseline }: CodeTaskSeen,
  selectedId: string | null,
): boolean =>
  task.id !== selectedId &&
  !task.archived &&
  task.status === 'completed' &&
  task.task_mode !== 'plan' &&
  isLater(task.updated_at, seen[task.id] ?? baseline)
