/**
 * The keys of an account's dotenv that carry a provider's credential: what a sign-out removes, and
 * what counts as somebody's data. A model is a choice and stays.
 */
export const CREDENTIAL_ENV_KEYS = [
  'VEKKO_QUORL_API_KEY',
  'VEKKO_QUORL_URL',
  'VEKKO_QUORL_ENABLED',
  'VEKKO_OPENAI_API_KEY',
  'VEKKO_OPENAI_BASE_URL',
  'VEKKO_OPENAI_API_KEY_CUSTOM',
  'VEKKO_ANTHROPIC_API_KEY',
  'VEKKO_GEMINI_API_KEY',
  'VEKKO_PLANNING_PROVIDER',
  'VEKKO_CODING_PROVIDER',
] as const
