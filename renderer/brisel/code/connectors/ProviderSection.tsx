/*
 * Shows one provider with its accounts and starts, cancels and repeats sign-ins for it. The
 * progress of a sign-in lives in the shared accountWork store under the provider, not in the
 * component, and the buttons, the notice and the rows all read it from there. One value,
 * signingIn, tells both whether a sign-in is running and for which account. Disconnecting goes its
 * own way, through a confirmation dialog.
 */
import { useId } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Icon, Spinner } from '../../../ui'
import type { CodeProject } from '../../api/coding/records/projects'
import type { SavedConnection } from '../../api/connections/connectors'
import { CollectionSection } from '../../components/collection/CollectionSection'
import { ItemActions, ListItem, StatusDot } from '../../components/collection/items'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { PageStatus } from '../../components/collection/PageStatus'
import { ConnectionLogo } from '../../components/connections/ConnectionLogo'
import { disconnectConnection } from '../../state/connections/disconnect'
import { confirm } from '../../state/dialogs'
import { accountLabel, providerLabel, type WorkProvider } from '../links/work-links'
import { accountWork, cancelSignIn, connectAccount, IDLE } from './account-work'
import './connectors.css'

interface ProviderSectionProps {
  readonly provider: WorkProvider
  /** Null until the server has told them. */
  readonly accounts: readonly SavedConnection[] | null
  /**
   * Read only to count in how many of them each account is used.
   */
  readonly projects: readonly CodeProject[]
  /** Gets the accounts that are connected now. */
  readonly projectId: string | null
}

/**
 * Decides the warning both for the section as a whole and for the single row, so the two cannot
 * disagree.
 */
const needsReconnect = ({ status }: SavedConnection): boolean => status === 'needs_reconnect'

/** One tool, and who is signed in to it. */
export function ProviderSection(props: ProviderSectionProps) {
  const { provider, projects, projectId } = props
  // While the accounts are unknown, rows and buttons treat them as none. The state in the header
  // looks at props.accounts instead, so that it does not say "not connected" before the server has
  // answered.
  const accounts = props.accounts ?? []
  const t = useTexts('code')
  const id = useId()
  const label = providerLabel(provider)
  // A provider without an entry in the store counts as idle.
  const { signingIn, error } = useStore(accountWork)[provider] ?? IDLE
  // Must be compared with null: an empty string is a sign-in too, the one for a new account. A
  // plain truth test would leave the button enabled during it.
  const isBusy = signingIn !== null
  // An empty name adds an account, the name of an account signs that one in again. The same value
  // comes back as signingIn, which is how the header button and the rows know whose turn it is.
  const connect = (name: string) => void connectAccount({ provider, name, projectId })
  return (
    <section className="connector" aria-labelledby={id}>
      <header>
        <ConnectionLogo title={label} engine={provider} size="sm" />
        <div className="grow">
          <h2 id={id}>{label}</h2>
          <p>{t(`connectors.providers.${provider}`)}</p>
        </div>
        {props.accounts && <ProviderState accounts={accounts} />}
        <Button
          variant={accounts.length > 0 ? 'subtle' : 'primary'}
          size="sm"
          disabled={isBusy}
          onClick={() => connect('')}
        >
          {signingIn === ''
            ? t('connectors.connecting')
            : t(accounts.length > 0 ? 'connectors.addAccount' : 'connectors.connect')}
        </Button>
      </header>
      <PageStatus told={error ? { tone: 'danger', text: error } : null} />
      {isBusy && (
        <output className="connector-sign-in">
          <Spinner />
          <div className="grow">
            <b>{t('connectors.browser.title')}</b>
            <p>{t('connectors.browser.hint', { provider: label })}</p>
          </div>
          <Button variant="subtle" size="sm" onClick={() => cancelSignIn(provider)}>
            {t('connectors.cancel')}
          </Button>
        </output>
      )}
      {accounts.length > 0 && (
        <CollectionSection className="connector-accounts" aria-label={label}>
          {accounts.map((account) => (
            <AccountRow
              key={account.name}
              account={account}
              uses={countUses(account, projects)}
              isBusy={isBusy}
              isSigningIn={signingIn === account.name}
              onReconnect={() => connect(account.name)}
            />
          ))}
        </CollectionSection>
      )}
    </section>
  )
}

