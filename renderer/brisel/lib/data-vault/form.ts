import { type JsonRecord, recordsOf, textOf } from '../../../../shared/json'
import { saidOf, shaped, type Shaped } from '../records'

/**
 * A form through which a person gives access to a service. The agent writes it, the catalogue has one
 * for each service, and both may change it while it is open. It is kept as it came (`DataVaultFormSpec`),
 * and read for what the screens rely on (`readForm`). Names with an underscore are the app's own.
 */
export type DataVaultFormSpec = JsonRecord

const FORM = {
  /** A new one begins the form anew. */
  form_id: 'text',
  /** Also tells what the service is called. */
  title: 'text',
  subtitle: 'said',
  label: 'said',
  engine: 'text',
  _connector_id: 'text',
  name: 'text',
  /** Of the connection that is edited or replaced. */
  _existing_name: 'text',
  user_label: 'text',
  logo: 'text',
  logo_url: 'text',
  logo_color: 'text',
  selected_method: 'text',
  how_to: 'said',
  help_url: 'text',
  /** What a connection is good for, where the server knows better than the app. */
  saved_text: 'said',
  form_error: 'said',
  form_warning: 'said',
  status_text: 'said',
  _modify: 'flag',
  _is_probing: 'flag',
  _is_success: 'flag',
  /** The agent's words could not be read as a form. */
  _is_error: 'flag',
  _needs_rebuild: 'flag',
  _cloud_datasource: 'flag',
  _datasource_edit: 'record',
  _datasource_pending: 'flag',
  _custom_connect: 'record',
} as const

const FIELD = {
  label: 'said',
  secret: 'flag',
  required: 'flag',
  skipable: 'flag',
  placeholder: 'said',
  checkbox_label: 'said',
  help: 'said',
  error: 'said',
  warning: 'said',
  status: 'said',
  _locked: 'flag',
} as const

const METHOD = {
  label: 'said',
  description: 'said',
  how_to: 'said',
  help_url: 'text',
  recommended: 'flag',
  hidden: 'flag',
  oauth: 'record',
  submit_action: 'text',
  _underlying_method: 'text',
} as const

const FIELD_TYPES = ['text', 'password', 'url', 'select', 'textarea', 'boolean'] as const
type FieldType = (typeof FIELD_TYPES)[number]

export interface FieldOption {
  readonly value: string
  readonly label: string
}
export type DataVaultField = Shaped<typeof FIELD> & {
  readonly name: string
  readonly type?: FieldType
  readonly options: readonly FieldOption[]
}
export interface FormAction {
  readonly id: string
  readonly label: string
  readonly kind: string
  /** What a "skip" leaves out. */
  readonly field: string
}
export type DataVaultMethod = Shaped<typeof METHOD> & {
  readonly id: string
  readonly fields: readonly DataVaultField[]
  readonly actions: readonly FormAction[] | null
}
export type DataVaultForm = Shaped<typeof FORM> & {
  readonly fields: readonly DataVaultField[]
  /** Ways to connect. Where there are any, the fields are theirs. */
  readonly methods: readonly DataVaultMethod[]
  readonly actions: readonly FormAction[] | null
}

export const readForm = (spec: DataVaultFormSpec): DataVaultForm => ({
  ...shaped(spec, FORM),
  fields: readFields(spec['fields']),
  methods: recordsOf(spec['methods']).map(readMethod),
  actions: readActions(spec['actions']),
})

const readMethod = (method: JsonRecord): DataVaultMethod => ({
  ...shaped(method, METHOD),
  id: textOf(method['id']),
  fields: readFields(method['fields']),
  actions: readActions(method['actions']),
})

const readFields = (fields: unknown): readonly DataVaultField[] =>
  recordsOf(fields)
    .filter((field) => textOf(field['name']) !== '')
    .map((field) => ({
      ...shaped(field, FIELD),
      name: textOf(field['name']),
      type: FIELD_TYPES.find((type) => type === field['type']),
      options: recordsOf(field['options']).map((option) => ({
        value: textOf(option['value']),
        label: saidOf(option['label']) || textOf(option['value']),
      })),
    }))

