/*
 * Shows the open form of a task in a dialog and picks the one view that fits its state. OpenForm
 * reads the spec, finds the method in use and keeps a draft, then tests the states in a fixed
 * order: pending test, probing, failure, closing view, choice of method, fields. The first match
 * wins, so the order of these tests matters. Changes go through the form store, and submitting and
 * testing through their own actions; the panel draws again from what the store then holds.
 */
import { useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Callout, cx, Icon, IconButton, Spinner } from '../../../ui'
import {
  type DataVaultForm,
  type DataVaultMethod,
  methodInUse,
  needsOnlyConsent,
  readForm,
  visibleMethods,
} from '../../lib/data-vault/form'
import { goOnWithTest, refuseTest } from '../../state/data-vault/connection-test'
import {
  changeForm,
  identityOf,
  patchDataVaultFormSpec,
  setSelectedMethod,
  useDataVaultForm,
} from '../../state/store/data-vault-forms'
import { placeOf, submitForm } from '../../state/data-vault/submit'
import { taskWithForm } from '../../state/beside'
import { findTask } from '../../state/store/tasks'
import { closeForm } from '../../state/actions/connect'
import { navigateTo } from '../../state/navigation'
import { BrowserInstead } from './BrowserInstead'
import { ClosingView, isClosing } from './closing-views'
import { ConnectionTestPrompt } from './ConnectionTestPrompt'
import { FormErrorBoundary } from './FormErrorBoundary'
import { FormFields } from './FormFields'
import { MethodChooser } from './MethodChooser'
import { useFormDraft } from './use-form-draft'
import './datavault.css'

/** The open form of a task. Beside the chat, where people can ask about what it wants. */
export function DataVaultFormPanel() {
  const conversationId = useStore(taskWithForm) ?? ''
  const open = useDataVaultForm(conversationId)
  const t = useTexts('library')
  if (!open) return null
  return (
    <dialog
      // A new task gets another id while the person fills the form in.
      key={findTask(conversationId)?.renamedFrom ?? conversationId}
      open
      className="modal vault-panel"
      aria-label={t('connections.connect')}
      onKeyDown={(event) => {
        // A control inside that has used Escape itself, and prevented the default, does not close
        // the form as well. The dialog is opened by its attribute and is not modal, so the browser
        // does not handle Escape for it.
        if (event.key === 'Escape' && !event.defaultPrevented) closeForm(conversationId)
      }}
    >
      <FormErrorBoundary>
        <OpenForm key={identityOf(open.spec)} conversationId={conversationId} {...open} />
      </FormErrorBoundary>
    </dialog>
  )
}

type OpenFormProps = NonNullable<ReturnType<typeof useDataVaultForm>> & {
  readonly conversationId: string
}

function OpenForm(props: OpenFormProps) {
  const { conversationId: id, spec, pending, busy, error } = props
  // Reads the spec again only when it is another object, so that typing in the draft does not
  // yield a new form each time.
  const form = useMemo(() => readForm(spec), [spec])
  const method = methodInUse(form, props.method)
  // Called ahead of all the returns below, as hooks must run in the same order on each render. The
  // draft therefore also outlives a change of view, such as a test that asks something and then
  // leads back to the fields.
  const draft = useFormDraft(id, form, method)
  // The place is looked up at the moment of the press, not at render. If it is gone by then, the
  // press does nothing.
  const atPlace = (act: (place: NonNullable<ReturnType<typeof placeOf>>) => unknown) => {
    const place = placeOf(id)
    if (place) act(place)
  }
  const header = <Header {...{ id, form, method, busy }} isAsked={pending !== null} />

  // A waiting question comes before everything else, even before a form that is still probing or
  // has an error.
  if (pending) {
    return (
      <>
        {header}
        <ConnectionTestPrompt
          {...{ pending, busy, error }}
          onGoOn={() => atPlace(goOnWithTest)}
          onRefuse={() => atPlace(refuseTest)}
        />
      </>
    )
  }
  if (form._is_probing) return [header, <Probing key="probing" text={form.status_text} />]
  // Only an error without _is_error gets the view with a new attempt. One with the flag falls
  // through to the tests below.
  if (form.form_error && !form._is_error) {
    // A database of the organization says so beside the button.
    const onAgain = () => form._cloud_datasource && draft.forgetSecrets()
    return [header, <Failure key="failure" {...{ id, form, onAgain }} />]
  }
  if (isClosing(form)) {
    return (
      <>
        {header}
        <ClosingView
          form={form}
          onClose={() => closeForm(id)}
          onViewConnections={() => navigateTo('customize')}
        />
      </>
    )
  }
  // Asks for a method only where there are some to show. A form without visible methods goes on to
  // its own fields.
  if (!method && visibleMethods(form).length > 0) {
    // Picking stores the choice, which leads to the fields on the next render. A method that needs
    // nothing but consent has no use for that stop and is submitted at once, with no values.
    const pick = (picked: DataVaultMethod) => {
      setSelectedMethod(id, picked.id)
      if (!needsOnlyConsent(picked)) return
      const action = { id: 'submit', kind: 'primary' }
      // The picked method is passed along, because the method of this render is still undefined
      // here.
      void submitForm(id, { action, values: {}, skipped: [], method: picked, label: '' })
    }
    return (
      <>
        {header}
        <div className="modal-body">
          <MethodChooser form={form} busy={busy} onPick={pick} />
          <BrowserInstead conversationId={id} form={form} busy={busy} />
          {error && <Callout variant="danger">{error}</Callout>}
        </div>
      </>
    )
  }
  // The website is offered here only where no methods are visible; otherwise the chooser has
  // already offered it.
  return (
    <>
      {header}
      <FormFields
        {...{ form, method, draft, busy, error }}
        replaces={props.replaces}
        onKeep={() => changeForm(id, { replaces: null })}
        onSubmit={(submission) => void submitForm(id, submission)}
      />
      {visibleMethods(form).length === 0 && (
        <BrowserInstead conversationId={id} form={form} busy={busy} />
      )}
    </>
  )
}

