import { providerVariables } from '../../shared/model-providers'

/**
 * The keys of an account's dotenv that carry a provider's credential: what a sign-out removes, and
 * what counts as somebody's data. A model is a choice and stays.
 */
export const CREDENTIAL_ENV_KEYS: readonly string[] = [
  ...providerVariables('quorl_cloud', 'openai').map(([name]) => name),
  'VEKKO_PLANNING_PROVIDER',
  'VEKKO_CODING_PROVIDER',
]
