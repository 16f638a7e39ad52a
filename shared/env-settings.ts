/**
 * What the first run writes into an account's settings file, and the setting that each line is read into.
 */
import { providerVariables } from './model-providers'

/** Providers and their keys. */
export const ENV_SETTING_KEYS: ReadonlyMap<string, string> = new Map([
  ...providerVariables('anthropic', 'openai', 'quorl_cloud').flatMap(([name, setting]) =>
    setting === null ? [] : [[name, setting] as const],
  ),
  ['VEKKO_PLANNING_PROVIDER', 'planning_provider'],
  ['VEKKO_CODING_PROVIDER', 'coding_provider'],
  ['VEKKO_ROUTER_PROVIDER', 'router_provider'],
])

export const ENV_MODEL_KEYS: ReadonlyMap<string, string> = new Map([
  ['VEKKO_PLANNING_MODEL', 'planning_model'],
  ['VEKKO_CODING_MODEL', 'coding_model'],
  ['VEKKO_IMAGE_MODEL', 'image_model'],
])
