/*
 * Holds what a person types into a connection form, with a separate draft for each method, and
 * works out values, skips and errors from it at each drawing. Filled-in values also flow into a
 * snapshot for the conversation, with secrets replaced by a marker, and that snapshot seeds the
 * drafts when the form is opened again. The label goes another way, into a kept text draft. Before
 * sending, check marks the gaps and answers either the values or the first field to fill.
 */
import { useEffect, useState } from 'react'
import { keepTextDraft, keptTextDraft } from '../../../lib/drafts/text-drafts'
import { useTexts } from '../../../lib/i18n'
import {
  connectorOf,
  type DataVaultField,
  type DataVaultForm,
  type DataVaultMethod,
  type FieldValue,
  type FieldValues,
  initialValueOf,
  isBlank,
  isMaskedField,
  VEKKO_VAULT_KEEP,
} from '../../lib/data-vault/form'
import { type FormValuesSnapshot, REDACTED } from '../../lib/data-vault/reply'
import { getFormValuesSnapshot, setFormValuesSnapshot } from '../../state/store/data-vault-forms'
import { isClosing } from './closing-views'

/** What was typed for one way to connect. Each way keeps its own. */
interface Draft {
  readonly values: FieldValues
  readonly skipped: readonly string[]
  readonly errors: Readonly<Record<string, string>>
}
const EMPTY: Draft = { values: {}, skipped: [], errors: {} }

export interface FormDraft {
  /** What the person calls the connection. */
  readonly label: string
  readonly setLabel: (label: string) => void
  readonly fields: readonly DataVaultField[]
  readonly valueOf: (field: DataVaultField) => FieldValue
  readonly isSkipped: (name: string) => boolean
  readonly errorOf: (name: string) => string | undefined
  readonly change: (name: string, value: FieldValue) => void
  readonly skip: (name: string, skipped: boolean) => void
  readonly forgetSecrets: () => void
  /** Marks what is missing. Answers the values that may go, or the first field that needs one. */
  readonly check: () => { readonly values: FieldValues } | { readonly missing: string }
  readonly values: FieldValues
  readonly skipped: readonly string[]
}

export function useFormDraft(
  conversationId: string,
  form: DataVaultForm,
  method: DataVaultMethod | undefined,
): FormDraft {
  const t = useTexts('library')
  const [label, setLabel] = useLabel(form)
  const key = method?.id ?? 'default'
  const fields = method?.fields ?? form.fields
  // The snapshot is read on the first drawing alone, so later writes to it do not replace what is
  // being typed.
  const [drafts, setDrafts] = useState<Readonly<Record<string, Draft>>>(() => {
    const kept = keptValues(getFormValuesSnapshot(conversationId), form)
    return kept ? { [kept.key]: { ...EMPTY, values: kept.values } } : {}
  })
  const draft = drafts[key] ?? EMPTY
  // Merges into the newest state of this method and leaves the other methods' drafts as they are.
  // EMPTY fills in what a first change does not name.
  const set = (changes: Partial<Draft>) =>
    setDrafts((all) => ({ ...all, [key]: { ...EMPTY, ...all[key], ...changes } }))
  const without = (name: string) =>
    Object.fromEntries(Object.entries(draft.errors).filter(([field]) => field !== name))

  // Falls back just for what was not touched: a typed empty string or a false stays, as ??
  // replaces null and undefined alone.
  const valueOf = (field: DataVaultField) => draft.values[field.name] ?? initialValueOf(field)
  // Skipped fields are out of the values, the required check and the snapshot. Their typed value
  // stays in the draft, though, and is back when the skip is undone.
  const filled = fields.filter(({ name }) => !draft.skipped.includes(name))
  const values = Object.fromEntries(filled.map((field) => [field.name, valueOf(field)]))
  useSnapshot(conversationId, form, method, filled, values)

  return {
    label,
    setLabel,
    fields,
    values,
    skipped: draft.skipped,
    valueOf,
    isSkipped: (name) => draft.skipped.includes(name),
    errorOf: (name) => draft.errors[name],
    change: (name, value) =>
      set({
        values: { ...draft.values, [name]: value },
        skipped: draft.skipped.filter((field) => field !== name),
        errors: without(name),
      }),
    skip: (name, skipped) =>
      set({
        skipped: skipped
          ? [...draft.skipped, name]
          : draft.skipped.filter((field) => field !== name),
        errors: without(name),
      }),
    forgetSecrets() {
      // Removes the entries rather than blanking them, so valueOf answers the initial value again.
      const secrets = fields.filter(isMaskedField).map(({ name }) => name)
      const others = Object.entries(draft.values).filter(([name]) => !secrets.includes(name))
      set({ values: Object.fromEntries(others) })
    },
    check() {
      const missing = missingFields(form, filled, values)
      const errors = missing.map(({ name, label }) => [
        name,
        t('dataVault.required', { field: label || name }),
      ])
      // Replaces the errors as a whole, so with nothing missing the old ones go.
      set({ errors: Object.fromEntries(errors) })
      return missing[0] ? { missing: missing[0].name } : { values }
    },
  }
}

