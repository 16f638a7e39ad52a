/*
 * Draws the top of a collection page: a bar with the path to it and, if there is a title, a
 * heading below. The actions stand beside the title, or in the bar when there is none, so they
 * appear once at most. `Path` gets the same props and builds the trail from the back button, the
 * crumbs and the current place.
 */
import { Fragment, type ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { cx } from '../../../ui'
import { BreadcrumbButton, BreadcrumbCurrent, BreadcrumbSeparator } from '../shell/Breadcrumbs'
import './collection.css'

const CURRENT_MAX_WIDTH = 360

export interface CollectionCrumb {
  readonly label: string
  readonly onClick: () => void
  /**
   * Used as the React key; without it the position in the list serves, which suits a trail that
   * does not reorder.
   */
  readonly key?: string
  readonly title?: string
  readonly maxWidth?: number
}

export interface CollectionHeaderProps {
  readonly title?: ReactNode
  /**
   * Shown only together with a title.
   */
  readonly subtitle?: ReactNode
  /** The places above this one. */
  readonly crumbs?: readonly CollectionCrumb[]
  readonly current?: string
  readonly onBack?: () => void
  readonly backLabel?: string
  readonly actions?: ReactNode
}

/** What a page is called and what can be done on it. Where it lies stands in the title bar. */
export function CollectionHeader(props: CollectionHeaderProps) {
  const { title, subtitle, actions, crumbs = [], current, onBack } = props
  // `current` is compared with undefined, so an empty string still counts as a path.
  const hasPath = crumbs.length > 0 || Boolean(onBack) || current !== undefined
  return (
    <>
      <div className={cx('collection-bar', hasPath && 'has-path')}>
        {hasPath && <Path {...props} />}
        {!title && actions && <div className="collection-actions">{actions}</div>}
      </div>
      {title && (
        <header className="collection-head">
          <h1 className="collection-title">{title}</h1>
          {actions && <div className="collection-actions">{actions}</div>}
          {subtitle && <div className="collection-subtitle">{subtitle}</div>}
        </header>
      )}
    </>
  )
}

/**
 * A separator goes before an entry only if something precedes it. With a back button, crumbs A and
 * B and current C there are three separators; with A alone there is none. The defaults are
 * repeated here because the props arrive as the caller gave them.
 */
function Path({ crumbs = [], current, onBack, backLabel }: CollectionHeaderProps) {
  const t = useTexts('library')
  // Serves as both the visible label, behind an arrow, and the title without it.
  const back = backLabel ?? t('collection.back')
  return (
    <nav className="collection-path" aria-label={t('collection.breadcrumb')}>
      {onBack && <BreadcrumbButton label={`← ${back}`} title={back} onClick={onBack} />}
      {crumbs.map(({ key, ...crumb }, at) => (
        <Fragment key={key ?? at}>
          {(onBack || at > 0) && <BreadcrumbSeparator />}
          <BreadcrumbButton {...crumb} />
        </Fragment>
      ))}
      {current !== undefined && (
        <>
          {(onBack || crumbs.length > 0) && <BreadcrumbSeparator />}
          <BreadcrumbCurrent label={current} maxWidth={CURRENT_MAX_WIDTH} />
        </>
      )}
    </nav>
  )
}
