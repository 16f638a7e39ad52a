/*
 * Lays out collections in two shapes: a section with an optional head over plain rows, and a grid
 * of cards. The section draws all its children, while the grid hands its items and drawing
 * function to `LongList`, which draws only those near the window once the list is long.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { cx } from '../../../ui'
import { LongList } from './LongList'
import './collection.css'

interface CollectionSectionProps extends Omit<ComponentPropsWithRef<'section'>, 'title'> {
  readonly title?: ReactNode
  readonly description?: ReactNode
  readonly meta?: ReactNode
  readonly actions?: ReactNode
}

/** Rows that belong together, parted by hairlines. For many of them, put a `LongList` inside. */
export function CollectionSection(props: CollectionSectionProps) {
  const { title, description, meta, actions, className, children, ...rest } = props
  // An empty string counts as absent too. When all four are absent, the header element is left
  // out, not drawn empty.
  const hasHead = Boolean(title || description || meta || actions)
  return (
    <section className={cx('collection-section', className)} {...rest}>
      {hasHead && (
        <header className="collection-section-head">
          {title && <h2 className="cut">{title}</h2>}
          {description && <span className="cut">{description}</span>}
          {meta && <span className="collection-section-meta">{meta}</span>}
          {actions}
        </header>
      )}
      <div className="item-rows">{children}</div>
    </section>
  )
}

interface CollectionGridProps<Item> {
  readonly items: readonly Item[]
  /** Draws a card, with its `key`. */
  readonly children: (item: Item) => ReactNode
}

/**
 * The comma in `<Item,>` keeps TSX from reading the type parameter as a tag.
 */
export const CollectionGrid = <Item,>(props: CollectionGridProps<Item>) => (
  <LongList className="item-grid" {...props} />
)
