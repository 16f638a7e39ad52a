import type { DataVaultForm } from './form'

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
