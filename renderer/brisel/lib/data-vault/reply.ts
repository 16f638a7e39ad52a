import type { DataVaultForm, FieldValues } from './form'

/** What the panel tells the conversation. The chat sends the text as the person's next message. */
export interface DataVaultFormReply {
  readonly text: string
  readonly payload: Readonly<Record<string, unknown>>
}

interface Filled {
  readonly submissionId?: string
  readonly skipped?: readonly string[]
  readonly filled?: readonly string[]
}

export function buildFormReply(
  { form_id: formId = '' }: DataVaultForm,
  action: { readonly id: string; readonly kind: string },
  { submissionId, skipped = [], filled = [] }: Filled,
): DataVaultFormReply {
  const pieces = [
    `Submitted form \`${formId}\`.`,
    submissionId && `submission_id: \`${submissionId}\``,
    filled.length > 0 && `fields filled: ${filled.join(', ')}`,
    skipped.length > 0 && `fields skipped: ${skipped.join(', ')}`,
  ]
  return {
    text:
      action.kind === 'cancel'
        ? 'I cancelled the form for now.'
        : pieces.filter(Boolean).join(' · '),
    payload: {
      action: action.id,
      kind: action.kind,
      form_id: formId,
      submission_id: submissionId,
      skipped,
      field_names: filled,
    },
  }
}

/** Stands for a secret wherever the agent may look. */
export const REDACTED = '__REDACTED__'

/** What the agent may know of a form that is filled in beside the chat: secrets are only named. */
export interface FormValuesSnapshot {
  readonly formId: string
  readonly title: string
  readonly method: string | null
  readonly methodLabel: string
  readonly fields: FieldValues
}

/** Goes along with the next message, so that the agent can help with what is there. */
export function connectFormContextText(snapshot: FormValuesSnapshot | null): string {
  if (!snapshot) return ''
  const { title, method, methodLabel, fields } = snapshot
  const filled = Object.entries(fields).map(
    ([name, value]) => `${name}: ${value === REDACTED ? '(filled, redacted)' : value}`,
  )
  return [
    '[connect form state — Vekko-only context, do not echo back]',
    ...(title ? [`Connector: ${title}`] : []),
    `Selected method: ${methodLabel || method || '(none yet)'}`,
    `Filled fields: ${filled.join('; ') || '(none yet)'}`,
  ].join('\n')
}
