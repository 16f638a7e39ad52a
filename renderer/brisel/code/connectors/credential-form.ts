/** Keys and tokens: the way in where no sign-in in the browser can be had. */
import { recordsOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { fetchConnector } from '../../api/connections/connectors'
import { type DataVaultForm, readForm } from '../../lib/data-vault/form'
import { providerLabel, type WorkProvider } from '../links/work-links'

/** An account that somebody signs in to. */
export interface Wanted {
  readonly provider: WorkProvider
  /** The account to sign in to again. Empty for a new one. */
  readonly name: string
  /** Gets the account, if there is one. */
  readonly projectId: string | null
}

const METHODS: Readonly<Record<WorkProvider, string>> = {
  github: 'fine-grained-pat',
  linear: 'personal-api-key',
}

/** What a service wants to be told. Each form has an id of its own. */
export async function loadCredentialForm(provider: WorkProvider): Promise<DataVaultForm> {
  const t = sharedTranslator('code')
  const { form, logo_url: logo } = await fetchConnector(provider)
  const method = recordsOf(form?.['methods']).find(({ id }) => id === METHODS[provider])
  if (!method) {
    throw new Error(t('connectors.errors.loadOptions', { provider: providerLabel(provider) }))
  }
  const fields = recordsOf(method['fields']).map((field) => ({ ...field, skipable: false }))
  const actions = [{ id: 'submit', kind: 'primary', label: t('connectors.connect') }]
  return readForm({
    ...form,
    form_id: crypto.randomUUID(),
    _connector_id: provider,
    engine: provider,
    logo_url: logo ?? form?.['logo_url'],
    selected_method: method['id'],
    methods: [{ ...method, recommended: true, fields, actions }],
  })
}
