/*
 * Draws the library page for artifacts. Records from the artifacts store get their audiences,
 * become a flat list in listArtifacts, are sorted, and are then narrowed by search and filters
 * before Sections draws them as a grid or as rows. The search text, order and filters sit in a
 * store outside the component, so they outlive the page being closed. Loading ends when the
 * artifacts have arrived and, in an organisation, when its sharing rules have too or a time limit
 * has run out. While the page is mounted, it also watches for an artifact being closed, to have
 * its comments counted again.
 */
import { useEffect, useMemo, useState, type ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { changerOf, createStore, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { Icon, PixelSprite, type IconName } from '../../../ui'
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
import { ActiveFilterChips, CollectionFilterMenu } from '../../components/collection/filters'
import { LongList } from '../../components/collection/LongList'
import {
  useCollectionView,
  type CollectionView,
} from '../../components/collection/use-collection-view'
import { surfaceNotes } from '../../components/shell/surface-notes'
import { useOrgMode } from '../../lib/feature-flags'
import {
  ARTIFACT_SECTIONS,
  artifactSectionTitle,
  type ArtifactSection,
} from '../../lib/sharing/sharing-texts'
import { openedArtifact } from '../../state/artifacts/opened'
import { artifacts, artifactsStatus, reloadArtifacts } from '../../state/data/artifacts'
import { orgSharing } from '../../state/data/org-sharing'
import { useOrgSharing } from '../../state/people/org-sharing'
import { agentLabel } from '../../state/store/server'
import { ArtifactItem } from './ArtifactItem'
import {
  findArtifacts,
  listArtifacts,
  NO_FILTER,
  sortArtifacts,
  SORTS,
  type ArtifactSort,
  type Filtering,
  type ListedArtifact,
} from './artifact-list'
import { useAudiences } from './audiences'
import { countCommentsAgain } from './comment-counts'
import { MembersContext, useMembersOf } from './members'
import { SharedApps } from './SharedApps'
import { useArtifactFilters } from './use-artifact-filters'
import { useProjectOf } from './use-project-of'
import './artifacts.css'

/**
 * Handed to useCollectionView, so the choice between grid and rows is kept apart from the choices
 * below.
 */
const VIEW_KEY = 'vekko:artifacts-view'

interface Choices {
  readonly query: string
  readonly sort: ArtifactSort
  readonly filtering: Filtering
}

/** Who comes back finds the library as they left it. */
const choices = createStore<Choices>({ query: '', sort: 'published', filtering: NO_FILTER })
/**
 * Callers pass just the fields that they change, so a new sort order leaves the query and the
 * filters as they were.
 */
const choose = changerOf(choices)
/**
 * Resets the filters but leaves the search text. The onClear of the container below empties both,
 * since there either one may be the reason that nothing matches.
 */
const clearFilters = (): void => choose({ filtering: NO_FILTER })

/** Everything that the agent made. */
export function ArtifactsView() {
  const t = useTexts('artifacts')
  const s = useTexts('shell')
  const agent = useStore(agentLabel)
  const { query, sort, filtering } = useStore(choices)
  const isOrganization = useOrgMode()
  const isLoading = useIsLoading()
  const hasFailed = useStore(artifactsStatus) === 'failed'
  const known = useAudiences(useStore(artifacts), isOrganization)
  const { teams, orgName } = useOrgSharing(true)
  // This is the whole library before search and filters. The toolbar, the total and the filter
  // menu are based on it, not on what is shown.
  const listed = useMemo(
    () => listArtifacts(known, isOrganization, teams.teams),
    [known, isOrganization, teams.teams],
  )
  const members = useMembersOf(listed, orgName, teams.teams)
  // The query is not a dependency here, so typing in the search does not by itself cause a new
  // sort. Filtering afterwards keeps this order.
  const sorted = useMemo(() => sortArtifacts(listed, sort), [listed, sort])
  // The hook gets the stored choice and returns the one to apply. The search below must use
  // filters.effective, not filtering, or the list could differ from what the filter menu and the
  // chips say.
  const filters = useArtifactFilters(listed, members, filtering, (next) =>
    choose({ filtering: next }),
  )
  const shown = useMemo(
    () => findArtifacts(sorted, query, filters.effective),
    [sorted, query, filters.effective],
  )
  const { effectiveView: view, setView } = useCollectionView(VIEW_KEY)
  // watchComments returns its unsubscribe function, which React runs as the cleanup. The empty
  // list keeps it to one subscription for as long as the page is mounted.
  useEffect(watchComments, [])
  // The toolbar depends on listed and not on shown. A search without a match would otherwise
  // remove the very field in which it can be changed.
  return (
    <CollectionPage name="artifacts">
      <CollectionHeader
        title={t('artifactsView.title')}
        subtitle={t(`artifactsView.${host.offers.account ? 'subtitle' : 'subtitleUnshared'}`, {
          agent,
        })}
      />
      <SharedApps />
      {(isLoading || listed.length > 0) && (
        <CollectionToolbar
          search={
            <CollectionSearch
              value={query}
              placeholder={t('artifactsView.search')}
              onChange={(next) => choose({ query: next })}
            />
          }
          filter={
            filters.descriptors.length > 0 && <CollectionFilterMenu filters={filters.descriptors} />
          }
          chips={<ActiveFilterChips filters={filters.descriptors} onClear={clearFilters} />}
          sort={
            <CollectionSort
              value={sort}
              options={SORTS.map((id) => ({ id, label: t(`artifactsView.sort.${id}`) }))}
              onChange={(next) => choose({ sort: next })}
            />
          }
          view={<ViewModeToggle value={view} onValueChange={setView} />}
        />
      )}
      <CollectionContainer
        loading={isLoading}
        failure={
          hasFailed
            ? {
                title: s('loadStatus.failed', { what: t('artifactsView.title') }),
                onRetry: () => void reloadArtifacts(),
              }
            : null
        }
        skeleton={view === 'grid' ? 'cards' : 'rows'}
        total={listed.length}
        shown={shown.length}
        query={query}
        noMatchTitle={filters.isActive ? t('artifactsView.filter.noMatch') : undefined}
        clearLabel={filters.isActive ? t('artifactsView.filter.clear') : undefined}
        onClear={() => choose({ query: '', filtering: NO_FILTER })}
        empty={{
          icon: <PixelSprite name="scroll" size={42} />,
          title: t('artifactsView.emptyTitle'),
          description: t('artifactsView.emptyBody', { agent }),
          children: <p className="artifacts-note">{surfaceNotes(host.isWeb).artifactsNote}</p>,
        }}
      >
        <MembersContext value={members}>
          <Sections shown={shown} view={view} />
        </MembersContext>
      </CollectionContainer>
    </CollectionPage>
  )
}

/** An organisation's rules say how the library is divided. It is not worth a longer wait. */
const RULES_WITHIN_MS = 4000

/**
 * True until the page has enough to draw. With artifacts after 1 second and rules after 10, it
 * turns false at 5 seconds, when the 4000 ms are over. With rules after 3 seconds, it turns false
 * at 3.
 */
function useIsLoading(): boolean {
  // A failed load counts as loaded here, so that the page gets to show the failure and its retry.
  const isLoaded = useStore(artifactsStatus) !== 'loading'
  const isOrganization = useOrgMode()
  // Outside an organisation the rules are not waited for, whatever their status.
  const isWaiting = useStore(orgSharing).status === 'loading' && isOrganization
  const [isLate, setIsLate] = useState(false)
  useEffect(() => {
    // The time limit starts only once the artifacts are there, because until then the page is
    // loading anyway.
    if (!isLoaded || !isWaiting) return
    // The third argument of setTimeout is passed on, so this calls setIsLate(true). Nothing sets
    // it back, so rules that load again later do not bring the skeleton back on this mount.
    const timer = setTimeout(setIsLate, RULES_WITHIN_MS, true)
    return () => clearTimeout(timer)
  }, [isLoaded, isWaiting])
  return !isLoaded || (isWaiting && !isLate)
}

/** Whoever closes an artifact may have commented on it. */
function watchComments(): () => void {
  // Keeps the previous value, because closing can only be told from the change between two values.
  let last = openedArtifact.get()
  return openedArtifact.subscribe(() => {
    const next = openedArtifact.get()
    // Only going from an open artifact to none counts as closing. Moving straight from one
    // artifact to another does not start a new count for the first.
    if (last && !next) countCommentsAgain(last.artifact)
    last = next
  })
}

/**
 * The satisfies clause makes a new section without an icon a type error.
 */
const SECTION_ICONS = {
  mine: 'person',
  shared_with_me: 'people',
} as const satisfies Readonly<Record<ArtifactSection, IconName>>

interface SectionsProps {
  readonly shown: readonly ListedArtifact[]
  readonly view: CollectionView
}

/** Where members share, their own and that of others stand apart. */
function Sections({ shown, view }: SectionsProps) {
  // Without sharing there is one list without a heading, and the section of each artifact is
  // ignored.
  const isShared = useStore(orgSharing).capabilities.enabled
  if (!isShared) return <Items shown={shown} view={view} />
  return ARTIFACT_SECTIONS.map((section) => {
    // The filter keeps the order of shown, so the chosen sort holds within each section, while
    // ARTIFACT_SECTIONS sets the order of the sections.
    const own = shown.filter((one) => one.section === section)
    // An empty section loses its heading too.
    if (own.length === 0) return null
    return (
      <Items
        key={section}
        shown={own}
        view={view}
        title={
          <>
            <Icon of={SECTION_ICONS[section]} size={12} />
            {artifactSectionTitle(section)}
          </>
        }
      />
    )
  })
}

function Items({ shown, view, title }: SectionsProps & { readonly title?: ReactNode }) {
  const projectOf = useProjectOf()
  // The key falls back to the path for an artifact whose id is missing or empty.
  const drawItem = (one: ListedArtifact) => (
    <ArtifactItem
      key={one.artifact.id || one.artifact.path}
      listed={one}
      view={view}
      project={projectOf(one.artifact)}
    />
  )
  const isGrid = view === 'grid'
  // A grid without a title needs no section around it. Rows get one even without a title, as it
  // carries the artifacts class.
  if (isGrid && !title) return <CollectionGrid items={shown}>{drawItem}</CollectionGrid>
  // The count follows the title, such as "· 12", and is left out where there is no title.
  return (
    <CollectionSection
      className="artifacts"
      title={title}
      description={title && `· ${shown.length}`}
    >
      {isGrid ? (
        <CollectionGrid items={shown}>{drawItem}</CollectionGrid>
      ) : (
        <LongList items={shown}>{drawItem}</LongList>
      )}
    </CollectionSection>
  )
}
