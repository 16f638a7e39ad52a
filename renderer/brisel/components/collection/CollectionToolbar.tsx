import { useEffect, useRef, type ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { onEvent } from '../../../lib/page/on-event'
import { Icon, Input, Kbd, SegmentedControl, Select } from '../../../ui'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { shortcutLabel } from '../shell/shortcut-label'
import type { CollectionView } from './use-collection-view'
import './collection.css'

interface CollectionToolbarProps {
  readonly search?: ReactNode
  readonly filter?: ReactNode
  readonly right?: ReactNode
  readonly sort?: ReactNode
  readonly view?: ReactNode
  readonly chips?: ReactNode
  /** How many there are. Its place is kept while that is not known; pages that never say so leave it out. */
  readonly counts?: ReactNode
}

/** What narrows a list, then how it is sorted and shown, and below that what came of it. */
export function CollectionToolbar(props: CollectionToolbarProps) {
  return (
    <>
      <div className="collection-toolbar">
        {props.search}
        {props.filter}
        <span className="grow" />
        {props.right}
        {props.sort}
        {props.view}
      </div>
      {props.chips}
      {/* Whoever searches hears what is left, while the focus stays in the field. */}
      {props.counts !== undefined && <output className="collection-counts">{props.counts}</output>}
    </>
  )
}

interface CollectionSearchProps {
  readonly value: string
  readonly onChange: (query: string) => void
  readonly placeholder?: string
  readonly ariaLabel?: string
  /** False where the page's search is another one. */
  readonly hasShortcut?: boolean
}

export function CollectionSearch({ hasShortcut = true, ...props }: CollectionSearchProps) {
  const t = useTexts('library')
  const placeholder = props.placeholder ?? t('collection.search')
  const field = useRef<HTMLInputElement>(null)
  useSearchShortcut(field, hasShortcut)
  return (
    <Input
      ref={field}
      wrapperClassName="collection-search"
      leading={<Icon of="search" size={14} />}
      trailing={hasShortcut && <Kbd>{shortcutLabel('K')}</Kbd>}
      placeholder={placeholder}
      aria-label={props.ariaLabel ?? placeholder}
      spellCheck={false}
      value={props.value}
      onChange={props.onChange}
    />
  )
}

/** On a page with a search of its own, the shortcut leads there. Pages that are hidden keep out of it. */
function useSearchShortcut(
  field: { readonly current: HTMLElement | null },
  isEnabled: boolean,
): void {
  useEffect(() => {
    if (!isEnabled) return
    const focusSearch = (event: KeyboardEvent) => {
      const isShortcut =
        (event.metaKey || event.ctrlKey) &&
        !event.shiftKey &&
        !event.altKey &&
        event.key.toLowerCase() === 'k'
      const search = field.current
      if (!isShortcut || !search || search.closest('[hidden], [inert]')) return
      // A dialog above the page has the keys.
      if (document.activeElement?.closest('[role=dialog]')) return
      event.preventDefault()
      event.stopPropagation()
      search.focus()
    }
    return onEvent(window, 'keydown', focusSearch, true)
  }, [field, isEnabled])
}

export interface SortOption<Id extends string = string> {
  readonly id: Id
  readonly label: string
}

interface CollectionSortProps<Id extends string> {
  readonly value: Id
  readonly onChange: (id: Id) => void
  readonly options: readonly SortOption<Id>[]
  readonly label?: string
}

export function CollectionSort<Id extends string>(props: CollectionSortProps<Id>) {
  const t = useTexts('library')
  const { value, options } = props
  const chosen = options.find(({ id }) => id === value) ?? options[0]
  return (
    <Select
      variant="quiet"
      leading={<Icon of="sort" size={14} />}
      ariaLabel={props.label ?? t('collection.sort')}
      placeholder="—"
      menuMinWidth={180}
      value={chosen?.id ?? null}
      options={options.map(({ id, label }) => ({ value: id, label }))}
      onValueChange={(next) => {
        const option = options.find(({ id }) => id === next)
        if (option) props.onChange(option.id)
      }}
    />
  )
}

interface ViewModeToggleProps {
  readonly value: CollectionView
  readonly onValueChange: (view: CollectionView) => void
}

export function ViewModeToggle(props: ViewModeToggleProps) {
  const t = useTexts('library')
  const { isMobile } = useViewportBreakpoints()
  if (isMobile) return null
  return (
    <SegmentedControl
      aria-label={t('collection.view.ariaLabel')}
      className="collection-views"
      options={[
        { value: 'grid', icon: <Icon of="grid" size={14} />, title: t('collection.view.grid') },
        { value: 'list', icon: <Icon of="list" size={14} />, title: t('collection.view.list') },
      ]}
      {...props}
    />
  )
}
