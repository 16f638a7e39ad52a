/*
 * Shows the page of connections, with search, sorting and a choice between grid and list. The
 * stores of saved, datasource and custom connections are joined into entries, sorted, then
 * filtered, and the result is drawn by ConnectionItem. Query and sort live in a store outside the
 * components, so they outlast the page. Opening the page reloads connections and catalogue, and
 * offers the connector picker when the list of saved connections turns out to be empty.
 */
import { useEffect, useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { createStore, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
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
import {
  type CollectionView,
  useCollectionView,
} from '../../components/collection/use-collection-view'
import { openConnectorPicker } from '../../components/connections/directory/open'
import { reloadCatalogue } from '../../state/connections/catalogue'
import {
  customConnections,
  datasources,
  reloadConnections,
  savedConnections,
} from '../../state/data/connections'
import { agentLabel } from '../../state/store/server'
import { ConnectionItem } from './ConnectionItem'
import {
  type ConnectionEntry,
  connectionEntries,
  type ConnectionSort,
  findConnections,
  sortConnections,
} from './connection-entries'
import './connections.css'

/** Who comes back finds the list as they left it. */
const choices = createStore<{ readonly query: string; readonly sort: ConnectionSort }>({
  query: '',
  sort: 'recent',
})
/**
 * Copies the other choice along, because set is given the whole object; sortBy does the same for
 * the query.
 */
const search = (query: string): void => choices.set({ ...choices.get(), query })
const sortBy = (sort: ConnectionSort): void => choices.set({ ...choices.get(), sort })

const VIEW_KEY = 'vekko:connections-view'

/** The accounts, databases and servers that the agent may use. */
export function CustomizeView() {
  const t = useTexts('library')
  const agent = useStore(agentLabel)
  const { query } = useStore(choices)
  const { effectiveView, setView } = useCollectionView(VIEW_KEY)
  // The toolbar and the main button's look depend on all, not on shown, so a search without
  // results doesn't take the search field away.
  const { all, shown } = useConnections()
  useEffect(() => {
    void reloadConnections()
    void reloadCatalogue()
  }, [])
  useFirstConnection()
  const connect = () => void openConnectorPicker()
  // Loading is shown only while the saved list is null and no other kind has an entry. As soon as
  // a datasource or custom connection is known, the page lists it without waiting.
  return (
    <CollectionPage name="connections">
      <CollectionHeader
        title={<span className="connections-title">{t('connections.title')}</span>}
        subtitle={t('connections.subtitle', { agent })}
        actions={
          <Button variant={all.length > 0 ? 'primary' : 'default'} onClick={connect}>
            <Icon of="plus" size={14} />
            {t('connections.connect')}
          </Button>
        }
      />
      {all.length > 0 && (
        <Toolbar total={all.length} shown={shown.length} view={effectiveView} setView={setView} />
      )}
      <CollectionContainer
        loading={useStore(savedConnections) === null && all.length === 0}
        total={all.length}
        shown={shown.length}
        query={query}
        onClear={() => search('')}
        empty={{
          icon: <PixelSprite name="bolt" size={48} />,
          title: t('connections.empty.title'),
          // It speaks of apps and databases.
          description: host.offers.connectors && t('connections.empty.description', { agent }),
          action: { label: t('connections.empty.action'), onClick: connect },
        }}
      >
        <Items entries={shown} view={effectiveView} />
      </CollectionContainer>
    </CollectionPage>
  )
}

/**
 * One lasting array: a fresh [] in each render would make the memo below join and sort everything
 * again while the saved list is null.
 */
const NONE = [] as const

function useConnections() {
  const saved = useStore(savedConnections) ?? NONE
  const databases = useStore(datasources)
  const custom = useStore(customConnections)
  const { query, sort } = useStore(choices)
  const all = useMemo(
    () => connectionEntries({ saved, datasources: databases, custom }),
    [saved, databases, custom],
  )
  // Sorting and filtering are remembered apart, so typing a query filters the sorted list without
  // sorting it again.
  const sorted = useMemo(() => sortConnections(all, sort), [all, sort])
  return { all, shown: useMemo(() => findConnections(sorted, query), [sorted, query]) }
}

/**
 * How long the saved list must stay empty before the picker opens, in milliseconds.
 */
const OFFERED_AFTER_MS = 200

/** Whoever has nothing connected came to change that. Who has just removed the last one did not. */
function useFirstConnection(): void {
  useEffect(() => {
    if (!host.offers.connectors) return
    let timer: ReturnType<typeof setTimeout> | undefined
    // Runs at once and on every change of the saved list. Null means wait, a filled list ends the
    // watch, and an empty one starts the timer. If connections come in 150 ms after an empty list,
    // the pending timer is cleared first and no picker opens.
    const look = () => {
      clearTimeout(timer)
      const known = savedConnections.get()
      if (!known) return
      if (known.length > 0) return end()
      timer = setTimeout(() => {
        // Ends the watch before opening, so removing the last connection later can't bring the
        // picker up again.
        end()
        void openConnectorPicker()
      }, OFFERED_AFTER_MS)
    }
    const end = savedConnections.subscribe(look)
    // Must come after end is assigned, since look calls it when the list is already filled.
    look()
    // Leaving the page within the delay must cancel the timer, or the picker would open over
    // another page. The watch may have ended already by then.
    return () => {
      clearTimeout(timer)
      end()
    }
  }, [])
}

interface ToolbarProps {
  readonly total: number
  readonly shown: number
  readonly view: CollectionView
  readonly setView: (view: CollectionView) => void
}

function Toolbar({ total, shown, view, setView }: ToolbarProps) {
  const t = useTexts('library')
  const { query, sort } = useStore(choices)
  // A query of blanks alone counts as no query: it shows the plain total, while a real one shows
  // both numbers, such as 3 of 12.
  return (
    <CollectionToolbar
      search={
        <CollectionSearch
          value={query}
          placeholder={t('connections.searchPlaceholder')}
          onChange={search}
        />
      }
      sort={
        <CollectionSort
          value={sort}
          options={[
            { id: 'recent', label: t('skills.sort.recent') },
            { id: 'name', label: t('skills.sort.name') },
            { id: 'engine', label: t('connections.sortEngine') },
          ]}
          onChange={sortBy}
        />
      }
      view={<ViewModeToggle value={view} onValueChange={setView} />}
      counts={
        query.trim() === ''
          ? t('connections.count', { count: total })
          : t('connections.countFiltered', { shown, total })
      }
    />
  )
}

interface ItemsProps {
  readonly entries: readonly ConnectionEntry[]
  readonly view: CollectionView
}

function Items({ entries, view }: ItemsProps) {
  // Keyed by the entry's key, so a row keeps its identity when sorting or searching moves it.
  const draw = (entry: ConnectionEntry) => (
    <ConnectionItem key={entry.key} entry={entry} view={view} />
  )
  // The grid draws straight from the entries; the rows go through LongList inside a section of
  // their own.
  return view === 'grid' ? (
    <CollectionGrid items={entries}>{draw}</CollectionGrid>
  ) : (
    <CollectionSection className="has-columns connection-rows">
      <LongList items={entries}>{draw}</LongList>
    </CollectionSection>
  )
}
