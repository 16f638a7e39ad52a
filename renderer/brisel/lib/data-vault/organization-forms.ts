/*
 * Fits a connector's form to organisation mode, where the organisation's server keeps the
 * connection. Outside that mode the spec comes back untouched; within it, catalogue connectors
 * keep the methods that the cloud supports, filled in beforehand when a connection is edited, and
 * custom connectors get one flat form that begins with an address. Both paths spread the spec into
 * a new object, so the one passed in keeps its members. The added members with a leading
 * underscore tell the two kinds of result apart.
 */
import { asList, isRecord, type JsonRecord, recordsOf, textOf } from '../../../../shared/json'
import { formatList, sharedTranslator } from '../../../lib/i18n'
import type { toDatasourceConnections } from '../organization-connections'
import type { DataVaultFormSpec } from './form'

/** How the catalogue's forms change where an organisation's server keeps the connections. */
type DatasourceConnection = ReturnType<typeof toDatasourceConnections>[number]

/** @public for whoever opens a connector's form */
export function chooseConnectorSpec(
  entry: JsonRecord,
  base: DataVaultFormSpec,
  {
    label,
    orgMode,
    editing = null,
  }: {
    readonly label: string
    readonly orgMode: boolean
    readonly editing?: DatasourceConnection | null
  },
): DataVaultFormSpec {
  if (!orgMode) return base
  // Only a strict true takes the custom path, and that path is not told about a connection being
  // edited.
  return entry['custom'] === true
    ? toCustomConnectSpec(base, { label, check: entry['check'], summary: entry['auth_summary'] })
    : toCloudConnectorSpec(base, editing)
}

// --- Databases -------------------------------------------------------------------------------

export function toCloudConnectorSpec(
  spec: DataVaultFormSpec,
  editing: DatasourceConnection | null = null,
): DataVaultFormSpec {
  const methods = recordsOf(spec['methods'])
  // Where no method has a cloud record the spec is returned as it is, without the
  // _cloud_datasource mark, even for an edit.
  if (!methods.some(({ cloud }) => isRecord(cloud))) return spec
  // Each method gives one entry or none, and loses its cloud record. Of A with an available cloud,
  // B with only oauth and C with neither, a new connection is offered A and B, an edit just A.
  const kept = methods.flatMap(({ cloud, ...method }) => {
    if (isRecord(cloud) && cloud['available'] === true) {
      // These replace the method's own members. Where the cloud leaves out description or how_to,
      // null takes the place of the method's text.
      const { fields, description = null, how_to = null } = cloud
      return [{ ...method, fields: recordsOf(fields), description, how_to }]
    }
    return !editing && isRecord(method['oauth']) ? [method] : []
  })
  if (!editing) return { ...spec, methods: kept, _cloud_datasource: true }
  const values = storedValues(editing)
  const withDefault = (field: JsonRecord): JsonRecord => {
    const value = isSecret(field) ? undefined : values[textOf(field['name'])]
    // Tested value by value and not for truthiness, so that false would still become a default.
    if (value === undefined || value === null || value === '') return field
    return { ...field, default: typeof value === 'boolean' ? value : String(value) }
  }
  return {
    ...spec,
    methods: kept.map((method) => ({
      ...method,
      fields: recordsOf(method['fields']).map(withDefault),
    })),
    _cloud_datasource: true,
    _datasource_edit: { id: editing.datasourceId, expectedRevision: editing.revision },
    name: editing.name,
    user_label: editing.name,
    title: sharedTranslator('projects')('messages.cloudConnector.editTitle', {
      name: editing.name,
    }),
  }
}

/** The password is typed again. */
const isSecret = ({ secret, type }: JsonRecord): boolean => secret === true || type === 'password'

/**
 * Keyed by the names of the form's fields; null leaves a field as it was. A host with an asterisk
 * is masked, and as a default it would stand in for the real address. tls_verify is true for
 * 'system' and otherwise left alone, not set to false.
 */
const storedValues = (
  connection: DatasourceConnection,
): Readonly<Record<string, string | number | boolean | null>> => ({
  host: connection.hostMasked.includes('*') ? null : connection.hostMasked,
  port: textOf(connection.port),
  database: connection.database,
  schema: connection.dbSchema,
  username: connection.username,
  tls_mode: connection.tlsMode,
  tls_verify: connection.tlsMode === 'system' ? true : null,
})

// --- Connectors that the agent built -----------------------------------------------------------

const texts = () => sharedTranslator('library')

/**
 * Built on each call, so that its texts are looked up when a form is made and not when the module
 * loads.
 */
const addressField = () => ({
  name: '_api_address',
  label: texts()('dataVault.customConnect.apiAddress'),
  type: 'text',
  required: true,
  secret: false,
  skipable: false,
  placeholder: '',
  description: texts()('dataVault.customConnect.apiAddressHelp'),
})

export function toCustomConnectSpec(
  spec: DataVaultFormSpec,
  {
    label,
    check,
    summary,
  }: { readonly label: string; readonly check?: unknown; readonly summary?: unknown },
): DataVaultFormSpec {
  const hasCheck = isRecord(check)
  const connectorId = textOf(spec['_connector_id']) || textOf(spec['engine'])
  // There is one way to connect, and what it asks for stands in the form itself.
  const common = { ...spec, methods: [], _custom_connect: { connectorId, label, hasCheck } }
  // Without a check record the form can only be closed: it has a warning, no fields and no submit
  // action.
  if (!hasCheck) {
    const actions = [
      { id: 'cancel', label: texts()('dataVault.customConnect.close'), kind: 'cancel' },
    ]
    return {
      ...common,
      form_warning: texts()('dataVault.customConnect.noCheck'),
      actions,
      fields: [],
    }
  }
  const own = recordsOf(spec['fields'])
  // The form's own fields come first, then those of the first method. Fields of further methods
  // are not asked for.
  const asked = own.length > 0 ? own : recordsOf(recordsOf(spec['methods'])[0]?.['fields'])
  const fields = asked.map((field) => {
    // A key may be left out where the service answers without one; all else is needed.
    const isOptional = field['required'] === false && field['secret'] === true
    // A field with required false and secret true can be skipped. With required false alone it
    // becomes required.
    return { ...field, required: !isOptional, skipable: isOptional }
  })
  return {
    ...common,
    form_warning: [texts()('dataVault.customConnect.checkFields'), authSentence(summary)]
      .filter(Boolean)
      .join(' '),
    actions: [
      { id: 'submit', label: sharedTranslator('app')('common.connect'), kind: 'primary' },
      { id: 'cancel', label: sharedTranslator('app')('common.cancel'), kind: 'cancel' },
    ],
    fields: [addressField(), ...fields],
  }
}

/**
 * Basic is answered before the names are looked at, as its sentence needs none. A header or query
 * without names gives an empty text, which the caller filters out.
 */
function authSentence(summary: unknown): string {
  if (!isRecord(summary)) return ''
  const { type, names } = summary
  const given = asList(names).map(textOf).filter(Boolean)
  if (type === 'basic') return texts()('dataVault.customConnect.sentAsBasic')
  if (given.length === 0) return ''
  const list = formatList(given)
  if (type === 'header') {
    return texts()('dataVault.customConnect.sentAsHeader', { names: list, count: given.length })
  }
  return type === 'query' ? texts()('dataVault.customConnect.sentInUrl', { names: list }) : ''
}
