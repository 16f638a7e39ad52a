/*
 * Draws the page of coding tasks, for one project or for all, with header, toolbar, messages and
 * list. One object of choices holds search, filters and order; the toolbar changes it through a
 * single function, and the shown tasks are computed again from it. A project given from outside
 * overrules the project filter and also decides where a new task starts. Pinning and the other
 * task actions run through two hooks, whose errors appear in their own callout, apart from the
 * error of loading the list.
 */
import { useMemo, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Callout, Icon, PixelSprite } from '../../../ui'
import type { CodeProject } from '../../api/coding/records/projects'
import type { CodingSession } from '../../api/coding/records/session'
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
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { projectMenu } from '../places/project-menu'
import { CodeTaskRow } from './CodeTaskRow'
import {
  ALL,
  projectLabels,
  projectOptions,
  scopeOf,
  shownTasks,
  SORTS,
  STATUS_FILTERS,
  type TaskChoices,
} from './task-filters'
import { type CodeTaskActions, useCodeTaskMenu } from './use-code-task-menu'
import { useQuickPins } from './use-quick-pins'
import './code-tasks.css'

/**
 * A status of ALL and a project of ALL mean no filter; both are also what clearing goes back to.
 */
const FIRST_CHOICES: TaskChoices = {
  query: '',
  project: ALL,
  status: ALL,
  isArchived: false,
  sort: 'updated',
}

interface CodeTasksViewProps {
  readonly sessions: readonly CodingSession[]
  /**
   * The projects that exist now. Sessions may name one that is missing here, and then no new task
   * can be started in it.
   */
  readonly projects: readonly CodeProject[]
  /** Null for the tasks of all projects. */
  readonly projectId: string | null
  /**
   * Hides the list behind a skeleton just while there are no sessions; a reload leaves the rows in
   * place.
   */
  readonly loading: boolean
  /** Why the list could not be read. */
  readonly error: string
  readonly onOpen: (id: string) => void
  readonly onOpenProject: (projectId: string) => void
  /**
   * Gets the project to start in, or null for none in particular.
   */
  readonly onNewTask: (projectId: string | null) => void
  readonly onEditProject: (projectId: string) => void
  readonly onDeleteProject: (projectId: string) => void
  /** To the projects. */
  readonly onBack: () => void
  readonly onRetry: () => void
  readonly taskActions: CodeTaskActions
}

/** The coding tasks of one project or of all. Draw it anew for each project. */
export function CodeTasksView(props: CodeTasksViewProps) {
  const { sessions, projects, projectId, loading, error, taskActions } = props
  const t = useTexts('code')
  const [choices, setChoices] = useState(FIRST_CHOICES)
  const [actionError, setActionError] = useState<string | null>(null)
  // Builds on the choices of this render, so two calls in one handler would lose the first. Fields
  // that change together belong in one call.
  const choose = (fields: Partial<TaskChoices>) => setChoices({ ...choices, ...fields })
  // The labels come from sessions and projects together. They are memoized because the list of
  // shown tasks below depends on their identity.
  const labels = useMemo(() => projectLabels(sessions, projects), [sessions, projects])
  // The project of the page goes before the one in the filter; the filter counts when the page
  // shows all projects.
  const shown = useMemo(
    () => shownTasks(sessions, labels, { ...choices, project: projectId ?? choices.project }),
    [sessions, labels, choices, projectId],
  )
  // Everything the page could show, before search and filters. It decides whether there is a
  // toolbar at all.
  const scoped = sessions.filter(({ project_id: id }) => projectId === null || id === projectId)
  // Archived and open tasks are counted apart. With 12 tasks, 3 of them archived, the total is 9
  // in the open view; if a search leaves 4, the toolbar reports 4 of 9.
  const total = scoped.filter(({ archived }) => archived === choices.isArchived).length
  // Where a new task would go: worked out from the project of the page and the chosen filter.
  const scope = scopeOf(projectId, choices.project)
  // Without a scope a task can always be started; with one, its project must still be in the list.
  const canStart = scope === null || projects.some(({ id }) => id === scope)
  const startTask = () => props.onNewTask(scope)
  // The tasks that the hook returns are not taken here; the rows are drawn from the sessions
  // themselves.
  const { isPinning, togglePinned } = useQuickPins(
    sessions,
    taskActions.onSetPinned,
    setActionError,
  )
  // The spread comes first so that the page's own error and pin handlers take precedence.
  const { items, dialogs } = useCodeTaskMenu({
    ...taskActions,
    onError: setActionError,
    onTogglePinned: togglePinned,
  })
  // The start of two text keys, for title and description; the archived view also offers no button
  // for a new task.
  const empty = choices.isArchived ? 'tasksView.emptyArchived' : 'tasksView.empty'
  // After a failed load without sessions the list is left out entirely, so that nobody reads "no
  // tasks" where the answer is unknown. With sessions at hand, the error stands above the rows.
  // Clearing from the empty result resets search, project and status but stays in the archived or
  // open view.
  return (
    <CollectionPage name={`code-tasks:${projectId ?? ''}`}>
      <Header {...props} labels={labels} canStart={canStart && !loading} onStart={startTask} />
      {(loading || error || scoped.length > 0) && (
        <Toolbar
          {...{ choices, choose, labels, sessions, projects, projectId }}
          counts={
            !loading &&
            !error &&
            (shown.length === total
              ? t('tasksView.count', { count: total })
              : t('tasksView.filteredCount', { shown: shown.length, total }))
          }
        />
      )}
      {actionError && <Callout variant="danger">{actionError}</Callout>}
      {error && (
        <Callout
          variant="danger"
          actions={
            <Button size="sm" onClick={props.onRetry}>
              {t('personalSkill.tryAgain')}
            </Button>
          }
        >
          {error}
        </Callout>
      )}
      {!(error && sessions.length === 0) && (
        <CollectionContainer
          loading={loading && sessions.length === 0}
          skeleton="rows"
          skeletonCount={4}
          total={total}
          shown={shown.length}
          query={choices.query}
          noMatchTitle={t('tasksView.noMatch')}
          clearLabel={t('tasksView.clearFilters')}
          onClear={() => choose({ query: '', project: ALL, status: ALL })}
          empty={{
            icon: <PixelSprite name="vekko" size={48} />,
            title: t(`${empty}.title`),
            description: t(`${empty}.description`),
            action:
              choices.isArchived || !canStart
                ? undefined
                : { label: t('tasksView.empty.action'), onClick: startTask },
          }}
        >
          <CollectionSection
            className="has-columns code-task-rows"
            aria-label={t(projectId ? 'tasksView.projectTasks' : 'sidebarSessions.title')}
          >
            <LongList items={shown}>
              {(session) => (
                <CodeTaskRow
                  key={session.id}
                  task={session}
                  project={projectId === null ? (labels.get(session.project_id ?? '') ?? '') : null}
                  menu={() => items(session, { pinBusy: isPinning(session.id) })}
                  onOpen={props.onOpen}
                  onOpenProject={props.onOpenProject}
                />
              )}
            </LongList>
          </CollectionSection>
        </CollectionContainer>
      )}
      {dialogs}
    </CollectionPage>
  )
}

