/** Where people get a key, and what keys look like there. */
import {
  PROVIDER_TYPES,
  ofEachProvider,
  type ProviderType,
} from '../../../../shared/model-providers'
import { API_KEYS_URL } from '../../../lib/hosted/hosted-links'
import type { PlainTextKey } from '../../../lib/i18n'

interface ProviderPage {
  readonly description: PlainTextKey<'settings'>
  /**
   * Left out for 'openai-compatible', so whoever shows a link has to allow for none.
   */
  readonly keyPage?: string
}

/**
 * The Record type asks for an entry for each ProviderType: a provider added there does not compile
 * until it is described here.
 */
const PROVIDER_PAGES: Readonly<Record<ProviderType, ProviderPage>> = {
  'quorl-cloud': {
    description: 'providers.desc.quorlCloud',
    keyPage: API_KEYS_URL,
  },
  anthropic: {
    description: 'providers.desc.anthropic',
    keyPage: 'https://console.anthropic.com/settings/keys',
  },
  openai: {
    description: 'providers.desc.openai',
    keyPage: 'https://platform.openai.com/api-keys',
  },
  gemini: {
    description: 'providers.desc.gemini',
    keyPage: 'https://aistudio.google.com/apikey',
  },
  'openai-compatible': {
    description: 'providers.desc.openaiCompatible',
  },
}

/**
 * Takes out '_api_key' and then turns the remaining underscores into hyphens: 'my_host_api_key'
 * would give 'my-host'.
 */
const KEYS = ofEachProvider(({ keySetting, keyPrefix }) => ({
  keyPrefix,
  /** By which the server tells a stored key. */
  revealName: keySetting.replace('_api_key', '').replaceAll('_', '-'),
}))

/**
 * Looking the string up in the list narrows it to a ProviderType, which both tables need as an
 * index. An unknown type gives undefined.
 */
export function pageOf(type: string) {
  const known = PROVIDER_TYPES.find((each) => each === type)
  return known && { ...PROVIDER_PAGES[known], ...KEYS[known] }
}
