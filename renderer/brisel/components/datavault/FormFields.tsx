/*
 * Draws the fields of a form with its title, notices and buttons, and turns a press into a
 * submission. Values, skips and field errors live in the draft that is passed in; only the error
 * of the connection's label is kept here. Every submission passes through submit, which checks the
 * label and the draft, moves the focus to what is missing, or calls onSubmit. While a connection
 * would be replaced, a question takes the place of the buttons, and its answer either submits with
 * that connection's name or calls onKeep.
 */
import { useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Callout, FormField, Input } from '../../../ui'
import { saidOf } from '../../lib/records'
import type { DataVaultForm, DataVaultMethod, FormAction } from '../../lib/data-vault/form'
import { connectorOf, isBlank } from '../../lib/data-vault/form'
import { secretsGoTo } from '../../lib/data-vault/own-client'
import { providerLabel } from '../../lib/data-vault/provider'
import { useCatalogue } from '../../state/connections/catalogue'
import type { ReplacedConnection } from '../../state/store/data-vault-forms'
import type { FormSubmission } from '../../state/data-vault/submission'
import { ConnectorLogo } from './ConnectorLogo'
import { FieldRow } from './FieldRow'
import { HowTo } from './HowTo'
import type { FormDraft } from './use-form-draft'
import './datavault.css'

export interface FormFieldsProps {
  readonly form: DataVaultForm
  readonly method: DataVaultMethod | undefined
  readonly draft: FormDraft
  readonly busy: boolean
  readonly error: string
  readonly replaces: ReplacedConnection | null
  readonly onSubmit: (submission: FormSubmission) => void
  readonly onKeep: () => void
}

/** Long forms scroll, and what went wrong stands at their end. */
const showInView = (notice: HTMLElement | null): void =>
  notice?.scrollIntoView({ block: 'nearest' })

/** What has to be filled in, and the buttons below it. */
export function FormFields(props: FormFieldsProps) {
  const { form, method, draft, busy, replaces } = props
  const t = useTexts('library')
  const body = useRef<HTMLDivElement>(null)
  const { label } = draft
  const [labelError, setLabelError] = useState('')
  // Such a form must be given a label, and none of its fields can be skipped.
  const needsLabel = form._cloud_datasource === true
  // Decides only whether the label field is drawn. An absent hasCheck counts as yes; just an
  // explicit false hides it.
  const canSubmit = form._custom_connect?.['hasCheck'] !== false
  const title = saidOf(form.title) || t('connections.connect')
  const goesTo = secretsGoTo(form, method, useCatalogue())

  // Waits for the next frame, so that the error messages set in the same event are drawn before
  // the focus moves.
  const focus = (field: string) =>
    requestAnimationFrame(() => {
      // Goes by way of the label, whose control property gives the element it belongs to. That
      // works for inputs, switches and selects alike, whatever their ids are, provided that the
      // label is tied to a labelable element.
      const label = body.current?.querySelector<HTMLLabelElement>(`${field} label`)
      label?.control?.focus()
    })

  // The order matters: cancel leaves before any check, then the label and the fields are both
  // checked, and only then does the first problem stop the submission. A missing label gets the
  // focus before a missing field.
  function submit(action: Pick<FormAction, 'id' | 'kind'>, replaceName?: string): void {
    const { values, skipped } = draft
    const common = { action, skipped, method: method ?? null, label: label.trim(), replaceName }
    // Giving up must work with a half-filled form, so the raw values go along unchecked.
    if (action.kind === 'cancel') return props.onSubmit({ ...common, values })
    const isNameless = needsLabel && isBlank(label)
    setLabelError(isNameless ? t('dataVault.labelRequired') : '')
    // Runs even when the label is missing, so that one press checks both instead of the label
    // holding back the fields.
    const checked = draft.check()
    if (isNameless) return void focus('.vault-label')
    // Field names come from the spec and may hold quotes or brackets, which would break the
    // selector unless escaped.
    if ('missing' in checked) return void focus(`[data-field="${CSS.escape(checked.missing)}"]`)
    props.onSubmit({ ...common, values: checked.values })
  }

  return (
    <form
      className="vault-form"
      onSubmit={(event) => {
        // Without this the browser would load the page anew. Submits that do not come from a
        // button's click handler end here, and the busy test keeps them from starting a second
        // run.
        event.preventDefault()
        if (!busy) submit({ id: 'submit', kind: 'primary' })
      }}
      noValidate
    >
      <div className="modal-body" ref={body}>
        <div className="vault-title">
          <ConnectorLogo
            name={providerLabel(form)}
            logo={form.logo}
            logoUrl={form.logo_url}
            connector={connectorOf(form)}
            color={form.logo_color}
          />
          <h2 className="s-h3">{title}</h2>
        </div>
        {form.form_error && <Callout variant="danger">{form.form_error}</Callout>}
        {form.form_warning && <Callout variant="warning">{form.form_warning}</Callout>}
        {canSubmit && (
          <FormField
            label={t('skillModal.label')}
            required={needsLabel}
            error={labelError}
            htmlFor="connection-user-label"
            className="vault-label"
          >
            <Input
              id="connection-user-label"
              autoComplete="off"
              disabled={busy}
              placeholder={form.engine || connectorOf(form) || t('dataVault.labelPlaceholder')}
              value={label}
              onChange={draft.setLabel}
            />
          </FormField>
        )}
        {draft.fields.map((field) => (
          <FieldRow
            key={field.name}
            field={field}
            value={draft.valueOf(field)}
            skipped={draft.isSkipped(field.name)}
            error={draft.errorOf(field.name)}
            canSkip={field.skipable !== false && field._locked !== true && !needsLabel}
            disabled={busy}
            onChange={(value) => draft.change(field.name, value)}
            onSkip={(skipped) => draft.skip(field.name, skipped)}
          />
        ))}
        {goesTo && <p className="vault-note">{t('dataVault.goesTo', { host: goesTo })}</p>}
        {props.error && (
          <Callout variant="danger" ref={showInView}>
            {props.error}
          </Callout>
        )}
      </div>
      {replaces ? (
        <ReplaceQuestion
          {...{ form, replaces, busy }}
          onKeep={props.onKeep}
          onReplace={() => submit({ id: 'submit', kind: 'primary' }, replaces.name)}
        />
      ) : (
        <footer className="modal-footer">
          <HowTo
            name={method?.label || title}
            text={method?.how_to || form.how_to}
            url={method?.help_url || form.help_url}
          />
          <div className="modal-actions">
            <FormActions
              {...{ form, method, busy }}
              onPress={({ id, kind, field }) =>
                kind === 'skip' && field ? draft.skip(field, true) : submit({ id, kind })
              }
            />
          </div>
        </footer>
      )}
    </form>
  )
}

