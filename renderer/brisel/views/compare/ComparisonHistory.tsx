/*
 * Shows the loaded comparisons as a table, with search, filters and sorting once there are enough
 * of them. The items come from the comparisons store, while the choices live in a store of this
 * module, outside the components, and so outlast them. The toolbar writes the choices, and the
 * list reads them to work out which rows to show. Filtering covers only what is loaded; older
 * comparisons are fetched by the button at the end and then pass through the same choices.
 */
import { useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { changerOf, createStore, useStore } from '../../../lib/store'
import { Badge, Button, Callout, Icon } from '../../../ui'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import {
  CollectionSearch,
  CollectionSort,
  CollectionToolbar,
} from '../../components/collection/CollectionToolbar'
import { ActiveFilterChips, CollectionFilterMenu } from '../../components/collection/filters'
import { ModelMakerLogo } from '../../components/model-picker/ModelMakerLogo'
import { ScreenLoading } from '../../components/shell/screen-states'
import { compareNames } from '../../lib/compare-names'
import {
  comparisonModelName,
  makerOfSide,
  SIDE_LABELS,
  sideDisplayNames,
  turnCountCell,
  verdictLabel,
  type BySide,
  type Comparison,
} from '../../lib/comparisons/comparison'
import { historyCostText, readSideUsage } from '../../lib/comparisons/usage'
import { relativeTimeAgo } from '../../lib/relative-time'
import { canShowActions } from '../../lib/turn/agent-errors'
import type { OfferedModel } from '../../state/data/models'
import { comparisons, loadOlderComparisons } from './comparisons'
import {
  ALL,
  filterComparisons,
  NO_CHOICES,
  type HistoryChoices,
  type HistorySort,
  type VerdictFilter,
} from './history-search'
import { useComparedModels } from './use-compared-models'
import '../../components/collection/items.css'
import './compare.css'

/** Who comes back finds the list as they left it. */
const choices = createStore<HistoryChoices>(NO_CHOICES)
/**
 * Takes just the fields that change, as in choose({ sort: next }).
 */
const choose = changerOf(choices)

/**
 * With 10 loaded comparisons there is no toolbar, with 11 there is.
 */
const FILTERS_FROM = 11

interface ComparisonHistoryProps {
  readonly onNew: () => void
  readonly onOpen: (id: string) => void
}

export function ComparisonHistory({ onNew, onOpen }: ComparisonHistoryProps) {
  const t = useTexts('artifacts')
  const { items, hasMore, isLoadingOlder, error } = useStore(comparisons)
  const models = useComparedModels()
  const chosen = useStore(choices)
  // Items that are not loaded count as 0.
  const hasFilters = (items?.length ?? 0) >= FILTERS_FROM
  // Below the threshold the stored choices are ignored. Otherwise a filter set earlier could hide
  // rows while no toolbar is there to lift it. The result stays null-like as long as the items
  // are, which keeps "no match" apart from "not loaded".
  const shown = useMemo(
    () => (hasFilters && items ? filterComparisons(items, chosen, models) : items),
    [hasFilters, items, chosen, models],
  )
  return (
    <CollectionPage name="compare">
      <CollectionHeader
        title={t('compare.historyTitle')}
        subtitle={t('compare.historySubtitle')}
        actions={
          <Button variant="primary" onClick={onNew}>
            <Icon of="plus" size={14} />
            {t('compare.newComparison')}
          </Button>
        }
      />
      {error && (
        <Callout variant="danger" className="versus-list-error">
          {error}
        </Callout>
      )}
      {!items && !error && <ScreenLoading />}
      {hasFilters && items && <Toolbar items={items} models={models} />}
      {shown && shown.length > 0 && <Rows items={shown} models={models} onOpen={onOpen} />}
      {shown?.length === 0 && <p className="versus-none">{t('compare.noMatch')}</p>}
      {hasMore && (
        <Button
          size="sm"
          className="versus-older"
          disabled={isLoadingOlder}
          onClick={() => void loadOlderComparisons()}
        >
          {t(isLoadingOlder ? 'compare.loading' : 'compare.showOlder')}
        </Button>
      )}
    </CollectionPage>
  )
}

interface ListProps {
  readonly items: readonly Comparison[]
  readonly models: readonly OfferedModel[]
}

function Toolbar({ items, models }: ListProps) {
  const t = useTexts('artifacts')
  const { query, sort, model, verdict } = useStore(choices)
  // The filter offers only models that occur in the loaded items, each once. A side without a
  // model adds the empty value: sides x and y in one item, y and none in another, give three
  // options besides "all".
  const used = new Set(
    items.flatMap(({ sides }) => SIDE_LABELS.map((side) => sides[side].model ?? '')),
  )
  // Menu and chips are fed from this one array, so they agree on values and labels. allValue marks
  // the option that filters nothing.
  const filters = [
    {
      id: 'model',
      label: t('compare.modelFilter'),
      value: model,
      allValue: ALL,
      options: [
        { value: ALL, label: t('compare.allModels') },
        ...[...used]
          .map((value) => ({ value, label: comparisonModelName(models, value) }))
          .sort((one, other) => compareNames(one.label, other.label)),
      ],
      // Stores the model's id, not its label, so the choice survives a change of the displayed
      // name.
      onChange: (value: string) => choose({ model: value }),
    },
    {
      id: 'winner',
      label: t('compare.columns.winner'),
      value: verdict,
      allValue: ALL,
      options: (['all', 'none', 'judged'] as const).map((value) => ({
        value,
        label: t(`compare.verdictFilters.${value}`),
      })),
      // The menu hands back a plain string. The cast holds because the options above are the only
      // values it is given, so a new option must also be part of VerdictFilter.
      onChange: (value: string) => choose({ verdict: value as VerdictFilter }),
    },
  ]
  // Clearing the chips resets model and verdict, but leaves the search text and the sorting as
  // they are.
  return (
    <CollectionToolbar
      search={
        <CollectionSearch
          value={query}
          placeholder={t('compare.search')}
          onChange={(next) => choose({ query: next })}
        />
      }
      filter={<CollectionFilterMenu filters={filters} />}
      sort={
        <CollectionSort<HistorySort>
          value={sort}
          options={(['recent', 'oldest', 'prompt'] as const).map((id) => ({
            id,
            label: t(`compare.sorts.${id}`),
          }))}
          onChange={(next) => choose({ sort: next })}
        />
      }
      chips={
        <ActiveFilterChips
          filters={filters}
          onClear={() => choose({ model: ALL, verdict: 'all' })}
        />
      }
    />
  )
}

/**
 * Head and rows must keep the same six cells in the same order. Where costs may not be shown, both
 * leave an empty cell instead of dropping it, so the columns after it stay in line.
 */
function Rows({ items, models, onOpen }: ListProps & Pick<ComparisonHistoryProps, 'onOpen'>) {
  usePassingTime()
  const t = useTexts('artifacts')
  return (
    <div className="versus-rows">
      <div className="versus-row is-head" aria-hidden="true">
        <span>{t('compare.columns.prompt')}</span>
        <span>{t('compare.columns.models')}</span>
        <span>{t('compare.columns.turns')}</span>
        <span>{canShowActions() && t('compare.columns.cost')}</span>
        <span>{t('compare.columns.winner')}</span>
        <span>{t('compare.columns.started')}</span>
      </div>
      {items.map((item) => (
        <Row key={item.id} item={item} models={models} onOpen={onOpen} />
      ))}
    </div>
  )
}

interface RowProps extends Pick<ComparisonHistoryProps, 'onOpen'> {
  readonly item: Comparison
  readonly models: readonly OfferedModel[]
}

function Row({ item, models, onOpen }: RowProps) {
  const t = useTexts('artifacts')
  const { id, title, sides, createdAt } = item
  // Worked out once per row, because the turn count, the model cells and the winner must call a
  // side by the same name.
  const names = sideDisplayNames(sides, models)
  const turns = turnCountCell(sides, names)
  return (
    <article className="item interactive versus-row">
      <button
        type="button"
        className="item-title item-activator"
        title={title}
        aria-label={t('compare.openComparison', { title })}
        onClick={() => onOpen(id)}
      >
        {title}
      </button>
      <span className="versus-models">
        {SIDE_LABELS.map((side) => (
          <span key={side} className="cut">
            <ModelMakerLogo maker={makerOfSide(sides[side], names[side])} size={14} />
            {names[side]}
          </span>
        ))}
      </span>
      <span data-of={t('compare.columns.turns')} title={turns.title}>
        {turns.text}
      </span>
      {canShowActions() ? (
        <span data-of={t('compare.columns.cost')}>
          <Cost sides={sides} />
        </span>
      ) : (
        <span />
      )}
      <span data-of={t('compare.columns.winner')}>
        <Winner item={item} names={names} />
      </span>
      <span>{relativeTimeAgo(createdAt)}</span>
    </article>
  )
}

/**
 * Has three outcomes: no readable cost gives a dash, usage covered by a plan gives a fixed text,
 * and otherwise the amount is shown. The dash is hidden from screen readers, and the text beside
 * it says the same in words.
 */
function Cost({ sides }: Pick<Comparison, 'sides'>) {
  const t = useTexts('artifacts')
  // Both sides are read into one list, so the cell holds a single figure for the whole comparison
  // and not one per side.
  const cost = historyCostText(SIDE_LABELS.map((side) => readSideUsage(sides[side].usage)))
  if (!cost) {
    return (
      <>
        <span aria-hidden="true">—</span>
        <span className="unseen">{t('compare.costUnread')}</span>
      </>
    )
  }
  return 'included' in cost ? (
    t('compare.includedInPlan')
  ) : (
    <span title={t('compare.costTitle')}>{cost.text}</span>
  )
}

interface WinnerProps {
  readonly item: Comparison
  readonly names: BySide<string>
}

/**
 * Covers each verdict without a default, so a new kind of verdict needs its own case here.
 */
function Winner({ item: { verdict }, names }: WinnerProps) {
  const t = useTexts('artifacts')
  switch (verdict) {
    case 'a':
    case 'b':
      return <Badge variant="accent">{verdictLabel(verdict, names)}</Badge>
    // The verdict is itself part of the text key: "tie" reads compare.tie. Unlike a missing
    // verdict, "neither" is a judgement and gets a badge.
    case 'tie':
    case 'neither':
      return <Badge>{t(`compare.${verdict}`)}</Badge>
    case null:
      return (
        <>
          <span aria-hidden="true">—</span>
          <span className="unseen">{t('compare.verdictFilters.none')}</span>
        </>
      )
  }
}
