/*
 * Wraps the toolkit's autocomplete into parts for a search list that stays open. `Command` holds
 * the query and the highlight, so input, list, groups and items have to stand inside it. The rows
 * are drawn through functions: the list's gets a group, and the group's gets an item. The empty
 * notice and the footer are plain elements that do not watch the list, so the caller decides when
 * they show.
 */
import { Autocomplete } from '@base-ui/react/autocomplete'
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { cx } from '../cx'
import { ownKeysOnly } from '../fields/composing'
import './command.css'

interface Items<Item> {
  readonly items: readonly Item[]
}

/**
 * Left out is what `Command` settles itself. The remaining props are spread after its settings, so
 * one that was let through here would win over them.
 */
export interface CommandProps<Item> extends Omit<
  Autocomplete.Root.Props<Item>,
  'items' | 'filteredItems' | 'inline' | 'open' | 'autoHighlight' | 'keepHighlight'
> {
  /** Groups of rows, each with its `items`. */
  readonly items?: readonly Items<Item>[]
}

/** A searchable list that is always open, for a caller's own dialog. Its first row is at hand. */
export function Command<Item>({ items, ...rest }: CommandProps<Item>) {
  return (
    <Autocomplete.Root
      inline
      open
      autoHighlight="always"
      keepHighlight
      items={items ?? []}
      {...rest}
    />
  )
}

export interface CommandInputProps extends Omit<Autocomplete.Input.Props, 'className'> {
  readonly leading?: ReactNode
  readonly trailing?: ReactNode
  readonly className?: string
}

export function CommandInput(props: CommandInputProps) {
  // `onKeyDown` has to come out of `rest`: the spread stands last and would put the caller's bare
  // handler in place of the wrapped one.
  const { leading, trailing, className, onKeyDown, ...rest } = props
  return (
    <div className="command-row">
      {leading}
      <Autocomplete.Input
        className={cx('command-input', className)}
        onKeyDown={ownKeysOnly(onKeyDown)}
        {...rest}
      />
      {trailing}
    </div>
  )
}

export interface CommandListProps<Group> {
  readonly children: (group: Group, position: number) => ReactNode
  readonly className?: string
}

export function CommandList<Group>({ children, className }: CommandListProps<Group>) {
  return <Autocomplete.List className={cx('command-list', className)}>{children}</Autocomplete.List>
}

export interface CommandGroupProps<Item> extends Omit<
  Autocomplete.Group.Props,
  'children' | 'className'
> {
  readonly label?: ReactNode
  readonly className?: string
  /**
   * A function is called for each item of the group that the search leaves, and needs `items` on
   * the group. Anything else is drawn as it is, without filtering.
   */
  readonly children?: ReactNode | ((item: Item, position: number) => ReactNode)
}

export function CommandGroup<Item>({ label, children, ...rest }: CommandGroupProps<Item>) {
  return (
    <Autocomplete.Group {...rest}>
      {label && <Autocomplete.GroupLabel className="popup-label">{label}</Autocomplete.GroupLabel>}
      {typeof children === 'function' ? (
        <Autocomplete.Collection>{children}</Autocomplete.Collection>
      ) : (
        children
      )}
    </Autocomplete.Group>
  )
}

export interface CommandItemProps extends Omit<Autocomplete.Item.Props, 'className'> {
  readonly className?: string
}

export function CommandItem({ className, ...rest }: CommandItemProps) {
  // `className` is taken out beforehand, or the spread would replace the joined classes.
  return <Autocomplete.Item className={cx('option command-item', className)} {...rest} />
}

/** What the caller says in place of rows: searching, nothing found, a hint. */
export function CommandListEmpty({ className, ...rest }: ComponentPropsWithRef<'div'>) {
  return <div className={cx('command-empty', className)} {...rest} />
}

/** Key hints below the list. */
export function CommandFooter({ className, ...rest }: ComponentPropsWithRef<'div'>) {
  return <div className={cx('command-footer', className)} {...rest} />
}