interface FormActionsProps {
  readonly form: DataVaultForm
  readonly method: DataVaultMethod | undefined
  readonly busy: boolean
  /**
   * The form takes a "skip" with a field as marking that field skipped, and passes anything else
   * on to submit. A skip without a field is therefore submitted too.
   */
  readonly onPress: (action: FormAction) => void
}

function FormActions({ form, method, busy, onPress }: FormActionsProps) {
  const t = useTexts('library')
  const submit = { id: 'submit', label: t('dataVault.submit'), kind: 'primary', field: '' }
  // The method's own actions win over the form's, and the single submit button is used only if
  // neither has a list. An empty list counts as a list and leaves no buttons.
  const actions = method?.actions ?? form.actions ?? [submit]
  return actions.map((action) => {
    // Primary actions get the main look, the text for saving when a connection is being modified,
    // and the working text while busy. Only a cancel action can still be pressed during that time.
    const isPrimary = action.kind === 'primary'
    const label = isPrimary && form._modify ? t('dataVault.saveChanges') : action.label
    return (
      <Button
        key={action.id}
        variant={isPrimary ? 'primary' : 'default'}
        // Enter in a field presses the first one that submits.
        type={isPrimary && action.id === 'submit' ? 'submit' : 'button'}
        disabled={busy && action.kind !== 'cancel'}
        onClick={(event) => {
          // Keeps the click on a submit button from also submitting the form, which would run
          // submit twice. Enter in a field arrives here as well, since browsers turn it into a
          // click on the submit button.
          event.preventDefault()
          onPress(action)
        }}
      >
        {isPrimary && busy ? t('datasource.working') : label}
      </Button>
    )
  })
}

interface ReplaceQuestionProps {
  readonly form: DataVaultForm
  readonly replaces: ReplacedConnection
  readonly busy: boolean
  /**
   * The panel answers this by setting replaces to null, which brings the ordinary buttons back
   * with the draft untouched.
   */
  readonly onKeep: () => void
  readonly onReplace: () => void
}

/** Stands in place of the buttons, so that it is answered first. */
function ReplaceQuestion({ form, replaces, busy, onKeep, onReplace }: ReplaceQuestionProps) {
  const t = useTexts('library')
  const provider = providerLabel(form)
  // Not every connection has a label of its own; without one the question names just the provider.
  const { label } = replaces
  return (
    <footer className="modal-footer vault-replace" role="alert">
      <p>
        <b>{t('dataVault.replace.title')}</b>
        {label
          ? t('dataVault.replace.messageLabeled', { provider, label })
          : t('dataVault.replace.message', { provider })}
      </p>
      <div className="modal-actions">
        <Button disabled={busy} onClick={onKeep}>
          {t('skillModal.cancel')}
        </Button>
        <Button variant="primary" disabled={busy} onClick={onReplace}>
          {t('dataVault.replace.confirm')}
        </Button>
      </div>
    </footer>
  )
}
