import type { DataVaultMethod, FieldValues, FormAction } from '../../lib/data-vault/form'
import type { FormPlace } from './outcome'

/** What the person pressed, with what they had filled in. */
export interface FormSubmission {
  readonly action: Pick<FormAction, 'id' | 'kind'>
  /** Without the fields that were skipped. */
  readonly values: FieldValues
  readonly skipped: readonly string[]
  readonly method: DataVaultMethod | null
  readonly label: string
  /** They agreed that this connection goes. */
  readonly replaceName?: string
}

export const methodIdOf = ({ method }: FormSubmission): string | null =>
  method && (method._underlying_method || method.id)

export const nameFor = ({ form }: FormPlace, { replaceName }: FormSubmission): string =>
  replaceName ?? form._existing_name ?? form.name ?? ''
