import { readEnvFile } from '../account/brisel-home'

/** A developer's choice of page: "live" from a development server, "full" the one that ships. */
export function devMode(): string | null {
  const value = readEnvFile().get('DEV_MODE')?.trim() ?? ''
  return ['', 'ota', 'false', 'none'].includes(value.toLowerCase()) ? null : value
}
