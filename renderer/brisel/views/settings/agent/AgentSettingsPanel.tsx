import { HOSTED_PROVIDER } from '../../../../../shared/hosted/hosted-provider'
import { useEffect, useState } from 'react'
import { useStore } from '../../../../lib/store'
import { useOrgMode } from '../../../lib/feature-flags'
import { configuredProviders } from '../../../lib/settings/provider-entries'
import { roleProvider } from '../../../lib/settings/provider-roles'
import { isSsoConnected } from '../../../state/account/sso'
import { settings } from '../../../state/data/settings'
import { BrowserSection } from '../browser/BrowserSection'
import { UsageEventsCard } from '../browser/UsageEventsCard'
import { useDrafted } from '../draft/settings-draft'
import { SettingsSaveBar } from '../layout/SettingsSaveBar'
import { SettingsSaveFooter } from '../layout/SettingsSaveFooter'
import { AdvancedSection } from './AdvancedSection'
import { MemorySection } from './MemorySection'
import { ModelRoleRows } from './ModelRoleRows'
import { ProvidersSection } from './ProvidersSection'
import { VoiceSection } from './VoiceSection'

/** Which models work for the person, what they remember, and how far they go. */
export function AgentSettingsPanel() {
  const isOrganization = useOrgMode()
  const isHosted = useDrafted((drafted) => roleProvider(drafted, 'planning') === HOSTED_PROVIDER)
  // What is missing comes first. It stays there until it is saved: nothing moves under a first key.
  const hasKey = configuredProviders(useStore(settings)).length > 0
  const isSignedIn = useStore(isSsoConnected)
  const isRestDue = useIsSeen()
  const cards = [
    !isOrganization && <ProvidersSection key="providers" />,
    <ModelRoleRows key="roles" />,
  ]
  return (
    <SettingsSaveFooter footer={<SettingsSaveBar />}>
      {hasKey || isSignedIn ? cards.reverse() : cards}
      {isRestDue && (
        <>
          <MemorySection />
          <BrowserSection />
          <UsageEventsCard />
          {isHosted && <VoiceSection />}
          <AdvancedSection />
        </>
      )}
    </SettingsSaveFooter>
  )
}

/** What lies below the dialog's edge can wait until the rest stands on the screen. */
function useIsSeen(): boolean {
  const [isSeen, setIsSeen] = useState(false)
  useEffect(() => {
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setIsSeen(true))
    })
    return () => cancelAnimationFrame(frame)
  }, [])
  return isSeen
}
