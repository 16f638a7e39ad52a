/*
 * Narrows the catalogue of services in two steps, first by the search text and then by the chosen
 * category, and lays out what is left. The result of the first step is kept as well, so that the
 * empty state can tell a search without matches from one whose matches lie in another category.
 * What remains is split by cloud availability: one part goes to onPick when clicked, the other to
 * onDesktopOnly. Nothing here holds state of its own; choices, entries and offers come in as
 * props, and clicks leave through the callbacks.
 */
import { useTexts } from '../../../../lib/i18n'
import { EmptyState, Icon, type IconName, PixelSprite } from '../../../../ui'
import type { ConnectorEntry } from '../../../api/connections/connectors'
import { useOrgMode } from '../../../lib/feature-flags'
import type { Offers } from '../../../state/connections/catalogue'
import {
  byLabel,
  categoryLabel,
  categoryOf,
  findConnectors,
  groupConnectorsByCategory,
} from './categories'
import { ConnectorSection, DirectoryEntry } from './ConnectorCard'
import '../../datavault/connector-logo.css'
import './directory.css'

/**
 * Stands in the same field as the category codes, so it must differ from whatever categoryOf
 * returns; choosing a category with this code would show everything.
 */
export const ALL = 'all'

export interface Choices {
  /**
   * Kept as typed. The checks for an empty search trim it first, so a query of spaces counts as
   * none.
   */
  readonly query: string
  /**
   * ALL or a code as categoryOf gives it, so 'other' picks the services that have no category.
   */
  readonly category: string
  readonly sort: 'default' | 'name'
}

export interface DirectoryListProps {
  readonly choices: Choices
  readonly entries: readonly ConnectorEntry[]
  readonly offers: Offers
  readonly isLoading: boolean
  readonly onPick: (connector: ConnectorEntry) => void
  readonly onDesktopOnly: (connector: ConnectorEntry) => void
  /**
   * The empty state passes the trimmed search text as wanted; the standing entry in OwnWays passes
   * nothing.
   */
  readonly onBuildCustom: (wanted?: string) => void
  readonly onAddMcpUrl: () => void
}

export function DirectoryList(props: DirectoryListProps) {
  const t = useTexts('library')
  const { choices, entries, offers, isLoading } = props
  const found = findConnectors(entries, choices.query)
  const shown = found.filter(
    (entry) => choices.category === ALL || categoryOf(entry) === choices.category,
  )
  // Entries that are already there stay visible during a later load; the loading line appears just
  // while there is nothing to show.
  if (entries.length === 0 && isLoading) {
    return <p className="directory-line">{t('connectorPicker.loading')}</p>
  }
  const isSearched = choices.query.trim() !== ''
  // Compares with false exactly, so a service whose cloud_available is undefined counts as
  // available. The filter for Available below is the exact opposite, which puts a service in one
  // of the two parts and never in both. This part is sorted by label whatever choices.sort says.
  const desktopOnly = shown.filter((entry) => entry.cloud_available === false).toSorted(byLabel)
  return (
    <>
      {shown.length === 0 && <NothingShown {...props} hasMatch={found.length > 0} />}
      {(offers.canBuild || offers.canAddServer) && !(isSearched && shown.length === 0) && (
        <OwnWays {...props} />
      )}
      <Available
        {...props}
        entries={shown.filter((entry) => entry.cloud_available !== false)}
        isWhole={!isSearched && choices.category === ALL}
      />
      <ConnectorSection
        title={t('connectorPicker.desktopOnly')}
        count={desktopOnly.length}
        connectors={desktopOnly}
        onPick={props.onDesktopOnly}
      />
    </>
  )
}

/** So few are read faster as one list. */
const CLOUD_FLAT_LIST_MAX = 5

interface AvailableProps extends Pick<DirectoryListProps, 'choices' | 'entries' | 'onPick'> {
  /** Nothing narrows the list. */
  readonly isWhole: boolean
}

