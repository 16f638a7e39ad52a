import { createPart, type Part } from '../../../lib/part'
import type { SettingsSectionId } from '../../lib/settings/sections'

/** What each section shows. A new one is a file and a line here. */
export const SECTION_PARTS: Readonly<Record<SettingsSectionId, Part<object>>> = {
  agent: createPart(async () => (await import('./agent/AgentSettingsPanel')).AgentSettingsPanel),
  codingAgent: createPart(
    async () => (await import('./code/CodingAgentSection')).CodingAgentSection,
  ),
  computers: createPart(async () => (await import('./code/ComputersSection')).ComputersSection),
  appearance: createPart(async () => (await import('./look/AppearanceSection')).AppearanceSection),
  branding: createPart(async () => (await import('./branding/BrandingEditor')).BrandingEditor),
  desktop: createPart(async () => (await import('./look/DesktopSection')).DesktopSection),
  channels: createPart(async () => (await import('./channels/ChannelsPage')).ChannelsPage),
  updates: createPart(async () => (await import('./system/UpdatesCard')).UpdatesCard),
  backend: createPart(async () => (await import('./system/ServerStatusCard')).ServerStatusCard),
  usage: createPart(async () => (await import('./system/UsageSettings')).UsageSettings),
  account: createPart(async () => (await import('./system/AccountCard')).AccountCard),
}

// Most people come for their models: these load with the dialog itself.
void SECTION_PARTS.agent.load()
