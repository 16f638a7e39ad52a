/*
 * Lists the projects as cards or rows, with search, order and a menu on each. The words and the
 * order live in a store of the module, the view comes from the collection hook, and
 * `shownProjects` works out from the known projects what is drawn. Opening an item leads to its
 * tasks. Creating, changing and deleting only set the dialog store, whose dialogs are drawn apart
 * from this screen, so nothing here waits for them.
 */
import { useMemo } from 'react'
import { formatList, useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { changerOf, createStore, useStore } from '../../../lib/store'
import { Button, Icon, PixelSprite } from '../../../ui'
import type { CodeProject } from '../../api/coding/records/projects'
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
import { ItemCard, ListItem } from '../../components/collection/items'
import { LongList } from '../../components/collection/LongList'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import {
  useCollectionView,
  type CollectionView,
} from '../../components/collection/use-collection-view'
import { formatCodeRelativeTime } from '../../lib/code-tasks/relative-time'
import { loadCodeProjects, useKnownProjects } from '../data/use-code-projects'
import { askToDeleteProject, openProjectSettings } from '../places/project-dialog'
import { showCodeRoute } from '../places/steps'
import { projectMenu } from '../places/project-menu'
import { shownProjects, SORTS, type ProjectSort } from './project-order'
import './code-projects.css'

const VIEW_KEY = 'vekko:code-projects-view'

interface Choices {
  readonly query: string
  readonly sort: ProjectSort
}

/** Who comes back finds the list as they left it. */
const choices = createStore<Choices>({ query: '', sort: 'updated' })
/**
 * Takes only the part that changes: a call with `query` leaves `sort` as it is.
 */
const choose = changerOf(choices)

/**
 * Null stands for a project that doesn't exist yet, so the settings open without one.
 */
const createProject = () => openProjectSettings(null)

/** What coding tasks work on: folders and repositories, with all that their tasks share. */
export function CodeProjectsView() {
  const t = useTexts('code')
  const { projects, loading, error } = useKnownProjects()
  const { query, sort } = useStore(choices)
  const { effectiveView: view, setView } = useCollectionView(VIEW_KEY)
  // Filtering and sorting go through all projects and parse their dates, so they are done again
  // only when the list, the words or the order change.
  const shown = useMemo(() => shownProjects(projects, query, sort), [projects, query, sort])
  // Serves the grid and the list alike, so the key is set here once and the item picks its own
  // shape from `view`.
  const drawItem = (project: CodeProject) => (
    <ProjectItem key={project.id} project={project} view={view} />
  )
  // The toolbar is missing only when loading has ended without an error and there are no projects
  // at all. It goes by `projects`, not by `shown`: with five projects and words that match none,
  // the container gets a total of 5 and 0 shown, and the search field stays so that the words can
  // be changed.
  return (
    <CollectionPage name="code-projects">
      <CollectionHeader
        title={t('projects.title')}
        subtitle={t('projects.subtitle')}
        actions={
          <Button variant="primary" onClick={createProject}>
            <Icon of="plus" size={14} />
            {t('projects.new')}
          </Button>
        }
      />
      {(loading || error || projects.length > 0) && (
        <CollectionToolbar
          search={
            <CollectionSearch
              value={query}
              placeholder={t('projects.search')}
              hasShortcut={false}
              onChange={(next) => choose({ query: next })}
            />
          }
          sort={
            <CollectionSort
              value={sort}
              options={SORTS.map((id) => ({ id, label: t(`projects.sort.${id}`) }))}
              onChange={(next) => choose({ sort: next })}
            />
          }
          view={<ViewModeToggle value={view} onValueChange={setView} />}
        />
      )}
      <CollectionContainer
        loading={loading}
        failure={error ? { title: error, onRetry: () => void loadCodeProjects() } : null}
        skeleton={view === 'grid' ? 'cards' : 'rows'}
        skeletonCount={4}
        total={projects.length}
        shown={shown.length}
        query={query}
        onClear={() => choose({ query: '' })}
        empty={{
          icon: <PixelSprite name="vekko" size={48} />,
          title: t('projects.empty.title'),
          description: t('projects.empty.description'),
          action: { label: t('projects.empty.action'), onClick: createProject },
        }}
      >
        {view === 'grid' ? (
          <CollectionGrid items={shown}>{drawItem}</CollectionGrid>
        ) : (
          <CollectionSection
            className="has-columns code-project-rows"
            aria-label={t('projects.listAriaLabel')}
          >
            <LongList items={shown}>{drawItem}</LongList>
          </CollectionSection>
        )}
      </CollectionContainer>
    </CollectionPage>
  )
}

interface ProjectItemProps {
  readonly project: CodeProject
  readonly view: CollectionView
}

function ProjectItem({ project, view }: ProjectItemProps) {
  // The result isn't used. The relative time below is worked out while rendering, so an item has
  // to render again as time passes, or it would go on showing an old age.
  usePassingTime()
  const t = useTexts('code')
  const { id, name, resources, updated_at: updatedAt } = project
  // Both components take the same props, so one piece of JSX serves them. Changing the view
  // changes the component type, and React mounts the items anew.
  const Item = view === 'grid' ? ItemCard : ListItem
  // The description joins the names of the project's resources, which the search also looks
  // through. The dot between count and time is drawn on cards only.
  return (
    <Item
      leading={<Icon of="folder" />}
      title={name}
      description={formatList(resources.map((resource) => resource.name))}
      onActivate={() => showCodeRoute('tasks', id)}
      activateLabel={t('projects.viewTasks', { name })}
      meta={
        <>
          <span>{t('projects.resourceCount', { count: resources.length })}</span>
          {view === 'grid' && ' · '}
          <time dateTime={updatedAt}>{formatCodeRelativeTime(updatedAt)}</time>
        </>
      }
      actions={
        <MoreActionsMenu
          label={t('projects.actionsAriaLabel', { name })}
          align="end"
          items={() =>
            projectMenu(t, {
              // Goes by the id, not the project: the dialog looks the project up in the known list
              // itself and so gets its current state.
              onEdit: () => openProjectSettings(id),
              // Only asks. The project is removed once the person confirms in the dialog.
              onDelete: () => askToDeleteProject(id),
            })
          }
        />
      }
    />
  )
}
