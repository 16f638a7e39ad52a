/*
 * The page of all schedules: header, toolbar, a callout for those that paused themselves, and the
 * list in up to two sections. Schedules come from a shared store that is refreshed while the page
 * is open. Search text and sort order live in a store of this module, written by the toolbar and
 * read by the hook that sorts and then filters. The result goes down to the sections, while the
 * callout and the totals work on the unfiltered list, so a search hides neither.
 */
import { useMemo } from 'react'
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { changerOf, createStore, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { Button, Callout, cx, Icon, PixelSprite } from '../../../ui'
import { CollectionContainer } from '../../components/collection/CollectionContainer'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { CollectionSection } from '../../components/collection/CollectionSection'
import {
  CollectionSearch,
  CollectionSort,
  CollectionToolbar,
} from '../../components/collection/CollectionToolbar'
import { LongList } from '../../components/collection/LongList'
import { scheduleTask } from '../../components/schedule/schedule-task'
import type { ScheduleRecord } from '../../lib/schedules/schedule'
import { needsAttention } from '../../lib/schedules/status'
import { reloadSchedules, schedules, schedulesStatus } from '../../state/data/schedules'
import { openSchedule } from '../../state/navigation'
import { reviewedAutoPauses, unseenAutoPauses } from '../../state/schedules/auto-pauses'
import { projects } from '../../state/store/projects'
import { agentLabel } from '../../state/store/server'
import { findSchedules, SCHEDULE_SORTS, sortSchedules, type ScheduleSort } from './schedule-search'
import { ScheduleNotifyMenu } from './ScheduleNotifyMenu'
import { ScheduleRow } from './ScheduleRow'
import { useFreshSchedules } from './use-fresh-schedules'
import './schedules.css'

/**
 * Kept outside the components, so the values outlive the unmounting of the page and last until the
 * app is loaded again.
 */
interface Choices {
  readonly query: string
  readonly sort: ScheduleSort
}

/** Who comes back finds the list as they left it. */
const choices = createStore<Choices>({ query: '', sort: 'next' })
/**
 * Callers pass just the field that they change: clearing the search sends the query and leaves the
 * sort order alone.
 */
const choose = changerOf(choices)

/** All tasks that run by themselves. */
export function ScheduledView() {
  const t = useTexts('projects')
  const shell = useTexts('shell')
  // Counted before the search. Together with the number shown it lets the container tell "no
  // schedules yet" from "none match the query".
  const total = useStore(schedules).length
  const status = useStore(schedulesStatus)
  const isLoading = status === 'loading'
  const { query } = useStore(choices)
  const agent = brandProductName(useStore(agentLabel))
  const shown = useShownSchedules()
  // Reloads once on mount and then every minute while the window is visible; the timer ends when
  // the page unmounts.
  useFreshSchedules()
  // The toolbar is there during loading and whenever schedules exist, even if the search matches
  // none, so that the query can still be changed. It is left out when the list is empty after
  // loading.
  return (
    <CollectionPage name="scheduled">
      <CollectionHeader
        title={t('scheduledView.title')}
        subtitle={
          host.isWeb
            ? t('scheduledView.subtitleWeb', { agent })
            : t('scheduledView.subtitleDesktop', { agent, product: brandProductName() })
        }
        actions={
          <>
            <ScheduleNotifyMenu />
            <Button variant="primary" onClick={() => void scheduleTask()}>
              <Icon of="plus" size={14} />
              {t('scheduledView.scheduleTask')}
            </Button>
          </>
        }
      />
      {(isLoading || total > 0) && <Toolbar shown={shown.length} />}
      <AutoPauses />
      <CollectionContainer
        loading={isLoading}
        failure={
          status === 'failed'
            ? {
                title: shell('loadStatus.failed', { what: t('scheduledView.title') }),
                onRetry: () => void reloadSchedules(),
              }
            : null
        }
        skeleton="rows"
        total={total}
        shown={shown.length}
        query={query}
        onClear={() => choose({ query: '' })}
        empty={{
          icon: <PixelSprite name="coin" size={48} />,
          title: t('scheduledView.emptyTitle'),
          description: t('scheduledView.emptyDescription', { agent }),
          action: {
            label: t('scheduledView.emptyAction'),
            onClick: () => void scheduleTask(),
          },
        }}
      >
        <Sections shown={shown} />
      </CollectionContainer>
    </CollectionPage>
  )
}

function useShownSchedules(): readonly ScheduleRecord[] {
  const all = useStore(schedules)
  // The search also matches project names, which a schedule refers to by id alone.
  const known = useStore(projects)
  const { query, sort } = useStore(choices)
  // Sorting and filtering are remembered separately: typing in the search field filters again but
  // does not sort again. Filtering keeps the order, so it can safely come second.
  const sorted = useMemo(() => sortSchedules(all, sort), [all, sort])
  return useMemo(() => findSchedules(sorted, known, query), [sorted, known, query])
}

function Toolbar({ shown }: { readonly shown: number }) {
  const t = useTexts('projects')
  const all = useStore(schedules)
  const { query, sort } = useStore(choices)
  // Summed over all schedules, not those found, so the number stays put while searching. A
  // schedule without the field counts as 0: 2, none and 3 give 5.
  const missed = all.reduce((sum, { missedRuns = 0 }) => sum + missedRuns, 0)
  // A query of nothing but spaces counts as no query here, so the plain count is shown and not "x
  // of y".
  return (
    <CollectionToolbar
      search={
        <CollectionSearch
          value={query}
          placeholder={t('scheduledView.searchPlaceholder')}
          onChange={(next) => choose({ query: next })}
        />
      }
      sort={
        <CollectionSort
          value={sort}
          options={SCHEDULE_SORTS.map((id) => ({ id, label: t(`scheduledView.sort.${id}`) }))}
          onChange={(next) => choose({ sort: next })}
        />
      }
      counts={
        all.length > 0 && (
          <>
            {query.trim()
              ? t('scheduledView.filteredCount', { shown, total: all.length })
              : t('scheduledView.count', { count: all.length })}
            {missed > 0 && ` · ${t('scheduledView.missedCount', { count: missed })}`}
          </>
        )
      }
    />
  )
}

/** Schedules that stopped by themselves, until their page has been seen. */
function AutoPauses() {
  const t = useTexts('projects')
  // Worked out from both stores on each render, so the callout shrinks as soon as a pause is
  // marked as reviewed and disappears with the last one.
  const unseen = unseenAutoPauses(useStore(schedules), useStore(reviewedAutoPauses))
  const [first] = unseen
  if (!first) return null
  const titleOf = ({ title }: ScheduleRecord) => title || t('scheduleCommon.untitled')
  // With one pause the title names the schedule and the button just says to review it. With three,
  // the title gives the number and three buttons each name their own schedule, as otherwise they
  // could not be told apart.
  const isOne = unseen.length === 1
  return (
    <Callout
      variant="danger"
      className={cx('auto-pauses', isOne && 'is-one')}
      title={
        isOne
          ? t('scheduledView.autoPausedOne', { title: titleOf(first) })
          : t('scheduledView.autoPausedMany', { count: unseen.length })
      }
      actions={unseen.map((one) => (
        <Button key={one.id} size="sm" onClick={() => openSchedule(one.id)}>
          <span className="cut">
            {isOne
              ? t('scheduledView.review')
              : t('scheduledView.reviewNamed', { title: titleOf(one) })}
          </span>
        </Button>
      ))}
    />
  )
}

function Sections({ shown }: { readonly shown: readonly ScheduleRecord[] }) {
  const t = useTexts('projects')
  // This filter and the next use the same test and its opposite, so each schedule lands in exactly
  // one section and keeps its place in the sort order. Changing one without the other would drop
  // or double rows.
  const urgent = useMemo(() => shown.filter(needsAttention), [shown])
  const others = useMemo(() => shown.filter((one) => !needsAttention(one)), [shown])
  // The second heading makes sense only below the first. If nothing is urgent, the others stand
  // alone without a heading or count.
  const hasUrgent = urgent.length > 0
  return (
    <div className="schedule-sections">
      {hasUrgent && <Section title={t('scheduledView.needsAttention')} items={urgent} />}
      {others.length > 0 && (
        <Section title={hasUrgent && t('scheduledView.everythingElse')} items={others} />
      )}
    </div>
  )
}

interface SectionProps {
  /**
   * False leaves the section without a heading.
   */
  readonly title: string | false
  readonly items: readonly ScheduleRecord[]
}

/**
 * The check on title keeps false as it is; without it the heading would read "false · 5".
 */
const Section = ({ title, items }: SectionProps) => (
  <CollectionSection className="has-columns" title={title && `${title} · ${items.length}`}>
    <LongList items={items}>{(one) => <ScheduleRow key={one.id} schedule={one} />}</LongList>
  </CollectionSection>
)
