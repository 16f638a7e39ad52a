/*
 * Draws the card that gives each role its provider and model. Rows read the draft through roleRow,
 * and a choice goes through choose, which writes provider and model back together. Beside the
 * draft there is the screen state, which notes that providers were touched and for which roles an
 * own model id is being typed. A role with offered models gets a menu, one without gets a plain
 * text field.
 */
import { HOSTED_PROVIDER } from '../../../../../shared/hosted/hosted-provider'
import { useId, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { Input, type InputProps, Select, Spinner, Tooltip } from '../../../../ui'
import { ModelPicker } from '../../../components/model-picker/ModelPicker'
import {
  buildModelOptions,
  CUSTOM_MODEL,
  isModelDisabled,
  routerSubtitle,
} from '../../../lib/models/model-options'
import { listedProviders } from '../../../lib/settings/provider-entries'
import {
  modelSelectState,
  showsRouterRole,
  type ModelRole,
} from '../../../lib/settings/provider-roles'
import { billingNoticeFor } from '../../../lib/settings/provider-status'
import {
  chosenForRole,
  firstModelOf,
  modelFacts,
  providerLabel,
  roleRow,
} from '../../../lib/settings/role-rows'
import { isFollowed } from '../../../lib/settings/settings-model'
import { DecisionModelSection } from '../browser/DecisionModelSection'
import { changeScreen, setTypesModel, useScreen } from '../draft/screen-state'
import { draftedSettings, setSetting, setSettings, useDrafted } from '../draft/settings-draft'
import { SettingsRow, SettingsSectionCard } from '../layout/SettingsSectionCard'
import { ImageModelRow } from './ImageModelRow'
import { ModelAvailabilityHint } from './ModelAvailabilityHint'
import { ProviderBillingNotice } from './ProviderBillingNotice'
import { useModelRefresh } from './use-model-refresh'
import { useProviderStatus } from './use-provider'
import '../layout/layout.css'
import './roles.css'

/** Who does what: a provider and a model for each role. */
export function ModelRoleRows() {
  const t = useTexts('settings')
  // Planning is missing here because its row is drawn in any case. The router needs more than a
  // followed setting: the routing and the gate must also call for it.
  const offered = useDrafted((drafted) => ({
    router: isFollowed(drafted, 'routerModel') && showsRouterRole(drafted.routing, drafted.gate),
    coding: isFollowed(drafted, 'codingModel'),
    images: isFollowed(drafted, 'imageModel'),
  }))
  return (
    <SettingsSectionCard title={t('agent.modelRouter')}>
      <RoleRow of="planning" />
      {offered.router && <RoleRow of="router" />}
      {offered.coding && <RoleRow of="coding" />}
      {offered.images && <ImageModelRow />}
      <DecisionModelSection />
    </SettingsSectionCard>
  )
}

/**
 * Provider and model go into the draft in one step, so no state in between pairs a new provider
 * with the old one's model. The draft is read at the time of the call and not taken from a render,
 * which might be older.
 */
const choose = (role: ModelRole, provider: string, model: string): void => {
  changeScreen({ providersTouched: true })
  setSettings(chosenForRole(draftedSettings.get(), role, provider, model))
}

function RoleRow({ of: role }: { readonly of: ModelRole }) {
  const t = useTexts('settings')
  const status = useId()
  const { provider } = useDrafted((drafted) => roleRow(drafted, role))
  const { failed, unconfigured, checking, detail, reason } = useRoleStatus(provider)
  // Only a failure of the hosted provider can have a billing notice. It then takes the place of
  // the general warning.
  const notice = failed && provider === HOSTED_PROVIDER ? billingNoticeFor(reason, detail) : null
  // While a check runs, the row shows its progress and no warning from before. A failed hosted
  // provider with a notice has failed true and warns false, so the person reads one explanation
  // and not two.
  const warns = (unconfigured || failed) && !checking && !notice
  const label = useDrafted((drafted) => providerLabel(drafted, provider))
  // The router's subtitle depends on the gate and the provider; the other roles have a fixed text.
  const subtitle = useDrafted(({ gate, providerTypeLabels }) =>
    role === 'router'
      ? routerSubtitle(gate, provider, providerTypeLabels)
      : t(`agent.roles.${role}Subtitle`),
  )
  return (
    <SettingsRow
      wide
      title={t(`agent.roles.${role}`)}
      subtitle={subtitle}
      notice={notice && <ProviderBillingNotice notice={notice} />}
    >
      <div className="role">
        <ProviderSelect
          of={role}
          provider={provider}
          invalid={warns}
          describedBy={warns || checking ? status : undefined}
        />
        <ModelChoice of={role} />
      </div>
      {checking && (
        <output id={status} className="setting-note">
          <Spinner intervalMs={90} /> {t('agent.checking', { provider: label })}
        </output>
      )}
      {warns && (
        <p id={status} className="setting-note" data-tone="warning">
          {t(unconfigured ? 'agent.notConfigured' : 'agent.failed', { provider: label })}
        </p>
      )}
    </SettingsRow>
  )
}

function useRoleStatus(provider: string) {
  const status = useProviderStatus(provider)
  // Only a settled result counts as failed, so a provider that was never checked doesn't warn.
  return { ...status, failed: status.settled === 'fail' }
}

interface ProviderSelectProps {
  readonly of: ModelRole
  readonly provider: string
  readonly invalid: boolean
  readonly describedBy: string | undefined
}

/** Only where there is more than one. */
function ProviderSelect({ of: role, provider, invalid, describedBy }: ProviderSelectProps) {
  const t = useTexts('settings')
  const options = useDrafted((drafted) =>
    listedProviders(drafted)
      .filter(({ type }) => type !== HOSTED_PROVIDER || host.offers.account)
      .map(({ type }) => ({
        value: type,
        label: providerLabel(drafted, type),
        // Its models can't answer, and the one that does would be forgotten.
        disabled: type === HOSTED_PROVIDER && Boolean(drafted.hostedStandIn),
      })),
  )
  // With one provider or none there is nothing to choose, and the row shows only its model.
  if (options.length < 2) return null
  return (
    <Tooltip content={t('agent.providerHint', { role })} side="top">
      <Select
        className="role-provider"
        ariaLabel={`${t(`agent.roles.${role}`)}, ${t('agent.providerLabel').replace(/\s*[:：]$/, '')}`}
        leading={<span className="select-prefix">{t('agent.providerLabel')}</span>}
        value={provider}
        invalid={invalid}
        aria-describedby={describedBy}
        options={options}
        onValueChange={(next) => {
          // An id typed for the old provider means little to the new one, so the role goes back to
          // the menu and takes the first model found for the new provider.
          setTypesModel(role, false)
          choose(role, next, firstModelOf(draftedSettings.get(), role, next))
        }}
      />
    </Tooltip>
  )
}

function ModelChoice({ of: role }: { readonly of: ModelRole }) {
  const t = useTexts('settings')
  const { provider, model, offered } = useDrafted((drafted) => roleRow(drafted, role))
  // Without offered models a menu would be empty, so the id is typed by hand and goes to the draft
  // with each keystroke.
  if (offered.length > 0) return <ModelMenu of={role} />
  return (
    <ModelIdField
      aria-label={`${t(`agent.roles.${role}`)}, ${t('agent.modelLabel')}`}
      className="role-model"
      title={t('agent.modelIdHint')}
      placeholder="model-id"
      value={model}
      onChange={(id) => choose(role, provider, id)}
    />
  )
}

interface ModelIdFieldProps extends Omit<InputProps, 'value' | 'onChange' | 'onBlur'> {
  readonly value: string
  readonly onChange: (id: string) => void
}

/** Without an id the standard model serves, which must not come back under somebody's hands. */
function ModelIdField({ value, onChange, ...rest }: ModelIdFieldProps) {
  // Null means that nobody is typing, while an empty string is text like any other. If somebody
  // clears the field and the draft answers with a standard model, the field stays empty until it
  // is left, and only then shows that model.
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <Input
      {...rest}
      value={typed ?? value}
      onChange={(id) => {
        setTyped(id)
        onChange(id)
      }}
      onBlur={() => setTyped(null)}
    />
  )
}

