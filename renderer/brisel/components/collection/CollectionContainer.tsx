/*
 * Chooses what stands in the place of a collection: a failure with retry, skeletons, the empty
 * state, the items, or a "no match" message. The checks run in that order and the first that fits
 * wins, so moving one changes what people see.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { EmptyState, Icon, PixelSprite, type EmptyStateProps } from '../../../ui'
import { Skeletons, type SkeletonKind } from './skeletons'

interface CollectionContainerProps {
  readonly loading?: boolean
  /** Why nothing can be shown. What is there already stays on the screen. */
  readonly failure?: { readonly title: string; readonly onRetry: () => void } | null
  /** Before search and filters. */
  readonly total: number
  /** After them. */
  readonly shown: number
  readonly query?: string
  /** Takes search and filters back. */
  readonly onClear?: () => void
  readonly clearLabel?: string
  readonly noMatchTitle?: string
  readonly skeleton?: SkeletonKind
  readonly skeletonCount?: number
  readonly empty: EmptyStateProps
  readonly children: ReactNode
}

/** The items of a collection, or what stands in their place. */
export function CollectionContainer(props: CollectionContainerProps) {
  const t = useTexts('library')
  const s = useTexts('shell')
  const { total, shown, query = '', failure, onClear } = props
  // A failure counts only with nothing to show. It is tested before `loading`, so the retry button
  // stays visible if both are set.
  if (total === 0 && failure) {
    return (
      <EmptyState
        className="collection-empty"
        icon={<PixelSprite name="wrench" size={48} />}
        title={failure.title}
        action={{ label: s('loadStatus.retry'), onClick: failure.onRetry, primary: true }}
      />
    )
  }
  // Skeletons replace the items even when `total` is above zero.
  if (props.loading) return <Skeletons kind={props.skeleton} count={props.skeletonCount} />
  if (total === 0) return <EmptyState className="collection-empty" {...props.empty} />
  if (shown > 0) return props.children
  // Reached when items exist but none pass. With a total of 12, none shown and the query " plan ",
  // the message names "plan"; a blank query means filters alone hid them, and the wording is
  // general.
  const searched = query.trim()
  const noResults = searched
    ? t('collection.noResultsFor', { query: searched })
    : t('collection.noResults')
  // Without `onClear` there is no button to take the search back.
  return (
    <EmptyState
      className="collection-empty"
      icon={<Icon of="search" size={20} />}
      title={props.noMatchTitle ?? noResults}
      action={
        onClear && { label: props.clearLabel ?? t('collection.clearSearch'), onClick: onClear }
      }
    />
  )
}
