import { isPackaged } from '../../../shell/application'

/** Where the connected services answer. */
const ADDRESSES = {
  google: 'https://www.googleapis.com',
  googleToken: 'https://oauth2.googleapis.com',
  googleScripts: 'https://apis.google.com',
  linear: 'https://api.linear.app',
  github: 'https://api.github.com',
  posthogUs: 'https://us.posthog.com',
  posthogEu: 'https://eu.posthog.com',
  supabase: 'https://api.supabase.com',
  slack: 'https://slack.com',
} as const

export type Provider = keyof typeof ADDRESSES

/** A checkout can be tried with one stand-in for all of them. */
export const providerAddress = (provider: Provider): string =>
  (!isPackaged && process.env['BRISEL_PROVIDER_ORIGIN']) || ADDRESSES[provider]
