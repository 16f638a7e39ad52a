/** The sections of the settings, in the order in which they are listed. */
export const SETTINGS_SECTIONS = [
  { id: 'agent', label: 'Agent', icon: 'robot', group: 'General' },
  { id: 'codingAgent', label: 'Coding agent', icon: 'code', group: 'Code' },
  { id: 'computers', label: 'Computers', icon: 'computer', group: 'Code' },
  { id: 'appearance', label: 'Appearance', icon: 'palette', group: 'App' },
  { id: 'branding', label: 'Branding', icon: 'building', group: 'App' },
  { id: 'desktop', label: 'Desktop', icon: 'computer', group: 'App' },
  { id: 'channels', label: 'Channels', icon: 'chats', group: 'App' },
  { id: 'updates', label: 'Updates', icon: 'refresh', group: 'System' },
  { id: 'backend', label: 'Backend', icon: 'database', group: 'System' },
  { id: 'usage', label: 'Usage', icon: 'chartColumn', group: 'System' },
  { id: 'account', label: 'Account', icon: 'people', group: 'System' },
] as const

export type SettingsSectionId = (typeof SETTINGS_SECTIONS)[number]['id']
