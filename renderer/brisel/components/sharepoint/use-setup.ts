/*
 * Keeps the form for making or changing a SharePoint connection. When a name is given, the saved
 * values are fetched into the state first, and saving is refused until they have arrived. Edits
 * are merged into that state, completeness is worked out afresh on each render, and saving picks
 * the create or the edit call by whether there is a name. A separate hook reads the instructions
 * out of the connector's own description.
 */
import { useEffect, useState } from 'react'
import { recordsOf, textOf } from '../../../../shared/json'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { onAnswer } from '../../../lib/on-answer'
import {
  fetchConnector,
  fetchSavedConnection,
  type SavedConnection,
} from '../../api/connections/connectors'
import {
  createSharePointConnection,
  editSharePointConnection,
} from '../../api/connections/sharepoint'
import { CONNECTIONS_VAULT_KEEP } from '../../api/connections/vault'
import { connectionsChanged } from '../../state/data/connections'
import { useLoad } from '../common/use-load'

const ENGINE = 'sharepoint'

export interface SetupValues {
  readonly name: string
  readonly userLabel: string
  readonly tenantId: string
  readonly clientId: string
  /** Never filled in from the server. */
  readonly clientSecret: string
  /** One address a line. */
  readonly siteUrls: string
}

const EMPTY: SetupValues = {
  name: '',
  userLabel: '',
  tenantId: '',
  clientId: '',
  clientSecret: '',
  siteUrls: '',
}

export interface SetupProps {
  readonly name?: string
  readonly busy: boolean
  readonly setBusy: (busy: boolean) => void
  readonly onSaved: (connection: SavedConnection) => void
}

export function useSetup({ name, busy, setBusy, onSaved }: SetupProps) {
  const t = useTexts('library')
  const [values, setValues] = useState(EMPTY)
  const [secretSaved, setSecretSaved] = useState(false)
  // Starts true only for an existing connection, because a new one has nothing to fetch.
  const [loading, setLoading] = useState(name !== undefined)
  const [error, setError] = useState('')

  useEffect(() => {
    if (name === undefined) return
    // What onAnswer returns becomes the cleanup of the effect, which React runs when the name
    // changes or the dialog goes away.
    return onAnswer(
      fetchSavedConnection(ENGINE, name),
      ({ user_label: userLabel = '', fields = {} }) => {
        setValues({
          ...EMPTY,
          userLabel,
          tenantId: textOf(fields['tenant_id']),
          clientId: textOf(fields['client_id']),
          siteUrls: textOf(fields['site_urls']),
        })
        // A stored secret comes back as the keep marker, so only the fact that there is one is
        // remembered, not the secret.
        setSecretSaved(fields['client_secret'] === CONNECTIONS_VAULT_KEEP)
        setLoading(false)
      },
      (failure) => {
        setError(messageOf(failure, t('sharepoint.setup.loadFailed')))
        setLoading(false)
      },
    )
  }, [name, t])

  // A typed secret wins. Otherwise the marker goes back to the server for a stored one, and with
  // neither the form stays incomplete.
  const secret = values.clientSecret || (secretSaved ? CONNECTIONS_VAULT_KEEP : '')
  // When editing, the name comes from the props, since loading leaves values.name empty.
  const needed = [name ?? values.name, values.tenantId, values.clientId, values.siteUrls]
  const isComplete = secret !== '' && needed.every((value) => value.trim() !== '')

  const save = async () => {
    if (busy || loading || !isComplete) return
    const fields = {
      userLabel: values.userLabel.trim(),
      tenantId: values.tenantId.trim(),
      clientId: values.clientId.trim(),
      clientSecret: secret,
      siteUrls: values.siteUrls,
    }
    setBusy(true)
    setError('')
    try {
      const saved = await (name === undefined
        ? createSharePointConnection({ name: values.name.trim(), ...fields })
        : editSharePointConnection(name, fields))
      connectionsChanged()
      onSaved(saved)
    } catch (failure) {
      setError(messageOf(failure, t('sharepoint.setup.saveFailed')))
    } finally {
      // Runs after a failure too, so the form can be used again.
      setBusy(false)
    }
  }
  const change = (changes: Partial<SetupValues>) => setValues({ ...values, ...changes })
  return { values, change, secretSaved, loading, error, isComplete, save }
}

/** Where an admin finds what has to be filled in. Empty where the server tells nothing of it. */
export function useHowTo(): string {
  const { value } = useLoad(ENGINE, '', () => fetchConnector(ENGINE))
  return textOf(recordsOf(value?.form?.['methods'])[0]?.['how_to'])
}