interface HeaderProps {
  readonly id: string
  readonly form: DataVaultForm
  readonly method: DataVaultMethod | undefined
  readonly busy: boolean
  readonly isAsked: boolean
}

function Header({ id, form, method, busy, isAsked }: HeaderProps) {
  const t = useTexts('library')
  // Going back makes sense only with more than one method to choose from: with two visible and one
  // in use the button shows, with one it does not. It is also withheld while a test is asking.
  const canGoBack = method && visibleMethods(form).length > 1 && !isAsked
  // A method can come from the person's choice or from the spec. Both are cleared, or a
  // selected_method in the spec could still stand after the choice is gone.
  const back = () => {
    setSelectedMethod(id, null)
    if (form.selected_method) {
      patchDataVaultFormSpec(id, { form_id: form.form_id, selected_method: null })
    }
  }
  return (
    <header className={cx('modal-header', form._is_success && 'is-bare')} key="header">
      {form._is_success ? (
        <span className="grow" />
      ) : canGoBack ? (
        <>
          <button type="button" className="vault-back" disabled={busy} onClick={back}>
            <Icon of="arrowLeft" size={14} />
            {t('dataVault.backToOptions')}
          </button>
          <span className="grow cut">· {method.label || method.id}</span>
        </>
      ) : (
        <span className="grow">{t('connections.connect')}</span>
      )}
      <IconButton
        of="close"
        size="sm"
        label={t('dataVault.closeForm')}
        data-modal-close=""
        onClick={() => closeForm(id)}
      />
    </header>
  )
}

function Probing({ text }: { readonly text?: string }) {
  const t = useTexts('library')
  return (
    <div className="modal-body">
      <output className="vault-waiting">
        <Spinner /> {text || t('dataVault.testing')}
      </output>
    </div>
  )
}

interface FailureProps extends Pick<HeaderProps, 'id' | 'form'> {
  readonly onAgain: () => void
}

function Failure({ id, form, onAgain }: FailureProps) {
  const t = useTexts('library')
  // Runs the caller's part first, then patches the spec so that it no longer matches the failure
  // view. This sends nothing; the person submits again from the form.
  const again = () => {
    onAgain()
    // Builds a patch by field name that touches only the status: fields "host" and "port" give an
    // entry for each with status null. It is used for the form's own fields and for those of each
    // method.
    const names = (fields: DataVaultForm['fields']) =>
      Object.fromEntries(fields.map(({ name }) => [name, { status: null }]))
    patchDataVaultFormSpec(id, {
      form_id: form.form_id,
      form_error: null,
      _is_probing: false,
      status_text: null,
      fields: names(form.fields),
      methods: Object.fromEntries(
        form.methods.map((method) => [method.id, { fields: names(method.fields) }]),
      ),
    })
  }
  return (
    <>
      <div className="modal-body">
        <Callout variant="danger" title={t('dataVault.connectionFailed')}>
          {form.form_error}
          {form.subtitle && <p className="vault-note">{form.subtitle}</p>}
        </Callout>
      </div>
      <footer className="modal-footer">
        <div className="modal-actions">
          <Button variant="primary" onClick={again}>
            {t('datasource.tryAgain')}
          </Button>
        </div>
      </footer>
    </>
  )
}
