import { clearComposerDrafts } from '../drafts/composer-drafts'
import { clearBrandingCache, clearSettingsCache } from './organization-caches'

/**
 * Forgets what this page kept for its person and organisation. Call it when the page is about to
 * reload for others: what an answer brings until then is not kept any more.
 */
export function clearTenantState(): void {
  clearSettingsCache()
  clearBrandingCache()
  clearComposerDrafts()
}
