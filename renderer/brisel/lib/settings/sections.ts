/** The sections of the settings, in the order in which they are listed. */
export const SETTINGS_SECTIONS = [
  { id: 'agent', label: 'Agent', icon: 'robot', group: 'General' },
  { id: 'codingAgent', label: 'Coding agent', icon: 'code', group: 'Code' },
  { id: 'computers', label: 'Computers', icon: 'computer', group: 'Code' },
  { id: 'appearance', label: 'Appearance', icon: 'palette', group: 'App' },
  { id: 'branding', label: 'Branding', icon: 'building', group: 'App' },
  { id: 'desktop', label: 'Desktop', icon: 'appWindow', group: 'App' },
  { id: 'channels', label: 'Channels', icon: 'chats', group: 'App' },
  { id: 'updates', label: 'Updates', icon: 'refresh', group: 'System' },
  { id: 'backend', label: 'Backend', icon: 'database', group: 'System' },
  { id: 'usage', label: 'Usage', icon: 'chartColumn', group: 'System' },
  { id: 'account', label: 'Account', icon: 'people', group: 'System' },
] as const

export type SettingsSection = (typeof SETTINGS_SECTIONS)[number]
export type SettingsSectionId = SettingsSection['id']

const WEB_SECTIONS: ReadonlySet<SettingsSectionId> = new Set<SettingsSectionId>([
  'agent',
  'appearance',
  'branding',
  'channels',
  'usage',
])

export interface SettingsOffer {
  readonly isWeb: boolean
  readonly codeModeAvailable: boolean
  readonly codeModeEnabled: boolean
  /** The organisation has a look of its own, and this person may change it. */
  readonly branding: boolean
  readonly mobileShell: boolean
  /** There is a hosted service to have an account with. */
  readonly account: boolean
  /** There are messengers to connect. */
  readonly connectors: boolean
}

/** The sections that there are here, for this person. */
export const filterSettingsSections = (offer: SettingsOffer): readonly SettingsSection[] =>
  SETTINGS_SECTIONS.filter(({ id }) => {
    if (id === 'branding' && !offer.branding) return false
    if ((id === 'account' || id === 'usage') && !offer.account) return false
    if (id === 'channels' && !offer.connectors) return false
    if (offer.isWeb) return WEB_SECTIONS.has(id) || (id === 'account' && offer.mobileShell)
    if (id === 'codingAgent') return offer.codeModeAvailable
    if (id === 'computers') return offer.codeModeAvailable && offer.codeModeEnabled
    return true
  })

/**
 * Which of them to show. Null is the list, which narrow windows show by itself.
 * @param asked one that is not there, or no longer, leads to the next best
 */
export function shownSection(
  asked: SettingsSectionId | null,
  sections: readonly SettingsSection[],
  isNarrow: boolean,
): SettingsSectionId | null {
  const isListed = (id: SettingsSectionId | null) => sections.some((section) => section.id === id)
  const wanted = asked === 'branding' && !isListed(asked) ? 'appearance' : asked
  if (isListed(wanted)) return wanted
  return isNarrow ? null : (sections[0]?.id ?? null)
}

/** Without the local server, only these can be opened. */
export const worksOffline = (id: SettingsSectionId): boolean =>
  id === 'backend' || id === 'codingAgent'
