/*
 * Lets a person find a work item by searching a connected account or by pasting a link. The outer
 * component holds the query and the Escape key, and shows a hint when there are no accounts; the
 * search part derives provider and account from the person's wishes and the accounts that exist.
 * Both ways end in onAdd with a link and an account name, and the caller does the reading.
 * Problems of the link come back through error and take precedence over those of the search.
 */
import { type FormEvent, type KeyboardEvent, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import {
  Button,
  Command,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  CommandListEmpty,
  Icon,
  IconButton,
  Input,
  isComposing,
  SegmentedControl,
  Select,
} from '../../../../ui'
import type { WorkItem } from '../../../api/coding/records/session'
import {
  parseIssueLink,
  providerLabel,
  WORK_PROVIDERS,
  type WorkConnection,
  type WorkProvider,
} from '../../links/work-links'
import { useWorkItems } from './use-work-items'
import { workItemAge } from './work-item-age'
import './sources.css'

interface WorkItemPickerProps {
  readonly projectId: string | null
  readonly accounts: readonly WorkConnection[]
  readonly isAdding: boolean
  readonly busy: boolean
  /** Why the last link could not be added. */
  readonly error: string
  readonly onError: (error: string) => void
  /** @param account the name of the one to read it with */
  readonly onAdd: (link: string, account: string | undefined) => void
  readonly onOpenConnectors?: () => void
  readonly onClose: () => void
}

/** Finds the work that a task is about, in the services where people keep it. */
export function WorkItemPicker(props: WorkItemPickerProps) {
  const { accounts, busy, onClose } = props
  const t = useTexts('code')
  // Held here rather than in Search because the subtitle depends on it: blank text means recent
  // work, anything else a search.
  const [query, setQuery] = useState('')
  const hasAccounts = accounts.length > 0
  const subtitle = query.trim() ? 'workItemPicker.searchSubtitle' : 'workItemPicker.recentSubtitle'
  const onKeyDown = (event: KeyboardEvent) => {
    // Escape is left alone while an input method is composing, where it cancels the composition,
    // and when something inside has already handled it, such as an open menu.
    if (event.key !== 'Escape' || isComposing(event) || event.defaultPrevented) return
    event.preventDefault()
    // Keeps the same key press from also reaching handlers around the picker.
    event.stopPropagation()
    onClose()
  }
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <section
      className="popup work-picker"
      aria-label={t('workItemPicker.ariaLabel')}
      onKeyDown={onKeyDown}
    >
      <header>
        <div className="grow">
          <h3>{t('workItemPicker.title')}</h3>
          {hasAccounts && <p>{t(subtitle)}</p>}
        </div>
        <IconButton
          of="close"
          size="sm"
          label={t('workItemPicker.close')}
          disabled={busy}
          onClick={onClose}
        />
      </header>
      {hasAccounts ? (
        <Search {...props} query={query} onQuery={setQuery} />
      ) : (
        <div className="work-picker-none">
          <p>{t('workItemPicker.connectHint')}</p>
          {props.onOpenConnectors && (
            // oxlint-disable-next-line jsx-a11y/no-autofocus -- the person has just opened this
            <Button autoFocus disabled={busy} onClick={props.onOpenConnectors}>
              {t('workItemPicker.openConnectors')}
            </Button>
          )}
        </div>
      )}
    </section>
  )
}

interface SearchProps extends WorkItemPickerProps {
  readonly query: string
  readonly onQuery: (query: string) => void
}

