/** A connector that the agent built. */
import { isRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { connectCustomConnector } from '../../api/connections/connectors'
import { ApiError } from '../../api/core'
import {
  customConnectBody,
  customConnectSuccessText,
  describeCustomConnectError,
} from '../../lib/data-vault/custom-connect'
import { endProgress, type FormPlace, setBusy, showSuccess } from './outcome'
import type { FormSubmission } from './submission'

export async function connectCustom(place: FormPlace, given: FormSubmission): Promise<void> {
  const { connectorId, label: own } = place.form._custom_connect ?? {}
  // A label of spaces counts as none and gives way to the connector's own; " Shop " becomes
  // "Shop".
  const label = given.label.trim() || textOf(own)
  setBusy(place, true)
  try {
    const body = customConnectBody(given.values, label)
    const answer = await connectCustomConnector(textOf(connectorId), body)
    // The name in the answer wins. An answer that is no record, or has an empty name, leaves the
    // label.
    const name = (isRecord(answer) && textOf(answer['name'])) || label
    const subtitle = customConnectSuccessText(place.form, given.values, given.skipped)
    showSuccess(place, {
      title: sharedTranslator('library')('dataVault.customConnect.connected', { name }),
      subtitle,
    })
  } catch (error) {
    // Only an ApiError is handed on for its details; anything else becomes an empty record, so the
    // description has to manage without them.
    endProgress(place, describeCustomConnectError(error instanceof ApiError ? error : {}))
  }
}
