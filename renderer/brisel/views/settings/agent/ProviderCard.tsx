/*
 * Shows one provider as a settings row that holds either a form for its key or a badge for its
 * status. What is typed goes through changeProviderField into the shared settings draft, and the
 * status worked out from that draft comes back to choose between form and badge. A change to the
 * key or address also marks the provider as being edited, which keeps the form open when a test
 * passes. Enter saves the whole draft, not this provider alone. When the form gives way to the
 * badge, the focus is kept inside the row.
 */
import { useId, useLayoutEffect, useRef } from 'react'
import { modelServerAddress } from '../../../../../shared/text/typed-address'
import { HOSTED_PROVIDER } from '../../../../../shared/hosted/hosted-provider'
import { emphasised } from '../../../../lib/i18n/emphasised'
import { registrationUrl } from '../../../../lib/hosted/hosted-links'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { Badge, Icon, IconButton, Input } from '../../../../ui'
import { OutsideLink } from '../../../components/markdown/OutsideLink'
import { saidOf } from '../../../lib/records'
import { CUSTOM } from '../../../lib/settings/provider-entries'
import { pageOf } from '../../../lib/settings/provider-pages'
import {
  billingNoticeFor,
  providerErrorText,
  type ProviderStatus,
} from '../../../lib/settings/provider-status'
import { useConsoleUrl } from '../../../state/account/plan-upgrade'
import { isSsoConnected } from '../../../state/account/sso'
import { areProviderTestsAvailable } from '../draft/provider-tests'
import { saveDraftSettings } from '../draft/save-draft'
import { setEditing, useScreen } from '../draft/screen-state'
import { useDrafted } from '../draft/settings-draft'
import { focusSoon } from '../layout/focus-soon'
import { SettingsRow } from '../layout/SettingsSectionCard'
import { ApiKeyField } from './ApiKeyField'
import { ClearableTextField } from './ClearableTextField'
import {
  changeProviderField,
  removeProvider,
  useProviderEntry,
  useProviderStatus,
} from './use-provider'
import './providers.css'

/** One provider: its key, or how the last test of it went. */
export function ProviderCard({ type }: { readonly type: string }) {
  const t = useTexts('settings')
  const label = useDrafted(({ providerTypeLabels }) => saidOf(providerTypeLabels[type] ?? type))
  const status = useProviderStatus(type)
  // The account stands in for a key with the hosted provider alone. The row then shows the badge
  // without an edit button, whatever the editing list says.
  const isSignedIn = useStore(isSsoConnected) && type === HOSTED_PROVIDER
  const isReopened = useScreen(({ editing }) => editing.includes(type))
  // A provider that is being checked counts as passed, so the row doesn't fall back to the key
  // form while the result is awaited.
  const isPassed = status.settled === 'ok' || status.checking
  // A configured provider that settled as 'ok' shows the badge and an edit button. Pressing that
  // button puts the type into the editing list, isReopened turns true, and the form is back
  // although the test still counts as passed.
  const isCompact = !status.unconfigured && isPassed && !isReopened
  const page = pageOf(type)
  return (
    <SettingsRow
      wide
      id={`settings-agent-${type}`}
      className="provider"
      title={type === CUSTOM ? <ProviderName /> : label}
      subtitle={page && t(page.description)}
    >
      <div className="provider-edit">
        {isSignedIn || isCompact ? (
          <StatusBadge status={status} />
        ) : (
          <KeyEditor type={type} name={label} />
        )}
      </div>
      <div className="provider-actions">
        {isCompact && !isSignedIn && (
          <IconButton
            of="edit"
            size="sm"
            label={t('providers.editKey')}
            onClick={() => setEditing(type, true)}
          />
        )}
        {type !== HOSTED_PROVIDER && (
          <IconButton
            of="trash"
            size="sm"
            label={t('providers.remove')}
            onClick={() => removeProvider(type)}
          />
        )}
      </div>
    </SettingsRow>
  )
}

/** Looks like a title until somebody wants to change it. */
function ProviderName() {
  const t = useTexts('settings')
  const { name } = useProviderEntry(CUSTOM)
  const error = useId()
  // A name of spaces alone is missing too. The attribute aria-invalid is left off by undefined
  // when the name is there: false would be written out as "false", and saveOnEnter, which looks
  // for the mere attribute, would still find the field.
  const isMissing = (name ?? '').trim() === ''
  return (
    <>
      <span className="unseen">{name?.trim() || t('providers.customHeading')}</span>
      <Input
        className="provider-name"
        size="sm"
        required
        aria-label={t('providers.customName.label')}
        aria-invalid={isMissing || undefined}
        aria-describedby={isMissing ? error : undefined}
        title={t('providers.customName.hint')}
        placeholder={t('providers.customName.label')}
        value={name}
        onChange={(text) => changeProviderField(CUSTOM, 'name', text)}
        onKeyDown={saveOnEnter}
      />
      {isMissing && (
        <span id={error} className="field-error provider-nameless">
          {t('providers.customName.required')}
        </span>
      )}
    </>
  )
}

/**
 * Knows two looks, testing and connected. Without a sign-in, ProviderCard shows it only for a
 * provider that has passed or is being checked, so a failure is told by KeyEditor instead.
 */
function StatusBadge({ status }: { readonly status: ProviderStatus }) {
  const t = useTexts('settings')
  if (status.shown === 'testing') {
    return (
      <Badge
        size="sm"
        variant="warning"
        dot
        className="is-testing"
        title={t('providers.statusTitle.testing')}
      >
        {t('providers.status.testing')}
      </Badge>
    )
  }
  const title = () => {
    // Where no test can be run, the tooltip speaks of the sign-in and claims no passed test.
    if (!areProviderTestsAvailable()) return t('providers.statusTitle.signedIn')
    return status.detail
      ? t('providers.statusTitle.passedDetail', { detail: status.detail })
      : t('providers.statusTitle.passed')
  }
  return (
    <Badge size="sm" variant="success" dot title={title()}>
      {t('providers.status.connected')}
    </Badge>
  )
}

