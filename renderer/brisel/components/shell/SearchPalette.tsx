import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { brandProductName } from '../../../lib/display-styles'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import {
  Command,
  CommandFooter,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  CommandListEmpty,
  Icon,
  IconButton,
  Kbd,
  Modal,
} from '../../../ui'
import type { SearchResult } from '../../api/search'
import { groupSearchResults, iconOf, type SearchGroup } from '../../state/search-items'
import './palette.css'

const SEARCH_AFTER_MS = 180

interface SearchPaletteProps {
  readonly open: boolean
  readonly onClose: () => void
  readonly onSearch: (query: string) => Promise<{ readonly results: readonly SearchResult[] }>
  readonly onSelect: (item: SearchResult) => void
  readonly recents: readonly SearchResult[]
}

export function SearchPalette({ open, onClose, ...props }: SearchPaletteProps) {
  const t = useTexts('shell')
  return (
    <Modal
      open={open}
      onClose={onClose}
      layer="palette"
      placement="top"
      width="min(620px, calc(100vw - 32px))"
      maxHeight="min(680px, calc(100vh - 80px))"
      ariaLabel={t('search.ariaLabel')}
    >
      <Palette {...props} onClose={onClose} />
    </Modal>
  )
}

interface Found {
  /** Null until something was looked for. */
  readonly results: readonly SearchResult[] | null
  readonly isSearching: boolean
  readonly error: string | null
}
const NOTHING: Found = { results: null, isSearching: false, error: null }

/** Only the answer to the latest words counts. */
function useSearch(query: string, onSearch: SearchPaletteProps['onSearch']): Found {
  const t = useTexts('shell')
  const [found, setFound] = useState(NOTHING)
  const latest = useRef(0)
  const search = useEffectEvent(async (words: string) => {
    latest.current += 1
    const mine = latest.current
    setFound((before) => ({ ...before, isSearching: true, error: null }))
    const next = await onSearch(words).then(
      ({ results }) => ({ results }),
      (error: unknown) => ({
        error: messageOf(error) || t('search.failed'),
      }),
    )
    if (mine === latest.current) setFound((before) => ({ ...before, isSearching: false, ...next }))
  })
  const isBlank = query.trim() === ''
  useEffect(() => {
    const timer = setTimeout(() => {
      if (!isBlank) void search(query)
      else {
        latest.current += 1
        setFound(NOTHING)
      }
    }, SEARCH_AFTER_MS)
    return () => clearTimeout(timer)
  }, [query, isBlank])
  return found
}

function Palette({ onClose, onSearch, onSelect, recents }: Omit<SearchPaletteProps, 'open'>) {
  const t = useTexts('shell')
  const [query, setQuery] = useState('')
  const found = useSearch(query, onSearch)
  const isBlank = query.trim() === ''
  const showsRecents = isBlank && recents.length > 0
  const groups = groupSearchResults(showsRecents ? recents : (found.results ?? []), t).map(
    (group) =>
      showsRecents && group.key === 'task' ? { ...group, label: t('search.recentTasks') } : group,
  )
  const select = (item: SearchResult) => {
    onClose()
    onSelect(item)
  }
  return (
    <Command
      items={groups}
      value={query}
      mode="none"
      onValueChange={(next, { reason }) => {
        if (reason !== 'item-press') setQuery(next)
      }}
    >
      <CommandInput
        leading={<Icon of="search" />}
        placeholder={t('search.label', { product: brandProductName() })}
        aria-label={t('search.label', { product: brandProductName() })}
        trailing={<IconButton of="close" size="sm" label={t('ui.modal.close')} onClick={onClose} />}
      />
      <CommandList<SearchGroup> className="palette-list">
        {({ key, label, items }) => (
          <CommandGroup key={key} items={items} label={label}>
            {(item: SearchResult) => (
              <CommandItem key={`${key} ${item.id}`} value={item} onClick={() => select(item)}>
                <Icon of={iconOf(item)} size={14} />
                <span className="cut">{item.title}</span>
                {item.subtitle && <span className="palette-second cut">{item.subtitle}</span>}
              </CommandItem>
            )}
          </CommandGroup>
        )}
      </CommandList>
      <PaletteNote {...found} isBlank={isBlank} hasRecents={recents.length > 0} />
      <CommandFooter>
        <span>
          <Kbd>↑</Kbd> <Kbd>↓</Kbd> {t('search.toNavigate')}
        </span>
        <span>
          <Kbd>↵</Kbd> {t('search.toOpen')}
        </span>
        <span>
          <Kbd>esc</Kbd> {t('search.toClose')}
        </span>
      </CommandFooter>
    </Command>
  )
}

interface PaletteNoteProps extends Found {
  readonly isBlank: boolean
  readonly hasRecents: boolean
}

function PaletteNote({ isSearching, error, results, isBlank, hasRecents }: PaletteNoteProps) {
  const t = useTexts('shell')
  const note = isSearching
    ? t('search.searching')
    : (error ??
      (isBlank
        ? !hasRecents && t('search.hint')
        : results?.length === 0 && t('search.noResults', { product: brandProductName() })))
  return (
    <CommandListEmpty aria-live="polite" className={note ? undefined : 'unseen'}>
      {note}
    </CommandListEmpty>
  )
}
