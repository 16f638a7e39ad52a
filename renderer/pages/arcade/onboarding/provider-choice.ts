import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { PROVIDER_TYPES, ofEachProvider } from '../../../../shared/model-providers'
import { modelServerAddress } from '../../../../shared/text/typed-address'
import type { PlainTextKey } from '../../../lib/i18n'

/** The providers whose key a person may bring, in the order in which they are offered. */
export const PROVIDER_CHOICES = PROVIDER_TYPES.filter((type) => type !== HOSTED_PROVIDER)
export type ProviderChoice = (typeof PROVIDER_CHOICES)[number]

/** Picked to type a model's id by hand. */
export const CUSTOM_MODEL = '__custom__'

/** Servers of one's own often want no key, but the setting must not be empty. */
const NO_KEY = 'not-needed'

interface ProviderPreset {
  readonly keyLabel: PlainTextKey<'setup'>
  /** As what its key is tried and kept. */
  readonly provider: 'anthropic' | 'openai-compatible'
}

export const PROVIDER_PRESETS: Readonly<Record<ProviderChoice, ProviderPreset>> = {
  anthropic: { keyLabel: 'onboarding.byok.keyLabel.anthropic', provider: 'anthropic' },
  openai: { keyLabel: 'onboarding.byok.keyLabel.openai', provider: 'openai-compatible' },
  gemini: { keyLabel: 'onboarding.byok.keyLabel.gemini', provider: 'openai-compatible' },
  'openai-compatible': {
    keyLabel: 'onboarding.byok.keyLabel.custom',
    provider: 'openai-compatible',
  },
}

/** For all but the person's own server, which has texts in their place. */
export const PROVIDER_NAMES = ofEachProvider(({ label }) => label)
export const KEY_BEGINNINGS = ofEachProvider(({ keyPrefix }) => `${keyPrefix}…`)

/** What a person has entered of a provider. */
export interface EnteredProvider {
  readonly provider: ProviderChoice
  readonly providerKey: string
  readonly baseUrl: string
  /** A model's id, `CUSTOM_MODEL`, or nothing yet. */
  readonly model: string
  readonly typedModel: string
}

/** Without a list to pick from, the typed model is the only one. */
export const effectiveModel = ({ model, typedModel }: EnteredProvider): string =>
  model === CUSTOM_MODEL ? typedModel.trim() : model

export const effectiveKey = ({ provider, providerKey }: EnteredProvider): string =>
  providerKey.trim() || (provider === 'openai-compatible' ? NO_KEY : '')

export function canConnectOwn(entry: EnteredProvider): boolean {
  const needed = entry.provider === 'openai-compatible' ? entry.baseUrl : entry.providerKey
  return needed.trim() !== '' && effectiveModel(entry) !== ''
}

const ADDRESSES = ofEachProvider(({ address }) => address)

/** Whom to ask whether an entry works. */
export function validationTarget(choice: ProviderChoice, typed: string) {
  const { provider } = PROVIDER_PRESETS[choice]
  const baseUrl = ADDRESSES[choice] || modelServerAddress(typed)
  return { provider, baseUrl: provider === 'anthropic' ? undefined : baseUrl }
}

type Setting = readonly [key: string, value: string]

/** The settings that make the agent use this provider for everything. */
export function providerSettingLines(
  choice: ProviderChoice,
  key: string,
  baseUrl: string,
  model: string,
): readonly Setting[] {
  const { provider, baseUrl: address } = validationTarget(choice, baseUrl)
  const access: readonly Setting[] =
    address === undefined
      ? [['VEKKO_ANTHROPIC_API_KEY', key]]
      : [
          ['VEKKO_OPENAI_API_KEY', key || NO_KEY],
          ['VEKKO_OPENAI_BASE_URL', address],
        ]
  return [
    ...access,
    ['VEKKO_PLANNING_PROVIDER', provider],
    ['VEKKO_CODING_PROVIDER', provider],
    ['VEKKO_PLANNING_MODEL', model],
    ['VEKKO_CODING_MODEL', model],
  ]
}

export const toLines = (settings: Iterable<Setting>): readonly string[] =>
  Array.from(settings, ([key, value]) => `${key}=${value}`)