/**
 * Picks one of three layouts, and the order of the checks matters: sorting by name wins even in
 * org mode, then a short org list stays flat, and the rest is grouped by category.
 */
function Available({ choices, entries, isWhole, onPick }: AvailableProps) {
  const t = useTexts('library')
  const isOrgMode = useOrgMode()
  if (choices.sort === 'name') {
    return <ConnectorSection connectors={entries.toSorted(byLabel)} onPick={onPick} />
  }
  // In org mode, 5 services make one titled list, while 6 are grouped by category.
  if (isOrgMode && entries.length <= CLOUD_FLAT_LIST_MAX) {
    const title = t('connectorPicker.cloudAvailable')
    return <ConnectorSection title={title} connectors={entries} onPick={onPick} />
  }
  // A featured service appears twice here, at the top and again in its category. The top section
  // is left out once a search or category narrows the list.
  return (
    <>
      {!isOrgMode && isWhole && (
        <ConnectorSection
          title={t('connectorPicker.featured')}
          connectors={entries.filter(({ featured }) => featured === true)}
          onPick={onPick}
        />
      )}
      {groupConnectorsByCategory(entries).map(([category, group]) => (
        <ConnectorSection
          key={category}
          title={categoryLabel(category, t)}
          count={group.length}
          connectors={group}
          onPick={onPick}
        />
      ))}
    </>
  )
}

/**
 * The build entry wraps its callback, because the click event would otherwise arrive as the wanted
 * text.
 */
function OwnWays({ offers, onBuildCustom, onAddMcpUrl }: DirectoryListProps) {
  const t = useTexts('library')
  return (
    <div className="directory-entries">
      {offers.canBuild && (
        <DirectoryEntry
          logo={<Tile of="wrench" />}
          label={t('connectorPicker.buildCustom')}
          description={t('connectorPicker.buildCustomDescription')}
          onClick={() => onBuildCustom()}
        />
      )}
      {offers.canAddServer && (
        <DirectoryEntry
          logo={<Tile of="link" />}
          label={t('connectorPicker.addMcpUrl')}
          description={t('connectorPicker.addMcpUrlDescription')}
          onClick={onAddMcpUrl}
        />
      )}
    </div>
  )
}

/**
 * Hidden from screen readers, since the label beside it already names the entry.
 */
const Tile = ({ of }: { readonly of: IconName }) => (
  <span className="connector-logo lg" aria-hidden>
    <Icon of={of} size={16} />
  </span>
)

interface NothingShownProps extends DirectoryListProps {
  /** In another category. */
  readonly hasMatch: boolean
}

/**
 * Chooses between three answers: an offer to build the missing service, a plain line when nothing
 * was searched, and a sentence around the quoted query.
 */
function NothingShown({ choices, offers, hasMatch, onBuildCustom }: NothingShownProps) {
  const t = useTexts('library')
  const query = choices.query.trim()
  // A match in another category rules out the offer, since the service already exists there.
  if (offers.canBuild && query !== '' && !hasMatch) {
    return (
      <EmptyState
        className="directory-empty"
        icon={<PixelSprite name="wrench" size={48} />}
        title={t('connectorPicker.noMatchQuery', { query })}
        description={t('connectorPicker.buildDescription')}
        action={{
          label: t('connectorPicker.buildFor', { query }),
          primary: true,
          onClick: () => onBuildCustom(query),
        }}
      />
    )
  }
  if (query === '') return <p className="directory-line">{t('connectorPicker.noneAvailable')}</p>
  // Both keys have a before and an after part, so that the query can stand in bold in the middle
  // of a translated sentence.
  const sentence = hasMatch ? 'connectorPicker.noMatchInCategory' : 'connectorPicker.noMatch'
  return (
    <p className="directory-line">
      {t(`${sentence}.before`)}
      <b>“{query}”</b>
      {t(`${sentence}.after`)}
    </p>
  )
}
