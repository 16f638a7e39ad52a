/*
 * Draws the form in which a SharePoint connection is made or changed. useSetup supplies the
 * values, the change function, the loading and error states and the save; the outer component
 * handles submitting and the buttons, and Fields draws the inputs. Both work from the same setup
 * object, so what is typed and what is saved come from one place.
 */
import { useTexts } from '../../../lib/i18n'
import { Button, Callout, FormField, Input, ModalBody, ModalFooter, Textarea } from '../../../ui'
import { HowTo } from '../datavault/HowTo'
import { type SetupProps, useHowTo, useSetup } from './use-setup'
import './sharepoint.css'

interface SharePointSetupFormProps extends SetupProps {
  readonly onCancel: () => void
}

export function SharePointSetupForm({ onCancel, ...props }: SharePointSetupFormProps) {
  const t = useTexts('library')
  // Read here but left in props, because useSetup needs them too. Only onCancel is split off.
  const { name, busy } = props
  const setup = useSetup(props)
  return (
    <form
      className="sharepoint-form"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        void setup.save()
      }}
    >
      <ModalBody>
        <Fields {...setup} isNew={name === undefined} busy={busy} />
      </ModalBody>
      <ModalFooter
        cancel={
          <Button variant="subtle" disabled={busy} onClick={onCancel}>
            {t('skillModal.cancel')}
          </Button>
        }
      >
        <Button
          type="submit"
          variant="primary"
          busy={busy}
          disabled={!setup.isComplete || setup.loading}
          focusableWhenDisabled
        >
          {t(busy ? 'recipients.checking' : 'skillModal.save')}
        </Button>
      </ModalFooter>
    </form>
  )
}

/**
 * Takes its shape from the hook, whose whole result is spread into Fields. A field added there
 * arrives here without a change to this type.
 */
interface FieldsProps extends ReturnType<typeof useSetup> {
  readonly isNew: boolean
  readonly busy: boolean
}

/**
 * Each input reports only its own key, as in change({ tenantId }).
 */
function Fields({ values, change, secretSaved, loading, error, isNew, busy }: FieldsProps) {
  const t = useTexts('library')
  const howTo = useHowTo()
  // Keeps the person from typing into fields whose saved values are still on their way. The label
  // goes by busy alone and is read-only during loading, because a disabled input can't hold the
  // focus.
  const isLocked = busy || loading
  // When a connection with a stored secret is edited, the secret may stay empty: the field isn't
  // required and says that one is saved. The dots are a placeholder and never part of the value. A
  // new connection requires a secret whatever secretSaved says.
  const keepsSecret = !isNew && secretSaved
  return (
    <div className="sharepoint-fields">
      {error && <Callout variant="danger">{error}</Callout>}
      <p className="sharepoint-help">
        {t('sharepoint.setup.help')}{' '}
        <HowTo name="SharePoint" text={howTo} label={t('sharepoint.setup.steps')} />
      </p>
      {isNew && (
        <FormField
          label={t('sharepoint.setup.name')}
          help={t('sharepoint.setup.nameHelp')}
          required
        >
          <Input
            value={values.name}
            disabled={busy}
            autoComplete="off"
            onChange={(name) => change({ name })}
          />
        </FormField>
      )}
      <FormField
        label={t('skillModal.label')}
        help={!isNew && t('sharepoint.setup.labelHelp')}
        optional
      >
        <Input
          value={values.userLabel}
          disabled={busy}
          // Has the focus from the start.
          readOnly={loading}
          onChange={(userLabel) => change({ userLabel })}
        />
      </FormField>
      <FormField label={t('sharepoint.setup.tenantId')} required>
        <Input
          variant="mono"
          value={values.tenantId}
          disabled={isLocked}
          spellCheck={false}
          onChange={(tenantId) => change({ tenantId })}
        />
      </FormField>
      <FormField label={t('sharepoint.setup.clientId')} required>
        <Input
          variant="mono"
          value={values.clientId}
          disabled={isLocked}
          spellCheck={false}
          onChange={(clientId) => change({ clientId })}
        />
      </FormField>
      <FormField
        label={t('sharepoint.setup.clientSecret')}
        help={keepsSecret && t('sharepoint.setup.secretSaved')}
        required={!keepsSecret}
      >
        <Input
          type="password"
          autoComplete="new-password"
          placeholder={keepsSecret ? '••••••••' : undefined}
          value={values.clientSecret}
          disabled={isLocked}
          onChange={(clientSecret) => change({ clientSecret })}
        />
      </FormField>
      <FormField
        label={t('sharepoint.setup.sites')}
        help={t('sharepoint.setup.sitesHelp')}
        required
      >
        <Textarea
          rows={3}
          variant="mono"
          value={values.siteUrls}
          disabled={isLocked}
          spellCheck={false}
          onChange={(siteUrls) => change({ siteUrls })}
        />
      </FormField>
    </div>
  )
}
