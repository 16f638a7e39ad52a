/*
 * Draws a search box in a modal, with recent items while it is blank and grouped results once
 * something is typed. Each change of the text starts a delayed request, and the one before it is
 * called off. Until the answer is there, items found by name are shown at once, followed by
 * earlier results if the new text continues or shortens the old. Whether a search is under way is
 * not stored: it follows from comparing the text with the query of the last answer.
 */
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { useDelayedFlag } from '../../../lib/use-delayed-flag'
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

/**
 * Wait after the last keystroke. Letters typed 100 ms apart lead to one request, 180 ms after the
 * last of them.
 */
const SEARCH_AFTER_MS = 180
/** A note that comes and goes with each letter would make the list jump. */
const NOTE_AFTER_MS = 400

interface SearchPaletteProps {
  readonly open: boolean
  readonly onClose: () => void
  /** What is known by name, without a wait. */
  readonly findNamed: (query: string) => readonly SearchResult[]
  readonly onSearch: (
    query: string,
    signal: AbortSignal,
  ) => Promise<{ readonly results: readonly SearchResult[] }>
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
  /** What was looked for. */
  readonly query: string
  /**
   * After a failure these are the rows carried over from before, not an answer to the query.
   */
  readonly results: readonly SearchResult[]
  readonly error: string | null
}

/** Only the answer to the latest words counts. */
function useSearch(query: string, onSearch: SearchPaletteProps['onSearch']): Found {
  const t = useTexts('shell')
  const [found, setFound] = useState<Found>({ query: '', results: [], error: null })
  // An effect event reads the current query, onSearch and found without making the effect depend
  // on them. As a dependency, found would start a new search after every answer.
  const search = useEffectEvent((signal: AbortSignal) =>
    onSearch(query, signal).then(
      ({ results }) => ({ query, results, error: null }),
      (error: unknown) => ({
        query,
        // What was found so far is still there to be opened.
        results: isSameWay(query, found) ? found.results : [],
        error: messageOf(error, t('search.failed')),
      }),
    ),
  )
  useEffect(() => {
    // A blank text leaves the last answer in place. Typing the same query again shows it at once,
    // while a new request still goes out.
    if (query.trim() === '') return
    const outdated = new AbortController()
    const timer = setTimeout(async () => {
      const next = await search(outdated.signal)
      // The signal is looked at again here, because a request may settle even after it was
      // aborted. Without this, a slow answer to "re" could replace the one to "repo".
      if (!outdated.signal.aborted) setFound(next)
    }, SEARCH_AFTER_MS)
    return () => {
      outdated.abort()
      clearTimeout(timer)
    }
  }, [query])
  return found
}

/** Somebody writes on, or takes letters back. */
const isSameWay = (query: string, before: Found): boolean =>
  query.startsWith(before.query) || before.query.startsWith(query)

/** Whoever writes on keeps the rows so far, behind the names that fit: the list would jump without them. */
function resultsMeanwhile(
  query: string,
  named: readonly SearchResult[],
  before: Found,
): readonly SearchResult[] {
  // An item found both ways keeps its place among the names: names 1 and 2 with earlier results 2
  // and 3 give 1, 2, 3.
  const ids = new Set(named.map(({ id }) => id))
  return isSameWay(query, before)
    ? [...named, ...before.results.filter(({ id }) => !ids.has(id))]
    : named
}

function Palette(props: Omit<SearchPaletteProps, 'open'>) {
  const { onClose, findNamed, onSearch, onSelect, recents } = props
  const t = useTexts('shell')
  const [query, setQuery] = useState('')
  const found = useSearch(query, onSearch)
  const isBlank = query.trim() === ''
  // True from the first keystroke, so the delay before the request counts as searching. With an
  // answer for "re" and "rep" in the box it holds until the answer or failure for "rep" is stored.
  const isSearching = !isBlank && found.query !== query
  // Three cases: recents for a blank text, the plain answer once it has arrived without error, and
  // otherwise names joined with earlier rows. A failed search takes the last way, so names can
  // still be opened.
  const results = useMemo(() => {
    if (isBlank) return recents
    if (!isSearching && found.error === null) return found.results
    return resultsMeanwhile(query, findNamed(query), found)
  }, [isBlank, isSearching, recents, found, query, findNamed])
  // The task group gets another heading while blank, since its rows are then recent ones and not
  // matches.
  const groups = groupSearchResults(results, t).map((group) =>
    isBlank && group.key === 'task' ? { ...group, label: t('search.recentTasks') } : group,
  )
  const select = (item: SearchResult) => {
    // Closes first, so that whatever onSelect opens does not meet the close afterwards.
    onClose()
    onSelect(item)
  }
  return (
    <Command
      items={groups}
      value={query}
      mode="none"
      onValueChange={(next, { reason }) => {
        // Pressing an item would otherwise change the query and start another search.
        if (reason !== 'item-press') setQuery(next)
      }}
    >
      <CommandInput
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- whoever comes here wants to write, by touch too
        autoFocus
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
      <PaletteNote
        isBlank={isBlank}
        isSearching={isSearching}
        isEmpty={results.length === 0}
        error={found.error}
      />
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

interface PaletteNoteProps {
  readonly isBlank: boolean
  readonly isSearching: boolean
  readonly isEmpty: boolean
  readonly error: string | null
}

function PaletteNote({ isBlank, isSearching, isEmpty, error }: PaletteNoteProps) {
  const t = useTexts('shell')
  // Rows on screen hold the searching note back until the search has gone on for a while; an empty
  // list shows it at once.
  const isSlow = useDelayedFlag(isSearching, NOTE_AFTER_MS)
  const note = () => {
    if (isBlank) return isEmpty && t('search.hint')
    if (isSearching) return (isEmpty || isSlow) && t('search.searching')
    // An error goes before the note on no results, as an empty list after a failure does not mean
    // that nothing matches.
    return error ?? (isEmpty && t('search.noResults', { product: brandProductName() }))
  }
  const shown = note()
  // Stays in the page without a note too, as screen readers announce changes reliably only in a
  // live region that was already there.
  return (
    <CommandListEmpty aria-live="polite" className={shown ? undefined : 'unseen'}>
      {shown}
    </CommandListEmpty>
  )
}
