/*
 * Shows a switch for a preference that the desktop host keeps, and writes each change back to it.
 * The card stays away until the host has answered.
 */
import { useEffect, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { agentLabel } from '../../../state/store/server'
import { SettingsSectionCard, SwitchRow } from '../layout/SettingsSectionCard'

/** Whether the agent may tell its makers that it is used. Kept by the desktop, for this account. */
export function UsageEventsCard() {
  const t = useTexts('settingsTools')
  const agent = useStore(agentLabel)
  // Null means that the setting isn't known, either not yet or because the read failed. The card
  // is then hidden, so no switch shows a guessed position.
  const [isSending, setIsSending] = useState<boolean | null>(null)
  useEffect(() => {
    host.getUsageEventsPref().then(setIsSending, () => setIsSending(null))
  }, [])
  if (isSending === null) return null
  const change = async (next: boolean) => {
    // The switch moves before the host answers. A write that rejects counts as not kept, the same
    // as an answer of false, and the switch goes back.
    setIsSending(next)
    const isKept = await host.setUsageEventsPref(next).catch(() => false)
    if (!isKept) setIsSending(!next)
  }
  return (
    <SettingsSectionCard title={t('browser.usageEventsTitle')}>
      <SwitchRow
        title={t('browser.sendUsageEvents')}
        subtitle={t('browser.usageEventsHelp', { agent })}
        checked={isSending}
        onChange={(next) => void change(next)}
      />
    </SettingsSectionCard>
  )
}
