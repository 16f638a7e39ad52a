/** Forms through which people give access to services: one is open in a task, beside its chat. */
import { createStore, useStore } from '../../../lib/store'
import { asRecord, isRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { cancelConnectorTest } from '../../api/connections/connector-test'
import type { DataVaultFormSpec } from '../../lib/data-vault/form'
import type { FormValuesSnapshot } from '../../lib/data-vault/reply'
import { patchForm } from '../../lib/data-vault/patch-form'
import { shaped, type Shaped } from '../../lib/records'

const HOST = {
  host: 'text',
  host_ascii: 'text',
  port: 'number',
  method: 'text',
  path: 'text',
  addresses: 'texts',
  this_computer: 'flag',
} as const
const PREVIEW = {
  token_host: 'text',
  data_host: 'text',
  status: 'number',
  size: 'number',
  content_type: 'text',
  item_count: 'number',
  keys: 'texts',
  masked_count: 'number',
  first_item: 'text',
} as const

/** The test of a connection that waits for the person. */
export type PendingConnectionTest = { readonly id: string; readonly formId: string } & (
  | { readonly kind: 'approval'; readonly host: Shaped<typeof HOST> }
  | { readonly kind: 'confirmation'; readonly preview: Shaped<typeof PREVIEW> }
)

/** A saved connection with the same details. */
export interface ReplacedConnection {
  readonly name: string
  readonly label: string
}

interface OpenForm {
  readonly spec: DataVaultFormSpec
  /** The way to connect that the person chose. */
  readonly method: string | null
  readonly snapshot: FormValuesSnapshot | null
  readonly pending: PendingConnectionTest | null
  /** Something that the person started goes on. */
  readonly busy: boolean
  /** Why the last thing that they did came to nothing. */
  readonly error: string
  /** The person says whether it may go. */
  readonly replaces: ReplacedConnection | null
}

const FRESH = {
  method: null,
  snapshot: null,
  pending: null,
  busy: false,
  error: '',
  replaces: null,
} as const

const forms = createStore<ReadonlyMap<string, OpenForm>>(new Map())

export const useDataVaultForm = (conversationId: string): OpenForm | null =>
  useStore(forms).get(conversationId) ?? null

export const subscribeDataVaultForms = forms.subscribe

export const changeForm = (key: string, changes: Partial<Omit<OpenForm, 'spec'>>): void =>
  change(key, changes)

const change = (key: string, changes: Partial<OpenForm>): void => {
  const form = forms.get().get(key)
  if (form) forms.set(new Map(forms.get()).set(key, { ...form, ...changes }))
}

export const getDataVaultFormSpec = (key: string): DataVaultFormSpec | null =>
  forms.get().get(key)?.spec ?? null

/** Models leave the id out at times. What is typed for one service is none for another then, either. */
export const identityOf = (spec: DataVaultFormSpec): string =>
  textOf(spec['form_id']) || textOf(spec['_connector_id']) || textOf(spec['engine'])

/** Opens a form, or takes the place of the one that is open. */
export function setDataVaultFormSpec(key: string, spec: DataVaultFormSpec): void {
  if (key === '') return
  const known = forms.get().get(key)
  if (known && identityOf(known.spec) === identityOf(spec)) return change(key, { spec })
  if (known) cancelPendingConfirmation(key, 'superseded')
  forms.set(new Map(forms.get()).set(key, { ...FRESH, spec }))
}

/** A change that the agent asks for. Without an open form it is one, if there is anything to fill in. */
export function patchDataVaultFormSpec(key: string, patch: JsonRecord): void {
  const spec = getDataVaultFormSpec(key)
  const isForm = Array.isArray(patch['fields']) || Array.isArray(patch['methods'])
  if (isForm || (spec && spec['form_id'] === patch['form_id'])) {
    setDataVaultFormSpec(key, patchForm(spec, patch))
  }
}

/** A change that comes of what the person did with the form. It opens none that they have closed. */
export function updateForm(key: string, formId: string | undefined, patch: JsonRecord): void {
  const spec = getDataVaultFormSpec(key)
  if (spec && spec['form_id'] === formId) {
    patchDataVaultFormSpec(key, { ...patch, form_id: formId })
  }
}

export function clearDataVaultForm(key: string): void {
  if (!forms.get().has(key)) return
  cancelPendingConfirmation(key)
  const others = new Map(forms.get())
  others.delete(key)
  forms.set(others)
}

/** When a new task gets the server's id. */
export function moveDataVaultForm(from: string, to: string): void {
  const form = forms.get().get(from)
  if (!form || to === '' || from === to) return
  const others = new Map(forms.get())
  others.delete(from)
  forms.set(others.set(to, form))
}

export const setSelectedMethod = (key: string, method: string | null): void =>
  change(key, { method })

export const setFormValuesSnapshot = (key: string, snapshot: FormValuesSnapshot): void =>
  change(key, { snapshot })

export const getFormValuesSnapshot = (key: string): FormValuesSnapshot | null =>
  forms.get().get(key)?.snapshot ?? null

// --- Tests that wait -------------------------------------------------------------------------

export const getPendingConfirmation = (key: string): PendingConnectionTest | null =>
  forms.get().get(key)?.pending ?? null

export const setPendingConfirmation = (key: string, pending: PendingConnectionTest | null): void =>
  change(key, { pending })

/** Ends a test that waits, and tells the server so. */
export function cancelPendingConfirmation(key: string, reason?: CancelReason): void {
  const pending = getPendingConfirmation(key)
  if (!pending) return
  setPendingConfirmation(key, null)
  void cancelConnectionTest(pending, reason)
}

type CancelReason = 'user_refused' | 'superseded'

/** The server forgets it by itself after a while, so a failure costs nothing. */
export const cancelConnectionTest = (
  { kind, id }: PendingConnectionTest,
  reason?: CancelReason,
): Promise<unknown> =>
  cancelConnectorTest({ [kind === 'approval' ? 'approvalId' : 'confirmId']: id, reason }).catch(
    (error: unknown) => console.warn('Could not cancel a connection test', error),
  )

/** The test that an answer or an event of the server leaves waiting. */
export function pendingTestIn(formId: string, answer: unknown): PendingConnectionTest | null {
  const { approval, confirmation } = asRecord(answer)
  if (isRecord(approval)) {
    return { kind: 'approval', id: textOf(approval['id']), formId, host: shaped(approval, HOST) }
  }
  if (!isRecord(confirmation)) return null
  const preview = shaped(confirmation, PREVIEW)
  return { kind: 'confirmation', id: textOf(confirmation['id']), formId, preview }
}
