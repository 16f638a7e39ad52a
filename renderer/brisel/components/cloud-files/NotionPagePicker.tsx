/*
 * Lets the person search for Notion pages across their connections and tick several of them before
 * adding. The typed text goes to `usePageSearch`, whose state decides between hint, error, "no
 * results" and list. The ticked pages are kept apart from the results, so they survive a new
 * search. Submitting closes the dialog with them; cancelling closes it with nothing.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Callout, Checkbox, Icon, Input, Spinner } from '../../../ui'
import type { SavedConnection } from '../../api/connections/connectors'
import type { DialogProps } from '../../state/dialogs'
import { FormDialog } from '../common/FormDialog'
import { ConnectionLogo } from '../connections/ConnectionLogo'
import { type FoundPage, NOTION_MIN_QUERY, usePageSearch } from './page-search'
import './cloud-files.css'

interface NotionPagePickerProps extends DialogProps<readonly FoundPage[]> {
  readonly connections: readonly SavedConnection[]
}

/** Two connections can lead to the same page. */
const keyOf = ({ connectionName, id }: FoundPage): string => `${connectionName}:${id}`

export function NotionPagePicker({ open, onClose, connections }: NotionPagePickerProps) {
  const t = useTexts('chat')
  const [query, setQuery] = useState('')
  // Holds whole pages rather than keys, because a ticked page may no longer be among the results
  // when the person submits.
  const [chosen, setChosen] = useState<ReadonlyMap<string, FoundPage>>(new Map())
  const search = usePageSearch(connections, query)
  const toggle = (page: FoundPage) => {
    // React compares state by identity, so the change is made on a copy; altering the old map in
    // place would not cause a render.
    const next = new Map(chosen)
    // `delete` answers true if the page was there, and then the untick is done. Otherwise the page
    // is added at the end: ticking A and B, then unticking and ticking A again, submits B, A.
    if (!next.delete(keyOf(page))) next.set(keyOf(page), page)
    setChosen(next)
  }
  // "No results" needs a finished search without error. Older results may stay in the list while a
  // new search runs, with the spinner beside the input.
  return (
    <FormDialog
      open={open}
      size="sm"
      title={t('notionPicker.title')}
      subtitle={t('notionPicker.subtitle')}
      cancelLabel={t('notionPicker.cancel')}
      onClose={() => onClose()}
      submitLabel={t('notionPicker.add', { count: chosen.size })}
      canSubmit={chosen.size > 0}
      onSubmit={() => onClose([...chosen.values()])}
    >
      <div>
        <Input
          leading={<Icon of="search" size={14} />}
          trailing={search.isSearching && <Spinner />}
          placeholder={t('notionPicker.searchPlaceholder')}
          aria-label={t('notionPicker.searchAriaLabel')}
          value={query}
          onChange={setQuery}
        />
        <div className="page-results" aria-live="polite">
          {search.error && <Callout variant="danger">{search.error}</Callout>}
          {!search.isLongEnough && t('notionPicker.minQuery', { count: NOTION_MIN_QUERY })}
          {search.isLongEnough &&
            !search.isSearching &&
            !search.error &&
            search.pages.length === 0 &&
            t('notionPicker.noResults')}
          {search.pages.length > 0 && (
            <ul className="cloud-choices">
              {search.pages.map((page) => (
                <PageRow
                  key={keyOf(page)}
                  page={page}
                  isChosen={chosen.has(keyOf(page))}
                  showsWorkspace={connections.length > 1}
                  onToggle={() => toggle(page)}
                />
              ))}
            </ul>
          )}
        </div>
      </div>
    </FormDialog>
  )
}

interface PageRowProps {
  readonly page: FoundPage
  readonly isChosen: boolean
  /**
   * True with more than one connection, where the same title could come from different workspaces.
   */
  readonly showsWorkspace: boolean
  readonly onToggle: () => void
}

function PageRow({ page, isChosen, showsWorkspace, onToggle }: PageRowProps) {
  const t = useTexts('chat')
  const { title, isDatabase, workspace } = page
  // Entries that do not apply are false or empty and are filtered out before joining, so no stray
  // separator is left. A database among several connections shows both facts; a plain page with
  // one connection shows none.
  const facts = [isDatabase && t('notionPicker.database'), showsWorkspace && workspace]
  return (
    <li>
      {/* The label is what it says beside the box. */}
      <label>
        <Checkbox size="sm" checked={isChosen} onCheckedChange={onToggle} />
        <ConnectionLogo size="sm" title="Notion" engine="notion" />
        <span className="cut">{title || 'Untitled'}</span>
        <span className="cloud-fact">{facts.filter(Boolean).join(' · ')}</span>
      </label>
    </li>
  )
}
