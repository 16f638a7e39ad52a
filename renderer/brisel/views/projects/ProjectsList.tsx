/*
 * Shows the list of projects with search, sorting, a switch between grid and rows, and counts.
 * Query and sort live in a store outside the components, so they survive when the page is closed,
 * and the toolbar and the list read the same values. Projects, tasks and pins come from other
 * stores and pass through three steps, listing, sorting and searching, before they are drawn. The
 * container receives the loading state, a possible failure and both totals along with the drawn
 * items.
 */
import { useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { changerOf, createStore, useStore } from '../../../lib/store'
import { Button, Icon, PixelSprite } from '../../../ui'
import { CollectionContainer } from '../../components/collection/CollectionContainer'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { CollectionGrid, CollectionSection } from '../../components/collection/CollectionSection'
import {
  CollectionSearch,
  CollectionSort,
  CollectionToolbar,
  ViewModeToggle,
} from '../../components/collection/CollectionToolbar'
import { LongList } from '../../components/collection/LongList'
import { useCollectionView } from '../../components/collection/use-collection-view'
import { startNewProject } from '../../components/project/new-project'
import { pinKey, pinnedProjects } from '../../state/data/pinned-projects'
import { reloadProjects } from '../../state/data/projects'
import { projects, projectsStatus } from '../../state/store/projects'
import { agentLabel } from '../../state/store/server'
import { listedTasks } from '../../state/store/tasks'
import {
  findProjects,
  listProjects,
  sortProjects,
  type ListedProject,
  type ProjectSort,
} from './project-search'
import { ProjectItem } from './ProjectItem'

const VIEW_KEY = 'vekko:projects-view'

interface Choices {
  readonly query: string
  readonly sort: ProjectSort
}

/** Who comes back finds the list as they left it. */
const choices = createStore<Choices>({ query: '', sort: 'recent' })
const choose = changerOf(choices)

/**
 * Pairs of the sort id kept in the store and the last part of its text key: "most-active" is
 * labelled by projectsView.sort.mostActive. "as const" keeps the literal types, so an id stays a
 * valid ProjectSort.
 */
const SORTS = [
  ['recent', 'recent'],
  ['name', 'name'],
  ['most-active', 'mostActive'],
  ['least-active', 'leastActive'],
] as const

/** All projects, the person's own and those that others share. */
export function ProjectsList() {
  const t = useTexts('projects')
  // Counted before the search. The toolbar depends on this number and not on the found ones;
  // otherwise a query without a match would take away the very field needed to change it.
  const total = useStore(projects).length
  const shell = useTexts('shell')
  // "loading" shows the toolbar even with no projects yet and withholds the counts; "failed" gives
  // the container a message with a retry.
  const status = useStore(projectsStatus)
  const isLoading = status === 'loading'
  const { query } = useStore(choices)
  // An empty label falls back too, which ?? would not do.
  const agent = useStore(agentLabel) || t('projectsView.theAgent')
  const shown = useShownProjects()
  const { effectiveView: view, setView } = useCollectionView(VIEW_KEY)
  // Serves both the grid and the long list. The key falls back from id to name to path, so a
  // project without an id still has one.
  const drawItem = ({ project, tasks }: ListedProject) => (
    <ProjectItem
      key={project.id ?? project.name ?? project.path}
      project={project}
      tasks={tasks}
      view={view}
    />
  )
  return (
    <CollectionPage name="projects">
      <CollectionHeader
        title={t('projectsView.title')}
        subtitle={t('projectsView.subtitle', { agent })}
        actions={
          <Button variant="primary" onClick={() => void startNewProject()}>
            <Icon of="plus" size={14} />
            {t('projectsView.newProject')}
          </Button>
        }
      />
      {(isLoading || total > 0) && (
        <Toolbar
          shown={shown}
          view={<ViewModeToggle value={view} onValueChange={setView} />}
          isLoading={isLoading}
        />
      )}
      <CollectionContainer
        loading={isLoading}
        failure={
          status === 'failed'
            ? {
                title: shell('loadStatus.failed', { what: t('projectsView.title') }),
                onRetry: () => void reloadProjects(),
              }
            : null
        }
        skeleton={view === 'grid' ? 'cards' : 'rows'}
        total={total}
        shown={shown.length}
        query={query}
        onClear={() => choose({ query: '' })}
        empty={{
          icon: <PixelSprite name="vekko" size={48} />,
          title: t('projectsView.empty.title'),
          description: t('projectsView.empty.description'),
          action: {
            label: t('projectsView.empty.action'),
            onClick: () => void startNewProject(),
          },
        }}
      >
        {view === 'grid' ? (
          <CollectionGrid items={shown}>{drawItem}</CollectionGrid>
        ) : (
          <CollectionSection>
            <LongList items={shown}>{drawItem}</LongList>
          </CollectionSection>
        )}
      </CollectionContainer>
    </CollectionPage>
  )
}

/**
 * Each step has its own memo, so a change repeats only what depends on it: typing in the search
 * runs findProjects alone, a new sort or pin also sorts again, and a change of projects or tasks
 * runs all three.
 */
function useShownProjects(): readonly ListedProject[] {
  const all = useStore(projects)
  const tasks = useStore(listedTasks)
  const pinned = useStore(pinnedProjects)
  const { query, sort } = useStore(choices)
  const listed = useMemo(() => listProjects(all, tasks), [all, tasks])
  const sorted = useMemo(
    () => sortProjects(listed, sort, (project) => pinned.has(pinKey(project))),
    [listed, sort, pinned],
  )
  return useMemo(() => findProjects(sorted, query), [sorted, query])
}

interface ToolbarProps {
  readonly shown: readonly ListedProject[]
  readonly view: React.ReactNode
  readonly isLoading: boolean
}

/**
 * Reads query and sort from the store itself, so only the found projects, the finished view switch
 * and the loading flag are passed in.
 */
function Toolbar({ shown, view, isLoading }: ToolbarProps) {
  const t = useTexts('projects')
  const { query, sort } = useStore(choices)
  return (
    <CollectionToolbar
      search={
        <CollectionSearch
          value={query}
          placeholder={t('projectsView.searchPlaceholder')}
          onChange={(next) => choose({ query: next })}
        />
      }
      sort={
        <CollectionSort
          value={sort}
          options={SORTS.map(([id, key]) => ({ id, label: t(`projectsView.sort.${key}`) }))}
          onChange={(next) => choose({ sort: next })}
        />
      }
      view={view}
      counts={!isLoading && <Counts shown={shown} isFiltered={query.trim() !== ''} />}
    />
  )
}

interface CountsProps {
  readonly shown: readonly ListedProject[]
  /**
   * Taken from the trimmed query, so a search of nothing but spaces shows the plain total.
   */
  readonly isFiltered: boolean
}

/**
 * The total covers all projects, but pins are counted among the shown ones only. With 12 projects,
 * a search that leaves 3 and one of those pinned, the text gets filtered 3, total 12 and pinned 1.
 * With no pinned project in view that last part is left out.
 */
function Counts({ shown, isFiltered }: CountsProps) {
  const t = useTexts('projects')
  const total = useStore(projects).length
  const pinned = useStore(pinnedProjects)
  const count = shown.filter(({ project }) => pinned.has(pinKey(project))).length
  return (
    <>
      {isFiltered
        ? t('projectsView.counts.filtered', { filtered: shown.length, total })
        : t('projectsView.counts.total', { count: total })}
      {count > 0 && ` · ${t('projectsView.counts.pinned', { count })}`}
    </>
  )
}
