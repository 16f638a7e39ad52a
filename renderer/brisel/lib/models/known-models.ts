import type { ModelCatalog } from './model-catalog'

/**
 * Good choices of the providers whose key a person may bring, for as long as there is no server to
 * tell which ones there are. The first of each is the one to begin with.
 */
export const KNOWN_MODELS: ModelCatalog['recommendedModels'] = {
  anthropic: ['claude-sonnet-4-6', 'claude-opus-4-6', 'claude-haiku-4-5'],
  openai: ['gpt-5.5', 'gpt-5.5-mini'],
  gemini: ['gemini-2.5-pro', 'gemini-2.5-flash'],
}
