/*
 * Shows the form for a provider's key or token in a modal, has the server check and save what was
 * entered, and closes with the resulting account name. The name in wanted decides between a new
 * account, when it is empty, and replacing the one it names. A close without a name means that
 * nothing was saved.
 */
import { textOf } from '../../../../shared/json'
import { keepTextDraft } from '../../../lib/drafts/text-drafts'
import { useTexts } from '../../../lib/i18n'
import { useAct } from '../../../lib/use-act'
import { Modal, ModalHeader } from '../../../ui'
import { validateAndSaveConnector } from '../../api/connections/vault'
import { FormFields } from '../../components/datavault/FormFields'
import { useFormDraft } from '../../components/datavault/use-form-draft'
import { type DataVaultForm, methodInUse } from '../../lib/data-vault/form'
import type { FormSubmission } from '../../state/data-vault/submission'
import type { DialogProps } from '../../state/dialogs'
import { providerLabel } from '../links/work-links'
import type { Wanted } from './credential-form'
import './connectors.css'

interface CredentialDialogProps extends DialogProps<string> {
  readonly wanted: Wanted
  readonly form: DataVaultForm
}

/** Takes a key or a token. It is closed with the name of the account that came of it. */
export function CredentialDialog({ open, onClose, wanted, form }: CredentialDialogProps) {
  const { provider, name } = wanted
  const t = useTexts('code')
  const { isBusy, error, run } = useAct()
  const method = methodInUse(form, form.selected_method ?? null)
  const draft = useFormDraft(`code-connector ${provider}`, form, method)
  // Every way out passes through here, so the stored text is emptied after a cancel as well as
  // after saving.
  const close = (saved?: string) => {
    keepTextDraft(`connection ${form.form_id}`, '', null)
    onClose(saved)
  }
  const submit = async ({ action, values, label }: FormSubmission) => {
    // Other actions of the form are ignored; the primary one alone saves.
    if (action.kind !== 'primary') return
    // Filled inside the action and read after it, because run answers only whether the action went
    // through.
    let saved = ''
    // With the name 'work', replace_existing is true and the answer may rename the account. If it
    // carries no name, the dialog closes with 'work'. With an empty name a new account is made.
    const isSaved = await run(async () => {
      const answer = await validateAndSaveConnector(provider, {
        method: method?.id,
        name,
        replace_existing: name !== '',
        values: { ...values, user_label: label },
      })
      saved = textOf(answer['name']) || name
    }, t('connectors.errors.validate'))
    // After a failure the dialog stays open with the draft untouched, so that the person can
    // correct it and submit again.
    if (isSaved) close(saved)
  }
  return (
    <Modal open={open} onClose={() => close()} size="sm" dismissible={!isBusy}>
      <ModalHeader
        title={t('connectors.credential.title', { provider: providerLabel(provider) })}
        subtitle={t(`connectors.credential.${provider}Subtitle`)}
        onClose={() => close()}
      />
      <div className="code-credential">
        <FormFields
          form={form}
          method={method}
          draft={draft}
          busy={isBusy}
          error={error}
          replaces={null}
          onKeep={() => undefined}
          onSubmit={(submission) => void submit(submission)}
        />
      </div>
    </Modal>
  )
}