function Search(props: SearchProps) {
  const { projectId, accounts, busy, isAdding, error, onError, onAdd, query, onQuery } = props
  const t = useTexts('code')
  // A wish, not the provider in use: it may name a service without an account.
  const [wished, setWished] = useState<WorkProvider>('github')
  const [accountName, setAccountName] = useState('')
  const [link, setLink] = useState('')
  // Providers with at least one account, in the order of WORK_PROVIDERS.
  const offered = WORK_PROVIDERS.filter((one) => accounts.some((two) => two.provider === one))
  // With nothing but a Linear account, the wished 'github' is not offered and 'linear' is used.
  // The wish stays stored, so it takes effect once such an account exists.
  const provider = offered.find((one) => one === wished) ?? offered[0] ?? wished
  const own = accounts.filter((account) => account.provider === provider)
  // The name may belong to another provider's account after a switch; then the first account of
  // this provider is taken.
  const account = own.find(({ name }) => name === accountName) ?? own[0] ?? null
  // A null account pauses the search while the picker is busy.
  const found = useWorkItems(projectId, busy ? null : account, query)
  const names = { provider: providerLabel(provider) }
  // Two accounts both labelled 'Work' give a set of 1 against a length of 2, so the menu shows
  // names for all accounts of this provider instead of labels.
  const areLabelsClear = new Set(own.map(({ label }) => label)).size === own.length

  const changeLink = (text: string) => {
    setLink(text)
    onError('')
    // A pasted link moves the filter to its own provider, so that addLink sends the name of an
    // account there. Half-typed links and providers without an account leave the filter as it is.
    const other = parseIssueLink(text.trim())?.provider
    if (other && offered.includes(other)) setWished(other)
  }
  const addLink = (event: FormEvent) => {
    // Stops the browser from submitting the form and loading a page.
    event.preventDefault()
    // Guards against a submit with blank text. The text goes on untrimmed, as the receiver trims
    // it.
    if (link.trim()) onAdd(link, account?.name)
  }
  return (
    <>
      <div className="work-picker-filters">
        <SegmentedControl
          size="sm"
          aria-label={t('workItemPicker.providerAriaLabel')}
          disabled={busy}
          value={provider}
          options={offered.map((one) => ({ value: one, label: providerLabel(one) }))}
          onValueChange={(next) => {
            setWished(next)
            // A query written for one service says little about another, so the new one starts
            // with its recent work.
            onQuery('')
            onError('')
          }}
        />
        {own.length > 1 && (
          <Select
            variant="quiet"
            ariaLabel={t('workItemPicker.accountAriaLabel', names)}
            menuLabel={t('workItemPicker.accountMenuLabel')}
            disabled={busy}
            value={account?.name}
            options={own.map(({ name, label }) => ({
              value: name,
              label: areLabelsClear ? label : name,
            }))}
            onValueChange={(next) => {
              setAccountName(next)
              onError('')
            }}
          />
        )}
      </div>
      <Command
        items={[{ items: found.items }]}
        value={query}
        mode="none"
        onValueChange={(next, { reason }) => {
          // Pressing a row also reports a change of text. Taken as typing, it would replace the
          // query and start a search while the item is being added.
          if (reason === 'item-press') return
          onQuery(next)
          onError('')
        }}
      >
        <CommandInput
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- the person has just opened this
          autoFocus
          leading={<Icon of="search" size={14} />}
          placeholder={t('workItemPicker.searchPlaceholder', names)}
          aria-label={t('workItemPicker.searchAriaLabel', names)}
          disabled={busy}
        />
        <div className="work-picker-results">
          <ResultsNote {...found} error={error || found.error} query={query} />
          {!error && (
            <CommandList<{ readonly items: readonly WorkItem[] }>>
              {({ items }) => (
                <CommandGroup
                  key={provider}
                  items={items}
                  aria-label={t('workItemPicker.resultsAriaLabel', names)}
                >
                  {(item: WorkItem) => (
                    <WorkItemRow
                      key={`${item.provider} ${item.url}`}
                      item={item}
                      onChoose={() => onAdd(item.url, item.connection_name)}
                    />
                  )}
                </CommandGroup>
              )}
            </CommandList>
          )}
        </div>
      </Command>
      <form className="work-picker-link" onSubmit={addLink}>
        <Input
          placeholder={t('workItemPicker.linkPlaceholder')}
          aria-label={t('workItemPicker.linkAriaLabel')}
          disabled={busy}
          value={link}
          onChange={changeLink}
        />
        <Button type="submit" busy={isAdding} disabled={busy || link.trim() === ''}>
          {t(isAdding ? 'workItemPicker.adding' : 'workItemPicker.add')}
        </Button>
      </form>
    </>
  )
}

interface ResultsNoteProps {
  readonly isSearching: boolean
  /**
   * The problem of the last link if there is one, else that of the search. The list is hidden for
   * the first kind alone.
   */
  readonly error: string
  readonly items: readonly WorkItem[]
  readonly query: string
}

/**
 * Shows one line above the results: a problem, the progress or the lack of results. Without a note
 * the element stays in place, merely hidden by its class, because screen readers announce changes
 * in a live region that already exists.
 */
function ResultsNote({ isSearching, error, items, query }: ResultsNoteProps) {
  const t = useTexts('code')
  if (error) return <CommandListEmpty role="alert">{error}</CommandListEmpty>
  const empty = query.trim() ? 'workItemPicker.noMatches' : 'workItemPicker.noAssigned'
  // Searching is tested first, so an empty list is not called a lack of matches before the answer
  // is in. With results and no search running this is false, and nothing is drawn.
  const note = isSearching ? t('workItemPicker.finding') : items.length === 0 && t(empty)
  return (
    <CommandListEmpty aria-live="polite" className={note ? undefined : 'unseen'}>
      {note}
    </CommandListEmpty>
  )
}

interface WorkItemRowProps {
  readonly item: WorkItem
  /**
   * The caller passes on the item's own connection_name, so a found item is read with the account
   * that found it rather than the one selected now.
   */
  readonly onChoose: () => void
}

function WorkItemRow({ item, onChoose }: WorkItemRowProps) {
  const { provider, kind, title, external_id: id, state, assignee, updated_at: time } = item
  // The kind goes before the provider: a pull request is 'PR' anywhere, other Linear items are
  // 'LIN', and the rest are 'ISS'.
  const badge = kind === 'pull_request' ? 'PR' : provider === 'linear' ? 'LIN' : 'ISS'
  return (
    <CommandItem value={item} className="work-item" onClick={onChoose}>
      <span className="work-item-kind">{badge}</span>
      <span className="option-text">
        {title}
        <span className="option-second">{[id, state, assignee].filter(Boolean).join(' · ')}</span>
      </span>
      <span className="option-hint">{workItemAge(time)}</span>
    </CommandItem>
  )
}
