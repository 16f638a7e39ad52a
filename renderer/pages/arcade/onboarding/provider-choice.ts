import { modelServerAddress } from '../../../../shared/typed-address'
import type { PlainTextKey } from '../../../lib/i18n'

/** The providers whose key a person may bring, in the order in which they are offered. */
export const PROVIDER_CHOICES = ['anthropic', 'openai', 'gemini', 'openai-compatible'] as const
export type ProviderChoice = (typeof PROVIDER_CHOICES)[number]

export const OPENAI_BASE_URL = 'https://api.openai.com/v1'
export const GEMINI_OPENAI_BASE_URL = 'https://generativelanguage.googleapis.com/v1beta/openai/'

/** Picked to type a model's id by hand. */
export const CUSTOM_MODEL = '__custom__'

/** Servers of one's own often want no key, but the setting must not be empty. */
const NO_KEY = 'not-needed'

export interface ProviderPreset {
  /** Nothing for the one whose name is a text of its own. */
  readonly name?: string
  readonly keyLabel: PlainTextKey<'setup'>
  readonly keyPlaceholder?: string
}

export const PROVIDER_PRESETS: Readonly<Record<ProviderChoice, ProviderPreset>> = {
  anthropic: {
    name: 'Anthropic',
    keyLabel: 'onboarding.byok.keyLabel.anthropic',
    keyPlaceholder: 'sk-ant-…',
  },
  openai: {
    name: 'OpenAI',
    keyLabel: 'onboarding.byok.keyLabel.openai',
    keyPlaceholder: 'sk-…',
  },
  gemini: {
    name: 'Gemini',
    keyLabel: 'onboarding.byok.keyLabel.gemini',
    keyPlaceholder: 'AIza…',
  },
  'openai-compatible': { keyLabel: 'onboarding.byok.keyLabel.custom' },
}

/** What a person has entered of a provider. */
export interface ProviderEntry {
  readonly provider: ProviderChoice
  readonly providerKey: string
  readonly baseUrl: string
  /** A model's id, `CUSTOM_MODEL`, or nothing yet. */
  readonly model: string
  readonly typedModel: string
}

/** Without a list to pick from, the typed model is the only one. */
export const effectiveModel = ({ model, typedModel }: ProviderEntry): string =>
  model === CUSTOM_MODEL ? typedModel.trim() : model

export const effectiveKey = ({ provider, providerKey }: ProviderEntry): string =>
  providerKey.trim() || (provider === 'openai-compatible' ? NO_KEY : '')

export function canConnectOwn(entry: ProviderEntry): boolean {
  const needed = entry.provider === 'openai-compatible' ? entry.baseUrl : entry.providerKey
  return needed.trim() !== '' && effectiveModel(entry) !== ''
}

function baseUrlOf(choice: ProviderChoice, typed: string): string | undefined {
  switch (choice) {
    case 'anthropic':
      return undefined
    case 'openai':
      return OPENAI_BASE_URL
    case 'gemini':
      return GEMINI_OPENAI_BASE_URL
    case 'openai-compatible':
      return modelServerAddress(typed)
  }
}

/** Whom to ask whether an entry works. */
export const validationTarget = (choice: ProviderChoice, baseUrl: string) => ({
  provider: choice === 'anthropic' ? 'anthropic' : 'openai-compatible',
  baseUrl: baseUrlOf(choice, baseUrl),
})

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