type Labels = ReturnType<typeof projectLabels>

interface HeaderProps extends CodeTasksViewProps {
  readonly labels: Labels
  /**
   * Already false while the list loads, whatever the project.
   */
  readonly canStart: boolean
  /**
   * Takes no project, as the page has bound the scope to it.
   */
  readonly onStart: () => void
}

function Header(props: HeaderProps) {
  const { projects, projectId, labels, canStart, onStart } = props
  const t = useTexts('code')
  // Undefined on the page of all tasks and for a project that is gone. The title can still come
  // from the labels then, but the menu to edit or delete is not drawn.
  const project = projects.find(({ id }) => id === projectId)
  return (
    <CollectionHeader
      title={
        projectId === null
          ? t('tasksView.allTasks')
          : (labels.get(projectId) ?? t('tasksView.unavailableProject'))
      }
      subtitle={projectId !== null && t('tasksView.projectSubtitle')}
      onBack={projectId === null ? undefined : props.onBack}
      backLabel={t('sidebarSessions.projects')}
      actions={
        <>
          {project && (
            <MoreActionsMenu
              label={t('tasksView.projectActions', { name: project.name })}
              align="end"
              items={() =>
                projectMenu(t, {
                  // The menu entries know no project, so the id is bound here.
                  onEdit: () => props.onEditProject(project.id),
                  onDelete: () => props.onDeleteProject(project.id),
                })
              }
            />
          )}
          <Button variant="primary" disabled={!canStart} onClick={onStart}>
            <Icon of="plus" size={14} />
            {t('tasksView.newTask')}
          </Button>
        </>
      }
    />
  )
}

interface ToolbarProps extends Pick<CodeTasksViewProps, 'sessions' | 'projects' | 'projectId'> {
  readonly choices: TaskChoices
  /**
   * Takes just the fields that change; the others keep their value.
   */
  readonly choose: (fields: Partial<TaskChoices>) => void
  readonly labels: Labels
  /**
   * False while loading and after an error, when a number would say nothing reliable.
   */
  readonly counts: string | false
}

function Toolbar(props: ToolbarProps) {
  const { choices, choose, labels, sessions, projects, projectId, counts } = props
  const t = useTexts('code')
  // One description serves both the menu and the chips, so a filter added here appears in both.
  // The project filter exists only on the page of all tasks, since a given project would overrule
  // it anyway.
  const filters: readonly FilterDescriptor[] = [
    ...(projectId === null
      ? [
          {
            id: 'project',
            label: t('tasksView.filters.project'),
            value: choices.project,
            allValue: ALL,
            options: projectOptions(labels, sessions, projects),
            onChange: (project: string) => choose({ project }),
          },
        ]
      : []),
    {
      id: 'status',
      label: t('tasksView.filters.status'),
      value: choices.status,
      allValue: ALL,
      options: STATUS_FILTERS.map(({ value, label }) => ({ value, label: t(label) })),
      onChange: (status) => choose({ status }),
    },
    {
      id: 'archived',
      label: t('sidebarSessions.archived'),
      toggle: true,
      value: choices.isArchived,
      onChange: (isArchived) => choose({ isArchived }),
    },
  ]
  // Clearing the chips resets what is a filter, the archived switch included, and leaves search
  // text and order alone. The clear button of an empty result differs: it empties the search and
  // keeps the archived switch.
  return (
    <CollectionToolbar
      search={
        <CollectionSearch
          value={choices.query}
          placeholder={t('tasksView.search')}
          onChange={(query) => choose({ query })}
        />
      }
      filter={<CollectionFilterMenu filters={filters} />}
      sort={
        <CollectionSort
          value={choices.sort}
          options={SORTS.map(({ id, label }) => ({ id, label: t(label) }))}
          onChange={(sort) => choose({ sort })}
        />
      }
      chips={
        <ActiveFilterChips
          filters={filters}
          onClear={() => choose({ project: ALL, status: ALL, isArchived: false })}
        />
      }
      counts={counts}
    />
  )
}