function ModelMenu({ of: role }: { readonly of: ModelRole }) {
  const t = useTexts('settings')
  const row = useDrafted((drafted) => roleRow(drafted, role))
  const { provider, model, offered, allowsCustom, effort } = row
  // Typing an own id is a state of the screen, not of the draft: an id that equals an offered one
  // doesn't close the field.
  const isTyping = useScreen(({ customIds }) => customIds.includes(role))
  const refresh = useModelRefresh(provider)
  const { inputMode, showStalePin, selectValue } = modelSelectState(
    { saved: model, offered, allowsCustom },
    isTyping,
  )
  const facts = useDrafted(modelFacts)
  // The first offered model that isn't disabled. The menu falls back to it when modelSelectState
  // selects nothing, and to the first of the list when all are disabled. This is for display only
  // and writes nothing.
  const open = offered.find((id) => !isModelDisabled(facts.modelEnabled, id))
  // For the router this is false, and spreading false adds no props, so its picker has no effort
  // choice. For planning the setting written is planningReasoningEffort.
  const effortProps = role !== 'router' && {
    effort,
    modelEfforts: facts.modelEfforts ?? {},
    onEffortChange: (level: string) => {
      // Marked as touched here because a change of effort doesn't go through choose.
      changeScreen({ providersTouched: true })
      setSetting(`${role}ReasoningEffort`, level)
    },
  }
  const pick = (id: string) => {
    // This entry of the menu is no model id and must not reach the draft. Picking it keeps the
    // current model, so with "a" in use the id field opens with "a" in it, ready to be changed.
    // Any other entry closes the field and becomes the model.
    const isOwn = id === CUSTOM_MODEL
    setTypesModel(role, isOwn)
    choose(role, provider, isOwn ? model : id)
  }
  return (
    <>
      <Tooltip content={t('agent.modelHint', { role })} side="top">
        <ModelPicker
          variant="field"
          className="role-model"
          ariaLabel={`${t(`agent.roles.${role}`)}, ${t('agent.modelLabel').replace(/\s*[:：]$/, '')}`}
          leading={<span className="select-prefix">{t('agent.modelLabel')}</span>}
          options={buildModelOptions({
            ...facts,
            savedId: model,
            ids: offered,
            allowCustom: allowsCustom,
            showStale: showStalePin,
          })}
          value={selectValue || open || offered[0]}
          onValueChange={pick}
          {...refresh}
          {...effortProps}
        />
      </Tooltip>
      {inputMode ? (
        <ModelIdField
          className="role-id"
          aria-label={t('agent.customModelPlaceholder')}
          title={t('agent.customModelHint')}
          placeholder={t('agent.customModelPlaceholder')}
          value={model}
          // It stays also while the id is one that the menu offers.
          onFocus={() => setTypesModel(role, true)}
          onChange={(id) => choose(role, provider, id)}
        />
      ) : (
        <ModelAvailabilityHint model={model} />
      )}
    </>
  )
}
