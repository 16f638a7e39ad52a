/** Signing in to the tools of developers, and out. It goes on while the person looks elsewhere. */
import { sharedTranslator } from '../../../lib/i18n'
import { createLatest } from '../../../lib/latest'
import { messageOf } from '../../../lib/message-of'
import { createStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { codingApi } from '../../api/coding/client'
import type { DataVaultForm } from '../../lib/data-vault/form'
import { openDialog } from '../../state/dialogs'
import {
  connectionsChanged,
  reloadConnections,
  savedConnections,
  signInSettled,
} from '../../state/data/connections'
import { replaceCodeProject } from '../data/use-code-projects'
import { accountLabel, providerLabel, type WorkProvider } from '../links/work-links'
import { loadCredentialForm, type Wanted } from './credential-form'

interface AccountWork {
  /** The account that is signed in to. Empty for a new one, null where nobody signs in. */
  readonly signingIn: string | null
  readonly error: string
}

export const IDLE: AccountWork = { signingIn: null, error: '' }

export const accountWork = createStore<Readonly<Partial<Record<WorkProvider, AccountWork>>>>({})

const set = (provider: WorkProvider, work: Partial<AccountWork>): void =>
  accountWork.set({
    ...accountWork.get(),
    [provider]: { ...(accountWork.get()[provider] ?? IDLE), ...work },
  })

/** The app has one browser sign-in at a time. What an earlier one answers counts for nothing. */
const attempt = createLatest()

const isWithoutClient = ({ reason, code }: { reason: string; code?: string }): boolean =>
  code === 'oauth_credentials_missing' || /oauth credentials (?:are )?not configured/i.test(reason)

/** Signs in by the browser, or asks for a key where that cannot be had. */
export async function connectAccount(wanted: Wanted): Promise<void> {
  const { provider, name } = wanted
  const isLatest = attempt()
  for (const other of Object.keys(accountWork.get())) {
    set(other as WorkProvider, { signingIn: null })
  }
  set(provider, { signingIn: name, error: '' })
  try {
    if (!host.isDesktop) return await askForKey(wanted)
    const answer = await host.oauthConnect({ engine: provider, name })
    if (!isLatest()) return
    if (answer.ok) await takeAccount(wanted, 'name' in answer ? answer.name : name)
    else if (isWithoutClient(answer)) await askForKey(wanted)
    else if (answer.reason !== 'cancelled') throw new Error(answer.reason)
  } catch (failure) {
    if (isLatest()) set(provider, { error: messageOf(failure) || connectFailed(provider) })
  } finally {
    if (isLatest()) set(provider, { signingIn: null })
  }
}

const connectFailed = (provider: WorkProvider): string =>
  sharedTranslator('code')('connectors.errors.connect', { provider: providerLabel(provider) })

export function cancelSignIn(provider: WorkProvider): void {
  attempt()
  void host.oauthCancel()
  set(provider, { signingIn: null })
}

interface CredentialProps {
  readonly wanted: Wanted
  readonly form: DataVaultForm
}

async function askForKey(wanted: Wanted): Promise<void> {
  const form = await loadCredentialForm(wanted.provider)
  set(wanted.provider, { signingIn: null })
  const saved = await openDialog<CredentialProps, string>(
    'code-credential',
    async () => (await import('./CredentialDialog')).CredentialDialog,
    { wanted, form },
  )
  if (saved === undefined) return
  try {
    await takeAccount(wanted, saved)
  } catch (failure) {
    const t = sharedTranslator('code')
    const reason = messageOf(failure) || t('connectors.errors.postConnectFallback')
    throw new Error(t('connectors.errors.postConnect', { reason }))
  }
}

/** Tells all who list accounts, and gives the new one to the project that it was connected for. */
async function takeAccount({ provider, projectId }: Wanted, name: string): Promise<void> {
  signInSettled({ engine: provider, name })
  await reloadConnections()
  connectionsChanged()
  const account = savedConnections
    .get()
    ?.find((one) => one.engine === provider && (name === '' || one.name === name))
  if (!account || projectId === null) return
  // As it is now: its settings may have been saved meanwhile.
  const { connections } = await codingApi.project(projectId)
  if (connections.some((one) => one.provider === provider && one.name === account.name)) return
  const added = { provider, name: account.name, label: accountLabel(account) }
  replaceCodeProject(
    await codingApi.updateProject(projectId, { connections: [...connections, added] }),
  )
}
