import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { modelLabel } from '../../../brisel/lib/models/model-names'
import { FormField, Input, Select } from '../../../ui'
import { ArcadeFrame } from '../ArcadeFrame'
import { AgreementLine, BusyBlock, ErrorBlock } from './blocks'
import type { OnboardingFlow } from './flow'
import { focusAtOnce, focusWhereLost } from './focus'
import {
  canConnectOwn,
  CUSTOM_MODEL,
  KEY_BEGINNINGS,
  PROVIDER_CHOICES,
  PROVIDER_NAMES,
  PROVIDER_PRESETS,
  type ProviderChoice,
} from './provider-choice'
import { modelOptions, type OnboardingState } from './state'
import '../arcade.css'

type FieldName = 'address' | 'model' | 'key'

/**
 * The form goes while an entry is checked. When it comes back with a refusal, the person goes on in
 * the field where they were.
 */
function useFieldInUse(isRefused: boolean) {
  const [inUse, setInUse] = useState<FieldName>('key')
  return (name: FieldName) => ({
    ref: isRefused && name === inUse ? focusAtOnce : undefined,
    onFocus: () => setInUse(name),
  })
}
type FieldFocus = ReturnType<typeof useFieldInUse>

interface OwnKeyScreenProps {
  readonly flow: OnboardingFlow
  readonly state: OnboardingState
}

export function OwnKeyScreen({ flow, state }: OwnKeyScreenProps) {
  const t = useTexts('setup')
  const isBusy = state.phase === 'validating'
  const focusOf = useFieldInUse(state.error !== '')
  return (
    <ArcadeFrame title={t('onboarding.byok.title')} subtitle={t('onboarding.byok.subtitle')} caret>
      <div className="arc-column">
        {isBusy ? (
          <>
            <BusyBlock />
            {!state.isSaving && (
              <button type="button" className="arc-btn" onClick={flow.cancelConnecting}>
                {t('onboarding.signupWait.cancel')}
              </button>
            )}
          </>
        ) : (
          <>
            {state.hasAccounts && <FromAccount flow={flow} state={state} />}
            <ProviderForm flow={flow} state={state} focusOf={focusOf} />
            {!state.hasAccounts && <AgreementLine flow={flow} />}
          </>
        )}
      </div>
    </ArcadeFrame>
  )
}

/** Why somebody is here who could have an account, and the way back to it. */
function FromAccount({ flow, state }: OwnKeyScreenProps) {
  const t = useTexts('setup')
  return (
    <>
      <p className="arc-small">
        {t(state.isSkipped ? 'onboarding.byok.skippedIntro' : 'onboarding.byok.noCreditsIntro')}
      </p>
      <button type="button" className="arc-link" onClick={flow.backToAccount}>
        {t('onboarding.byok.back')}
      </button>
    </>
  )
}

interface ProviderFormProps extends OwnKeyScreenProps {
  readonly focusOf: FieldFocus
}

function ProviderForm({ flow, state, focusOf }: ProviderFormProps) {
  const t = useTexts('setup')
  const isCustom = state.provider === 'openai-compatible'
  const isReady = canConnectOwn(state)
  return (
    <form
      className="arc-panel arc-form"
      noValidate
      onSubmit={(event) => {
        event.preventDefault()
        if (isReady) void flow.connectOwnProvider()
      }}
    >
      <ProviderButtons chosen={state.provider} onChoose={flow.selectProvider} />
      {isCustom && (
        <FormField
          label={t('onboarding.byok.baseUrl')}
          help={t('onboarding.byok.baseUrlHint')}
          required
        >
          <Input
            {...focusOf('address')}
            type="url"
            placeholder="http://127.0.0.1:11434/v1"
            spellCheck={false}
            value={state.baseUrl}
            onChange={(baseUrl) => flow.change({ baseUrl, error: '' })}
            onBlur={() => void flow.findServerModels()}
            onKeyDown={({ key }) => key === 'Enter' && !isReady && void flow.findServerModels()}
          />
        </FormField>
      )}
      <ModelFields flow={flow} state={state} focusOf={focusOf} />
      <FormField label={t(PROVIDER_PRESETS[state.provider].keyLabel)} required={!isCustom}>
        <Input
          {...focusOf('key')}
          type="password"
          autoComplete="off"
          placeholder={
            isCustom ? t('onboarding.byok.customKeyPlaceholder') : KEY_BEGINNINGS[state.provider]
          }
          value={state.providerKey}
          onChange={(providerKey) => flow.change({ providerKey })}
          onBlur={() => void flow.findServerModels()}
        />
      </FormField>
      <ErrorBlock error={state.error} />
      <button type="submit" className="arc-btn primary" disabled={!isReady}>
        {t('onboarding.byok.connect')}
      </button>
    </form>
  )
}

interface ProviderButtonsProps {
  readonly chosen: ProviderChoice
  readonly onChoose: (provider: ProviderChoice) => void
}

function ProviderButtons({ chosen, onChoose }: ProviderButtonsProps) {
  const t = useTexts('setup')
  return (
    <fieldset>
      <legend className="field-label">{t('onboarding.byok.selectProvider')}</legend>
      <div className="arc-choices">
        {PROVIDER_CHOICES.map((choice) => (
          <button
            key={choice}
            type="button"
            className="arc-btn"
            aria-pressed={choice === chosen}
            onClick={() => onChoose(choice)}
          >
            {choice === 'openai-compatible' ? t('onboarding.byok.custom') : PROVIDER_NAMES[choice]}
          </button>
        ))}
      </div>
    </fieldset>
  )
}

function ModelFields({ flow, state, focusOf }: ProviderFormProps) {
  const t = useTexts('setup')
  const models = modelOptions(state)
  const isOwnServer = state.provider === 'openai-compatible'
  if (models.length === 0) {
    return (
      <FormField label={t('onboarding.byok.model')} required>
        <Input
          {...focusOf('model')}
          placeholder={t('onboarding.byok.modelNamePlaceholder')}
          spellCheck={false}
          value={state.typedModel}
          onChange={(typedModel) => flow.change({ model: CUSTOM_MODEL, typedModel, error: '' })}
        />
      </FormField>
    )
  }
  return (
    <>
      <FormField label={t('onboarding.byok.model')}>
        <Select
          ref={isOwnServer ? focusWhereLost : undefined}
          value={state.model}
          onValueChange={(model) => flow.change({ model, error: '' })}
          options={[
            ...models.map((id) => ({
              value: id,
              label: isOwnServer ? id : modelLabel(id, state.modelLabels),
            })),
            { value: CUSTOM_MODEL, label: t('onboarding.byok.customModel') },
          ]}
        />
      </FormField>
      {state.model === CUSTOM_MODEL && (
        <Input
          {...focusOf('model')}
          ref={focusAtOnce}
          aria-label={t('onboarding.byok.model')}
          placeholder={t('onboarding.byok.modelIdPlaceholder')}
          spellCheck={false}
          value={state.typedModel}
          onChange={(typedModel) => flow.change({ typedModel })}
        />
      )}
    </>
  )
}
