import type { ComponentPropsWithRef, ReactNode, Ref } from 'react'
import { Card, cx } from '../../../ui'
import './collection.css'
import './items.css'

export interface ItemProps extends Omit<ComponentPropsWithRef<'div'>, 'title' | 'ref'> {
  readonly as?: 'div' | 'article' | 'li'
  /** A mark in the margin. */
  readonly leading?: ReactNode
  readonly title: ReactNode
  /** After the title. */
  readonly badges?: ReactNode
  readonly description?: ReactNode
  /** Small facts. */
  readonly meta?: ReactNode
  readonly actions?: ReactNode
  /** Opens the item, wherever it is pressed. */
  readonly onActivate?: () => void
  readonly activateLabel?: string
  readonly selected?: boolean
  /** It is being changed, and cannot be opened. */
  readonly busy?: boolean
  readonly ref?: Ref<HTMLElement>
}

/** Buttons and links of an item: they lie above the surface that opens it. */
export const ItemActions = ({ className, ...rest }: ComponentPropsWithRef<'span'>) => (
  <span className={cx('item-actions', className)} data-item-actions="" {...rest} />
)

type ItemTitleProps = Pick<ItemProps, 'title' | 'onActivate' | 'activateLabel' | 'busy'>

function ItemTitle({ title, onActivate, activateLabel, busy }: ItemTitleProps) {
  const tooltip = typeof title === 'string' ? title : undefined
  if (!onActivate) {
    return (
      <span className="item-title cut" title={tooltip}>
        {title}
      </span>
    )
  }
  return (
    <button
      type="button"
      className="item-title item-activator cut"
      data-item-activator=""
      title={tooltip}
      aria-label={activateLabel}
      disabled={busy}
      onClick={() => onActivate()}
    >
      {title}
    </button>
  )
}

/** One thing of a collection as a card. Belongs into a `CollectionGrid`. */
export function ItemCard(props: ItemProps) {
  const { as = 'article', leading, title, badges, description, meta, actions, ...more } = props
  const { onActivate, activateLabel, selected, busy = false, className, children, ...rest } = more
  return (
    <Card
      as={as}
      flat
      padding="none"
      interactive={Boolean(onActivate) && !busy}
      selected={selected}
      aria-busy={busy || undefined}
      className={cx('item item-card', className)}
      {...rest}
    >
      {leading && <span className="item-leading">{leading}</span>}
      <div className="item-name">
        <ItemTitle {...{ title, onActivate, activateLabel, busy }} />
        {badges}
        {actions && <ItemActions className="item-tools">{actions}</ItemActions>}
      </div>
      {description && <p className="item-description">{description}</p>}
      {children}
      {meta && <div className="item-meta">{meta}</div>}
    </Card>
  )
}

/** One thing of a collection as a row. Belongs into a `CollectionSection`. */
export function ListItem(props: ItemProps) {
  const { as = 'article', leading, title, badges, description, meta, actions, ...more } = props
  const { onActivate, activateLabel, selected, busy = false, className, children, ...rest } = more
  const Element = as as 'div'
  const hasMore = Boolean(description) || Boolean(children)
  return (
    <Element
      aria-busy={busy || undefined}
      data-selected={selected || undefined}
      {...rest}
      ref={rest.ref as Ref<HTMLDivElement>}
      className={cx(
        'item item-row',
        onActivate && !busy && 'interactive',
        !hasMore && 'is-single',
        className,
      )}
    >
      {leading && <span className="item-leading">{leading}</span>}
      <div className="item-main">
        <div className="item-name">
          <ItemTitle {...{ title, onActivate, activateLabel, busy }} />
          {badges}
        </div>
        {description && <p className="item-description cut">{description}</p>}
        {children}
      </div>
      {meta && <div className="item-meta">{meta}</div>}
      {actions && <ItemActions className="item-tools">{actions}</ItemActions>}
    </Element>
  )
}

/** A line of a list that is no item: that there is nothing, that something failed, that there is more. */
export const ListItemNote = ({ className, ...rest }: ComponentPropsWithRef<'div'>) => (
  <div className={cx('item-note', className)} {...rest} />
)

interface StatusDotProps extends ComponentPropsWithRef<'span'> {
  readonly tone?: 'success' | 'warning' | 'danger' | 'accent' | 'muted'
}

/** A state: a mark and a word. It has a colour once somebody has to decide. */
export const StatusDot = ({ tone = 'muted', className, ...rest }: StatusDotProps) => (
  <span className={cx('status-dot', className)} data-tone={tone} {...rest} />
)
