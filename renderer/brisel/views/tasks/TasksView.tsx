/*
 * Shows the tasks of all projects as one list that can be searched, sorted and narrowed to a
 * project. The toolbar writes what is chosen to a store of this module, and the list reads it from
 * there, so neither has to pass it to the other. Tasks and schedules are first joined to entries,
 * then sorted, then filtered; the result goes to the rows, its length to the counts. Mounting the
 * view also asks for older tasks, which arrive through the same task store.
 */
import { useEffect, useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { changerOf, createStore, useStore } from '../../../lib/store'
import { PixelSprite } from '../../../ui'
import { CollectionContainer } from '../../components/collection/CollectionContainer'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { CollectionSection } from '../../components/collection/CollectionSection'
import {
  CollectionSearch,
  CollectionSort,
  CollectionToolbar,
} from '../../components/collection/CollectionToolbar'
import {
  ActiveFilterChips,
  CollectionFilterMenu,
  type FilterDescriptor,
} from '../../components/collection/filters'
import { LongList } from '../../components/collection/LongList'
import {
  groupTasksBySchedule,
  isEntryRunning,
  keyOfEntry,
} from '../../components/task-rows/task-entries'
import { ScheduledTaskRow, TaskColumns, TaskRow } from '../../components/task-rows/TaskRow'
import { loadOlderTasks, refreshData } from '../../state/data/refresh'
import { useListedSchedules } from '../../state/data/schedules'
import { projects } from '../../state/store/projects'
import { listedTasks, tasksStatus } from '../../state/store/tasks'
import { useRunning } from '../../state/store/work'
import {
  ALL_PROJECTS,
  filterEntries,
  projectsOfTasks,
  sortable,
  sortEntries,
  type SortableEntry,
  type TaskSort,
} from './task-search'

interface Choices {
  /**
   * Kept as typed, spaces and capitals included, because the search field shows it again. It is
   * folded only when entries are filtered.
   */
  readonly query: string
  readonly sort: TaskSort
  /**
   * The raw name of a project, not its label, or ALL_PROJECTS for no restriction.
   */
  readonly project: string
}

/** Who comes back finds the list as they left it. */
const choices = createStore<Choices>({ query: '', sort: 'recent', project: ALL_PROJECTS })

/**
 * Callers pass just the fields that change, so typing a query leaves the sort and the project
 * alone.
 */
const choose = changerOf(choices)
/**
 * Leaves the sort as it is: an order hides nothing, so it is no filter to clear. Both the empty
 * result and the filter chips use this.
 */
const clear = (): void => choose({ query: '', project: ALL_PROJECTS })

/** All tasks of all projects. */
export function TasksView() {
  const t = useTexts('shell')
  const { query } = useStore(choices)
  const total = useStore(listedTasks).length
  const status = useStore(tasksStatus)
  // Only a first load counts. While tasks are already there, a reload keeps them on screen instead
  // of putting the skeleton in their place.
  const isLoading = status === 'loading' && total === 0
  const shown = useShownEntries()
  // The empty dependency list ties this to mounting, not to every render. `void` drops the
  // promise, since an effect may return nothing but a cleanup function.
  useEffect(() => void loadOlderTasks(), [])
  return (
    <CollectionPage name="tasks">
      <CollectionHeader title={t('mobile.tasks')} subtitle={t('tasks.subtitle')} />
      {(isLoading || total > 0) && <Toolbar shown={shown.length} total={total} />}
      <CollectionContainer
        loading={isLoading}
        failure={
          status === 'failed'
            ? { title: t('sidebar.loadFailed'), onRetry: () => void refreshData() }
            : null
        }
        skeleton="rows"
        total={total}
        shown={shown.length}
        query={query}
        onClear={clear}
        noMatchTitle={t('tasks.noMatch')}
        clearLabel={t('tasks.clearFilters')}
        empty={{
          icon: <PixelSprite name="vekko" size={48} />,
          title: t('sidebar.noTasks'),
          description: t('tasks.emptyDescription'),
        }}
      >
        <Rows shown={shown} />
      </CollectionContainer>
    </CollectionPage>
  )
}

/**
 * Works in three memoized steps, ordered by how seldom their input changes. A keystroke repeats
 * only the filter, another sort repeats sorting and filtering, and only new tasks, schedules or
 * texts build the entries again.
 */
function useShownEntries(): readonly SortableEntry[] {
  const chat = useTexts('chat')
  const tasks = useStore(listedTasks)
  const scheduled = useListedSchedules()
  const { query, sort, project } = useStore(choices)
  // `chat` is a dependency because the translated name for an untitled schedule becomes part of
  // the entry, both as its title and in the text that is searched.
  const entries = useMemo(
    () =>
      groupTasksBySchedule(tasks, scheduled).map((entry) =>
        sortable(entry, chat('taskRows.scheduledTask')),
      ),
    [tasks, scheduled, chat],
  )
  const sorted = useMemo(() => sortEntries(entries, sort), [entries, sort])
  // Filtering after sorting is enough, as the filter keeps the order it is given.
  return useMemo(() => filterEntries(sorted, query, project), [sorted, query, project])
}

interface ToolbarProps {
  readonly shown: number
  readonly total: number
}

function Toolbar({ shown, total }: ToolbarProps) {
  const t = useTexts('shell')
  const { query, sort, project } = useStore(choices)
  const tasks = useStore(listedTasks)
  const all = useStore(projects)
  // Maps raw names to labels. Options carry the raw name as their value, since entries are
  // compared with that and not with what is displayed.
  const named = useMemo(() => projectsOfTasks(tasks, all), [tasks, all])
  // One description serves both the menu and the chips, so the two agree on what is active. The
  // value equal to `allValue` stands for no filter.
  const filters: readonly FilterDescriptor[] = [
    {
      id: 'project',
      label: t('tasks.sort.project'),
      value: project,
      allValue: ALL_PROJECTS,
      options: [
        { value: ALL_PROJECTS, label: t('tasks.allProjects') },
        ...[...named].map(([value, label]) => ({ value, label })),
      ],
      onChange: (next) => choose({ project: next }),
    },
  ]
  // Trimmed, because a query of spaces alone hides nothing and should leave the plain count in
  // place.
  const isFiltered = query.trim() !== '' || project !== ALL_PROJECTS
  return (
    <CollectionToolbar
      search={
        <CollectionSearch
          value={query}
          placeholder={t('tasks.searchPlaceholder')}
          onChange={(next) => choose({ query: next })}
        />
      }
      filter={<CollectionFilterMenu filters={filters} />}
      sort={
        <CollectionSort
          value={sort}
          options={[
            { id: 'recent', label: t('tasks.sort.recent') },
            { id: 'name', label: t('tasks.sort.name') },
            { id: 'project', label: t('tasks.sort.project') },
          ]}
          onChange={(next) => choose({ sort: next })}
        />
      }
      chips={<ActiveFilterChips filters={filters} onClear={clear} />}
      counts={
        total > 0 &&
        (isFiltered
          ? t('tasks.countFiltered', { shown, total })
          : t('mobile.taskCount', { count: total }))
      }
    />
  )
}

/**
 * Of names equally long the first wins, and without names the result is an empty string, thanks to
 * the start value of `reduce`.
 */
const longest = (names: readonly string[]): string =>
  names.reduce((one, other) => (other.length > one.length ? other : one), '')

/**
 * The columns are told about the shown rows as a whole: their longest project name and whether one
 * of them is running. Both therefore change with the filter, not only with the tasks.
 */
function Rows({ shown }: { readonly shown: readonly SortableEntry[] }) {
  const isRunning = useRunning()
  return (
    <CollectionSection className="has-columns">
      <TaskColumns
        project={longest(shown.map(({ project }) => project))}
        hasRunning={shown.some(({ entry }) => isEntryRunning(entry, isRunning))}
      />
      <LongList items={shown}>
        {({ entry }) =>
          entry.kind === 'task' ? (
            <TaskRow key={keyOfEntry(entry)} task={entry.task} showsProject />
          ) : (
            <ScheduledTaskRow key={keyOfEntry(entry)} group={entry} showsProject />
          )
        }
      </LongList>
    </CollectionSection>
  )
}