/**
 * Provider and name must both match, since a name by itself does not say which provider it belongs
 * to. Projects are counted, not connections: a project that lists the account twice still adds 1.
 */
const countUses = ({ engine, name }: SavedConnection, projects: readonly CodeProject[]): number =>
  projects.filter(({ connections }) =>
    connections.some((one) => one.provider === engine && one.name === name),
  ).length

function ProviderState({ accounts }: { readonly accounts: readonly SavedConnection[] }) {
  const t = useTexts('code')
  const count = accounts.length
  // Comes first, because a single lost account outweighs the others: with two connected and one to
  // reconnect the dot is a warning, not a success.
  if (accounts.some(needsReconnect)) {
    return <StatusDot tone="warning">{t('connectors.status.reconnect', { count })}</StatusDot>
  }
  return (
    <StatusDot tone={count > 0 ? 'success' : 'muted'}>
      {count > 0
        ? t('connectors.status.connectedCount', { count })
        : t('connectors.status.notConnected')}
    </StatusDot>
  )
}

interface AccountRowProps {
  readonly account: SavedConnection
  /** In how many projects it is. */
  readonly uses: number
  /**
   * True during any sign-in of this provider, also one for another account, and locks the row's
   * buttons.
   */
  readonly isBusy: boolean
  /**
   * True only for the account being signed in. With rows 'a' and 'b' and a sign-in for 'a', both
   * are locked but only 'a' can say that it is reconnecting.
   */
  readonly isSigningIn: boolean
  readonly onReconnect: () => void
}

function AccountRow({ account, uses, isBusy, isSigningIn, onReconnect }: AccountRowProps) {
  const t = useTexts('code')
  // For people to read, and possibly empty, hence the other title in the dialog below. What
  // identifies the account is account.name, which the parent uses for the key and for signing in.
  const name = accountLabel(account)
  // Decides the dot and whether the row offers to reconnect; a row in order shows plain text there
  // instead.
  const isLost = needsReconnect(account)
  // Only opens the question. The disconnecting itself is handed over as act, together with the
  // text for a failure, so this component keeps no state for it.
  const disconnect = () =>
    confirm({
      title: name
        ? t('connectors.disconnect.title', { name })
        : t('connectors.disconnect.titleFallback'),
      message: t('connectors.disconnect.message'),
      confirmLabel: t('connectors.disconnect.action'),
      destructive: true,
      // Gets the whole account, not the label, which is meant for display and need not be unique.
      act: () => disconnectConnection(account),
      failedText: t('connectors.errors.disconnect'),
    })
  return (
    <ListItem
      leading={<StatusDot tone={isLost ? 'warning' : 'success'} />}
      title={name}
      description={
        uses > 0 ? t('connectors.usage.used', { count: uses }) : t('connectors.usage.none')
      }
      meta={
        isLost ? (
          <>
            <span className="connector-lost">{t('connectors.status.reconnectNeeded')}</span>
            <ItemActions>
              <Button size="sm" disabled={isBusy} onClick={onReconnect}>
                {t(isSigningIn ? 'connectors.reconnecting' : 'connectors.reconnect')}
              </Button>
            </ItemActions>
          </>
        ) : (
          t('connectors.status.connected')
        )
      }
      actions={
        <MoreActionsMenu
          label={t('skills.view.moreActions', { name })}
          align="end"
          disabled={isBusy}
          items={() => [
            {
              label: t('connectors.disconnect.action'),
              icon: <Icon of="trash" size={14} />,
              danger: true,
              // The promise is dropped on purpose, since the row does nothing with the outcome.
              onClick: () => void disconnect(),
            },
          ]}
        />
      }
    />
  )
}
