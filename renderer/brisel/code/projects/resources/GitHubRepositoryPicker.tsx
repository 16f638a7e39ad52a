/*
 * Offers two ways to a repository: choosing from those that a GitHub account lists, or pasting an
 * address. The account and the search words are kept here and handed to the results, which are
 * mounted anew for each account; the address has its own state in the row below. Nothing is added
 * here: a choice goes out through `onChoose`, an address through `onAddUrl`. Without a usable
 * account the search gives way to a hint to connect or reconnect, but the address row stays.
 */
import { useEffect, useRef, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button, Icon, IconButton, Input, Select } from '../../../../ui'
import type { GitHubRepository } from '../../../api/coding/records/projects'
import type { SavedConnection } from '../../../api/connections/connectors'
import { ConnectionLogo } from '../../../components/connections/ConnectionLogo'
import { GitHubRepositoryResults } from './GitHubRepositoryResults'
import { normalizeRepositoryUrl } from './resource-identity'
import { EXAMPLE_ADDRESS } from './use-add-resource'
import './resources.css'

interface GitHubRepositoryPickerProps {
  /**
   * May hold connections of other services too; only those with the engine `github` are used.
   */
  readonly connections: readonly SavedConnection[]
  /** Of the repositories that the project has. */
  readonly existingUrls: readonly string[]
  readonly onChoose: (repository: GitHubRepository) => void
  /**
   * Gets the address as it was typed, with any spaces around it, but never a blank one.
   */
  readonly onAddUrl: (address: string) => void
  /**
   * Without it, the hint to connect and the link to manage access are both left out.
   */
  readonly onOpenConnectors?: () => void
  readonly onClose: () => void
}

/**
 * An empty label is passed over like a missing one. `name` comes last and is also what accounts
 * are told apart by.
 */
const labelOf = ({ user_label, display_name, name }: SavedConnection): string =>
  user_label || display_name || name

/** Adds a repository: one that an account can see, or any by its address. */
export function GitHubRepositoryPicker(props: GitHubRepositoryPickerProps) {
  const { existingUrls, onChoose, onOpenConnectors, onClose } = props
  const t = useTexts('code')
  // Holds only what the person picked, null until then. The account itself is looked up at each
  // render, so it follows changes in the connections.
  const [accountName, setAccountName] = useState<string | null>(null)
  const [query, setQuery] = useState('')
  const panel = useRef<HTMLElement>(null)
  const accounts = props.connections.filter(({ engine }) => engine === 'github')
  // With nothing picked, or a pick that is no longer among the accounts, the first one is used: if
  // `b` was chosen out of `a` and `b` and then goes away, `a` takes over. With no accounts it is
  // undefined.
  const account = accounts.find(({ name }) => name === accountName) ?? accounts[0]
  // A connection without a status counts as usable; only the two listed here rule it out. The hint
  // below then asks to reconnect, while a missing account asks to connect.
  const isUsable = account && !['needs_reconnect', 'missing'].includes(account.status ?? '')
  // Once, when the picker appears. `nearest` scrolls no further than needed, and not at all if the
  // panel is in view already.
  useEffect(() => {
    panel.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  return (
    // Its own fields have the keys; here they only pass by.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <section
      ref={panel}
      className="repository-picker"
      aria-label={t('repositoryPicker.ariaLabel')}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        // The settings around it stay.
        event.stopPropagation()
        // Keeps the browser from doing anything of its own on Escape as well.
        event.preventDefault()
        onClose()
      }}
    >
      <header>
        <ConnectionLogo title="GitHub" engine="github" size="sm" />
        <h3 className="grow">{t('repositoryPicker.title')}</h3>
        {accounts.length > 1 && (
          <Select
            variant="quiet"
            ariaLabel={t('repositoryPicker.accountAriaLabel')}
            menuLabel={t('repositoryPicker.accountMenuLabel')}
            value={account?.name}
            options={accounts.map((one) => ({ value: one.name, label: labelOf(one) }))}
            onValueChange={(name) => {
              setAccountName(name)
              // The words were meant for the repositories of the other account, and would hide
              // those of this one.
              setQuery('')
            }}
          />
        )}
        <IconButton of="close" size="xs" label={t('repositoryPicker.close')} onClick={onClose} />
      </header>
      {account && isUsable ? (
        <>
          <Input
            size="sm"
            wrapperClassName="repository-search"
            leading={<Icon of="search" size={14} />}
            // The list was opened to choose from it.
            // oxlint-disable-next-line jsx-a11y/no-autofocus
            autoFocus
            spellCheck={false}
            placeholder={t('repositoryPicker.searchPlaceholder')}
            aria-label={t('repositoryPicker.searchAriaLabel')}
            value={query}
            onChange={setQuery}
          />
          <GitHubRepositoryResults
            key={account.name}
            connectionName={account.name}
            query={query}
            existing={new Set(existingUrls.map(normalizeRepositoryUrl))}
            onChoose={onChoose}
            onOpenConnectors={onOpenConnectors}
          />
        </>
      ) : (
        onOpenConnectors && (
          <div className="repository-connect">
            <p className="grow">
              {t(`repositoryPicker.${account ? 'reconnectHint' : 'connectHint'}`)}
            </p>
            <Button size="sm" onClick={onOpenConnectors}>
              {t(`repositoryPicker.${account ? 'reconnect' : 'connect'}`)}
            </Button>
          </div>
        )
      )}
      <AddressRow {...props} hasAccount={Boolean(isUsable)} />
    </section>
  )
}

interface AddressRowProps extends Pick<
  GitHubRepositoryPickerProps,
  'onAddUrl' | 'onOpenConnectors'
> {
  /**
   * True only for a usable account. One that must be reconnected counts as none, since the hint
   * above already has a button to the connectors.
   */
  readonly hasAccount: boolean
}

function AddressRow({ onAddUrl, onOpenConnectors, hasAccount }: AddressRowProps) {
  const t = useTexts('code')
  // Kept in the row and not in the field, so an address that is half typed survives folding the
  // field away and opening it again.
  const [address, setAddress] = useState('')
  const [isOpen, setIsOpen] = useState(false)
  // Trimmed for this test only; the address that is sent stays untouched.
  const isBlank = address.trim() === ''
  return (
    <>
      <footer>
        {hasAccount && onOpenConnectors && (
          <span>
            {t('repositoryPicker.missingHint')}{' '}
            <button type="button" className="link" onClick={onOpenConnectors}>
              {t('repositoryPicker.manageAccess')}
            </button>
          </span>
        )}
        <Button
          variant="subtle"
          size="xs"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          <Icon of="link" size={14} />
          {t('repositoryPicker.pasteUrl')}
        </Button>
      </footer>
      {isOpen && (
        <div className="repository-address">
          <Input
            size="sm"
            variant="mono"
            // It has just been asked for.
            // oxlint-disable-next-line jsx-a11y/no-autofocus
            autoFocus
            spellCheck={false}
            placeholder={EXAMPLE_ADDRESS}
            aria-label={t('repositoryPicker.urlAriaLabel')}
            value={address}
            onChange={setAddress}
            onKeyDown={(event) => {
              // Enter doesn't go through the button, so its `disabled` has no say here and the
              // blank test is needed again.
              if (event.key === 'Enter' && !isBlank) onAddUrl(address)
            }}
          />
          <Button variant="primary" size="sm" disabled={isBlank} onClick={() => onAddUrl(address)}>
            {t('repositoryPicker.add')}
          </Button>
        </div>
      )}
    </>
  )
}
