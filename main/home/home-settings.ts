import { diagnostic } from '../../shared/diagnostics'
import { type Dotenv, readEnvFile } from './brisel-home'

/** The account's settings file for questions that need an answer even where it cannot be read. */
export function homeSettings(): Dotenv {
  try {
    return readEnvFile()
  } catch (error) {
    diagnostic('main.app', 'WARNING', 'settings_file_could_not_be_read', error)
    return new Map()
  }
}

/** A developer's choice of page: "live" from a development server, "full" the one that ships. */
export function devMode(): string | null {
  const value = homeSettings().get('DEV_MODE')?.trim() ?? ''
  return ['', 'ota', 'false', 'none'].includes(value.toLowerCase()) ? null : value
}