/**
 * The address field is for the custom provider alone, the sign-up line for the hosted one, and the
 * key field for both and the rest. Each change is written to the draft at once, so closing the
 * form loses nothing that was typed.
 */
function KeyEditor({ type, name }: { readonly type: string; readonly name: string }) {
  const t = useTexts('settings')
  const { apiKey, baseUrl = '' } = useProviderEntry(type)
  const status = useProviderStatus(type)
  const page = pageOf(type)
  // An empty string means that there is nothing to report. The same value marks the key field as
  // invalid and brings up the alert below it, so the two can't disagree.
  const error = status.shown === 'fail' ? errorOf(type, status, t('providers.unavailable')) : ''
  const keeper = useFocusKeeper()
  // Runs when the field is left or on Enter, not while typing, as it may rewrite the text. The
  // comparison matters: changeProviderField would otherwise forget the test results and mark the
  // provider as edited merely because somebody passed through the field.
  const complete = () => {
    const address = modelServerAddress(baseUrl)
    if (address !== baseUrl) changeProviderField(type, 'baseUrl', address)
  }
  return (
    <>
      <span ref={keeper} hidden />
      {type === CUSTOM && (
        <ClearableTextField
          variant="mono"
          type="url"
          aria-label={t('providers.baseUrl')}
          title={t('providers.baseUrl')}
          placeholder="http://localhost:11434/v1"
          spellCheck={false}
          value={baseUrl}
          onChange={(text) => changeProviderField(type, 'baseUrl', text)}
          onBlur={complete}
          onKeyDown={(event) => {
            // Enter doesn't take the focus out of the field, so onBlur hasn't run yet. The
            // completed address must be in the draft before the save starts.
            if (event.key === 'Enter') complete()
            saveOnEnter(event)
          }}
        />
      )}
      <ApiKeyField
        name={name}
        value={apiKey}
        revealName={page?.revealName}
        placeholder={`${page?.keyPrefix ?? ''}${'•'.repeat(8)}`}
        invalid={error !== ''}
        onChange={(key) => changeProviderField(type, 'apiKey', key)}
        onKeyDown={saveOnEnter}
      />
      {page?.keyPage && <KeyPageLine address={page.keyPage} isHosted={type === HOSTED_PROVIDER} />}
      {type === HOSTED_PROVIDER && (
        <p className="field-help">
          {t('providers.noAccount')}{' '}
          <OutsideLink
            className="link"
            title={t('providers.signUpTooltip')}
            href={registrationUrl(host.isDesktop ? 'desktop' : undefined)}
          >
            {t('providers.signUp')}
          </OutsideLink>
        </p>
      )}
      {error && (
        <p className="field-error hung" role="alert">
          <Icon of="key" size={14} />
          {error}
        </p>
      )}
    </>
  )
}

/** A field that goes while somebody is in it leaves the focus in its row. */
function useFocusKeeper() {
  const end = useRef<HTMLSpanElement>(null)
  // Has to be a layout effect: its cleanup runs while the old field is still in the page and has
  // the focus. The cleanup of a plain effect could come after the removal, when the browser has
  // already moved the focus to the body.
  useLayoutEffect(() => {
    // The hidden span is there only to find the row. The row is kept from mount on, because it
    // outlasts the form that the span belongs to.
    const row = end.current?.closest('.provider')
    return () => {
      if (!row?.contains(document.activeElement)) return
      // The field may be back by then: whoever goes on typing must not press the button that removes
      // the provider.
      focusSoon(
        () =>
          row.querySelector<HTMLElement>('.provider-edit input') ??
          row.querySelector<HTMLElement>('.provider-actions .btn'),
      )
    }
  }, [])
  return end
}

/** Whoever has pasted a key wants it to count. A provider without a name can't be saved yet. */
function saveOnEnter({ key }: { readonly key: string }): void {
  if (key !== 'Enter') return
  // Searches the whole page, so Enter in another provider's key field leads to the missing name as
  // well. With the name filled in nothing matches, and the focus stays where it is.
  document.querySelector<HTMLElement>('.provider-name[aria-invalid]')?.focus()
  void saveDraftSettings()
}

/**
 * For the hosted provider without tests, a failure that has to do with billing gets the general
 * sentence passed in. A failure of another sort, or of another provider, is put into words by
 * providerErrorText.
 */
function errorOf(type: string, { detail, reason }: ProviderStatus, unavailable: string): string {
  const isUntestable = type === HOSTED_PROVIDER && !areProviderTestsAvailable()
  return isUntestable && billingNoticeFor(reason, detail)
    ? unavailable
    : providerErrorText(detail, reason)
}

function KeyPageLine(props: { readonly address: string; readonly isHosted: boolean }) {
  const t = useTexts('settings')
  const consoleUrl = useConsoleUrl()
  // Only the text shown loses its scheme. The link keeps the full address, which for the hosted
  // provider goes through consoleUrl first.
  const name = props.address.replace(/^https?:\/\//, '')
  return (
    <p className="field-help">
      {emphasised(
        (link) => t('providers.getKey', { link }),
        <OutsideLink
          className="link"
          href={props.isHosted ? consoleUrl(props.address) : props.address}
          title={t('providers.openInBrowser', { url: name })}
        >
          {name} →
        </OutsideLink>,
      )}
    </p>
  )
}
