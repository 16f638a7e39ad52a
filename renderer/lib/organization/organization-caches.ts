import { asRecord, isRecord, type JsonRecord } from '../../../shared/json'
import { isPageCurrent } from './organization-epoch'
import { organizationRecord } from './organization-storage'

/**
 * Copies of the organisation's settings and branding, so that a window opens looking right. Once
 * they are cleared, this page writes none any more: it is about to reload for somebody else.
 */
const settings = organizationRecord('vekko.settingsCache')
const branding = organizationRecord('vekko.orgBrandingCache')
let settingsCleared = false
let brandingCleared = false

export function readSettingsCache(): JsonRecord {
  if (!isPageCurrent()) return {}
  const cached = settings.read('settings') ?? settings.readBare()
  return asRecord(cached)
}

export function writeSettingsCache(value: unknown): void {
  if (!settingsCleared && isRecord(value)) settings.write({ settings: value })
}

export function clearSettingsCache(): void {
  settingsCleared = true
  settings.remove()
}

/** @param parse checks the record anew: what storage holds may have been tampered with */
export function readBrandingCache<Branding>(
  parse: (value: unknown) => Branding | null,
): Branding | null {
  const cached = isPageCurrent() ? branding.read('branding') : null
  return isRecord(cached) ? parse(cached) : null
}

export function writeBrandingCache(value: unknown): void {
  if (!brandingCleared && isRecord(value)) branding.write({ branding: value })
}

/** Forgets the branding, and keeps what comes next. */
export const dropBrandingCache = branding.remove

export function clearBrandingCache(): void {
  brandingCleared = true
  branding.remove()
}
