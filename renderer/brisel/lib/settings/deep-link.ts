/** A page that is about to leave can ask for settings to open in the next one. */
import { isRecord, parseJson } from '../../../../shared/json'

const KEY = 'vekko.settingsDeepLink'
const LASTS_MS = 600_000

/** The pages that can be asked for, and the parts of each. */
const PAGES = { appearance: ['style', 'display'], branding: [] } as const
type Page = keyof typeof PAGES

export interface PendingPage {
  readonly page: Page
  readonly section: string | null
}

const isPage = (page: unknown): page is Page =>
  typeof page === 'string' && Object.hasOwn(PAGES, page)

/** Answers once: what is taken is gone. */
export function takePendingSettingsPage(
  storage: Pick<Storage, 'getItem' | 'removeItem'> = sessionStorage,
  now = Date.now(),
): PendingPage | null {
  let stored: string | null
  try {
    stored = storage.getItem(KEY)
    storage.removeItem(KEY)
  } catch {
    return null
  }
  const link = parseJson(stored ?? '')
  if (!isRecord(link) || typeof link['at'] !== 'number' || now - link['at'] > LASTS_MS) return null
  const { page, section } = link
  if (!isPage(page)) return null
  if (page === 'appearance' && section === 'branding') return { page: 'branding', section: null }
  return { page, section: PAGES[page].find((part) => part === section) ?? null }
}
