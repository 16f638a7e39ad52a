/** What a connection was connected with, as its drawer lists it. Secrets only as being there. */
import type { ConnectorEntry, SavedConnection } from '../../../api/connections/connectors'
import { CONNECTIONS_VAULT_KEEP } from '../../../api/connections/vault'
import { isRecord, type JsonRecord, recordsOf, textOf } from '../../../../../shared/json'
import { inWords } from '../../../lib/connection-identity'

export interface StoredField {
  readonly name: string
  readonly label: string
  readonly value: string
  readonly isSecret: boolean
}

/** They have a place of their own in the drawer. */
const NOT_LISTED: readonly string[] = ['_picked_files', '_access_mode', 'status']

const nameOf = (field: JsonRecord): string => textOf(field['name'])

export function storedFields(
  form: ConnectorEntry['form'],
  { fields: stored = {}, secureKeys = [] }: SavedConnection,
): readonly StoredField[] {
  const isKept = (name: string) =>
    secureKeys.includes(name) || stored[name] === CONNECTIONS_VAULT_KEEP
  const known = fieldsOfMethod(form, stored).map((field): StoredField => {
    const name = nameOf(field)
    return {
      name,
      label: textOf(field['label']) || inWords(name),
      value: valueOf(stored[name]),
      isSecret: field['secret'] === true || field['type'] === 'password' || isKept(name),
    }
  })
  const others = Object.keys(stored)
    .filter((name) => !NOT_LISTED.includes(name) && !known.some((field) => field.name === name))
    .map((name) => ({
      name,
      label: inWords(name).trim(),
      value: valueOf(stored[name]),
      isSecret: isKept(name),
    }))
  return [...known, ...others]
}

const valueOf = (value: unknown): string =>
  isRecord(value) || Array.isArray(value) || typeof value === 'boolean'
    ? JSON.stringify(value)
    : textOf(value)

/** The way to connect that fits best to what is stored: the server does not always tell which it was. */
function fieldsOfMethod(form: ConnectorEntry['form'], stored: JsonRecord): readonly JsonRecord[] {
  const methods = recordsOf(form?.['methods']).map(({ fields }) => recordsOf(fields))
  const fitting = (fields: readonly JsonRecord[]) =>
    fields.filter((field) => nameOf(field) in stored).length
  const [first, ...rest] = methods
  if (!first) return recordsOf(form?.['fields'])
  return rest.reduce((best, fields) => (fitting(fields) > fitting(best) ? fields : best), first)
}