/** Of all that is typed here, only this is written down: the rest may be a key. */
function useLabel(form: DataVaultForm) {
  const { form_id: id = '', user_label: given = '' } = form
  const name = `connection ${id}`
  const isDone = isClosing(form)
  useEffect(() => {
    if (isDone) keepTextDraft(name, '', null)
  }, [name, isDone])
  const [label, setLabel] = useState(() => keptTextDraft(name, given) ?? given)
  const write = (next: string) => {
    setLabel(next)
    keepTextDraft(name, given, next)
  }
  return [label, write] as const
}

const PROJECT = 'project_id'
const PROJECT_CHOICE = 'posthog_project_choice'

/** Of the two ways to name a PostHog project, one is enough. */
function missingFields(
  form: DataVaultForm,
  fields: readonly DataVaultField[],
  values: FieldValues,
): readonly DataVaultField[] {
  const missing = fields.filter(({ name, required }) => required && isBlank(values[name]))
  if (connectorOf(form) !== 'posthog') return missing
  const hasProject = [PROJECT, PROJECT_CHOICE].some((name) => !isBlank(values[name]))
  // project_id is never reported itself; the choice stands for both. With both required and blank,
  // just the choice is reported. With project_id at '42' and the choice blank, neither is.
  return missing.filter(({ name }) => name !== PROJECT && (name !== PROJECT_CHOICE || !hasProject))
}

// --- What the agent may know ------------------------------------------------------------------

/** Lets the agent help with what is there. Secrets are only named. */
function useSnapshot(
  conversationId: string,
  form: DataVaultForm,
  method: DataVaultMethod | undefined,
  fields: readonly DataVaultField[],
  values: FieldValues,
): void {
  // For these forms nothing is written to the snapshot, not even the names of filled fields.
  const isPrivate = form._cloud_datasource === true || form._custom_connect !== undefined
  const known = fields.flatMap((field) => {
    const value = values[field.name]
    // Empty and unticked fields are left out, so a field's presence tells that it has something in
    // it.
    if (value === undefined || value === '' || value === false) return []
    const isSecret = isMaskedField(field) || field.secret || value === VEKKO_VAULT_KEEP
    return [[field.name, isSecret ? REDACTED : value] as const]
  })
  const snapshot: FormValuesSnapshot = {
    formId: form.form_id ?? '',
    title: form.title ?? '',
    method: method?.id ?? null,
    methodLabel: method?.label ?? '',
    fields: Object.fromEntries(known),
  }
  // As text it stays the same from one drawing to the next.
  const text = JSON.stringify(snapshot)
  useEffect(() => {
    if (!isPrivate) setFormValuesSnapshot(conversationId, JSON.parse(text) as FormValuesSnapshot)
  }, [conversationId, isPrivate, text])
}

/** Who comes back to the task finds what they typed, but for the secrets. */
function keptValues(snapshot: FormValuesSnapshot | null, { form_id: id = '' }: DataVaultForm) {
  // Also catches a null snapshot, whose formId reads as undefined. One from another form is
  // ignored, or its values would fill fields that merely share a name.
  if (snapshot?.formId !== id) return null
  const kept = Object.entries(snapshot.fields).filter(([, value]) => value !== REDACTED)
  // 'default' must match the key that useFormDraft takes without a method, or the values would
  // land in a draft that is not shown.
  return { key: snapshot.method ?? 'default', values: Object.fromEntries(kept) }
}