const readActions = (actions: unknown): readonly FormAction[] | null =>
  Array.isArray(actions)
    ? recordsOf(actions).map((action) => ({
        id: textOf(action['id']),
        label: saidOf(action['label']),
        kind: textOf(action['kind']) || 'primary',
        field: textOf(action['field']),
      }))
    : null

/** The service that the form is for. */
export const connectorOf = ({ _connector_id: id, engine }: DataVaultForm): string =>
  id || engine || ''

// --- Fields ----------------------------------------------------------------------------------

export type FieldValue = string | boolean
export type FieldValues = Readonly<Record<string, FieldValue>>

/** Typed behind dots. */
export const isMaskedField = ({ type, secret }: DataVaultField): boolean =>
  type === 'password' || (secret === true && (!type || type === 'text' || type === 'url'))

/** Where something is sent. The agent may put it in, and people must see it. */
const isAddressField = ({ name }: DataVaultField): boolean =>
  /host|url|server|address|endpoint|domain/i.test(name)

/** A label such as "Region: Europe" can stand for any server. */
export const shownOptions = (field: DataVaultField): readonly FieldOption[] =>
  isAddressField(field)
    ? field.options.map(({ value, label }) => ({
        value,
        label: label.includes(value) ? label : `${label} (${value})`,
      }))
    : field.options

export const isShownMasked = (field: DataVaultField, value: FieldValue): boolean =>
  isMaskedField(field) &&
  !(isAddressField(field) && !isBlank(value) && value === initialValueOf(field))

/** Stands for a stored value that is not told: who leaves it as it is keeps that. */
export const VEKKO_VAULT_KEEP = '__vekko_vault_keep__'

export const isBlank = (value: FieldValue | null | undefined): boolean =>
  value === undefined || value === null || (typeof value === 'string' && value.trim() === '')

/** What the agent put in comes before what is usual. */
export function initialValueOf(field: DataVaultField): FieldValue {
  const given = field['value'] ?? field['default']
  if (field.type === 'boolean' && given !== VEKKO_VAULT_KEEP)
    return given === true || (typeof given === 'string' && given !== 'false' && given !== '')
  return textOf(given)
}

// --- Methods ---------------------------------------------------------------------------------

/** Consent in the browser is all that they need. */
const OAUTH_METHOD_IDS: readonly string[] = ['browser_oauth_builtin', 'mcp']

export const isOneClick = (id: string | null | undefined): boolean =>
  OAUTH_METHOD_IDS.includes(id ?? '')

/** There is nothing to fill in: a press begins the sign-in. */
export const needsOnlyConsent = ({ id, fields }: DataVaultMethod): boolean =>
  isOneClick(id) && fields.length === 0

export const visibleMethods = ({ methods }: DataVaultForm): readonly DataVaultMethod[] =>
  methods.filter(({ hidden, id }) => hidden !== true && id !== '')

export const recommendedFirst = (
  methods: readonly DataVaultMethod[],
): readonly DataVaultMethod[] => [
  ...methods.filter(({ recommended }) => recommended === true),
  ...methods.filter(({ recommended }) => recommended !== true),
]

/**
 * The way that the person takes. Without a choice, one that is the only one and has a form. What needs
 * only consent is offered again as soon as its sign-in has ended.
 */
export function methodInUse(
  form: DataVaultForm,
  chosen: string | null,
): DataVaultMethod | undefined {
  const methods = visibleMethods(form)
  const wanted = chosen ?? form.selected_method
  if (wanted) {
    return methods.find(
      (method) => method.id === wanted && (form._is_probing || !needsOnlyConsent(method)),
    )
  }
  const [only, ...others] = methods
  return only && others.length === 0 && !isOneClick(only.id) ? only : undefined
}
