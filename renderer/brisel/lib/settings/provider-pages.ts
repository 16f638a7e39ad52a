/** Where people get a key, and what keys look like there. */
import { API_KEYS_URL } from '../../../lib/hosted/hosted-links'
import type { PlainTextKey } from '../../../lib/i18n'
import type { ProviderType } from './settings-model'

export interface ProviderPage {
  readonly description: PlainTextKey<'settings'>
  /** By which the server tells a stored key. */
  readonly revealName: string
  readonly keyPrefix: string
  readonly keyPage?: string
}

export const PROVIDER_PAGES: Readonly<Record<ProviderType, ProviderPage>> = {
  'quorl-cloud': {
    description: 'providers.desc.quorlCloud',
    revealName: 'quorl',
    keyPrefix: 'vd-',
    keyPage: API_KEYS_URL,
  },
  anthropic: {
    description: 'providers.desc.anthropic',
    revealName: 'anthropic',
    keyPrefix: 'sk-ant-',
    keyPage: 'https://console.anthropic.com/settings/keys',
  },
  openai: {
    description: 'providers.desc.openai',
    revealName: 'openai',
    keyPrefix: 'sk-',
    keyPage: 'https://platform.openai.com/api-keys',
  },
  gemini: {
    description: 'providers.desc.gemini',
    revealName: 'gemini',
    keyPrefix: 'AIza',
    keyPage: 'https://aistudio.google.com/apikey',
  },
  'openai-compatible': {
    description: 'providers.desc.openaiCompatible',
    revealName: 'openai-compatible',
    keyPrefix: 'sk-',
  },
}

export const pageOf = (type: string): ProviderPage | undefined =>
  new Map(Object.entries(PROVIDER_PAGES)).get(type)
