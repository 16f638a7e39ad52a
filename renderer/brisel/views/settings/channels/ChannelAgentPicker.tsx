/*
 * Shows the agents to choose from and saves the choice for all channels. The loaded answer and the
 * answer to a save pass through the same reader, so a save can replace the loaded value without a
 * second fetch.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { asRecord } from '../../../../../shared/json'
import { SegmentedControl } from '../../../../ui'
import { fetchChannelAgent, setChannelAgent } from '../../../api/channels'
import { useLoad } from '../../../components/common/use-load'
import { shaped } from '../../../lib/records'
import { SettingsRow } from '../layout/SettingsSectionCard'
import '../layout/layout.css'

/**
 * Picks out the three fields used here, with the server's own names. Each may be absent, which is
 * why the code below gives fallbacks.
 */
const read = (answer: unknown) =>
  shaped(asRecord(answer), {
    harness: 'text',
    options: 'texts',
    reset_conversations: 'number',
  })

/** Which agent answers in all channels. */
export function ChannelAgentPicker() {
  const t = useTexts('settingsTools')
  const {
    value: agent,
    isLoading,
    replace,
  } = useLoad('agent', '', async () => read(await fetchChannelAgent()))
  const [isSaving, setIsSaving] = useState(false)
  const [notice, setNotice] = useState('')
  // With nothing loaded the options are empty. The row then shows while the load runs and
  // disappears if it ends without any options.
  const { harness = '', options = [] } = agent ?? {}
  // Its place is kept while it is read.
  if (options.length === 0 && !isLoading) return null
  const choose = async (next: string) => {
    setIsSaving(true)
    setNotice('')
    try {
      const saved = read(await setChannelAgent(next))
      // The control shows the loaded value, so it moves to the new agent only here. After a failed
      // save it still shows the old one.
      replace(saved)
      // The server tells how many conversations the change reset. With 3 the notice names the
      // count; with 0 or no number it only says that the agent was saved.
      const count = saved.reset_conversations ?? 0
      const name = saved.harness ?? next
      setNotice(
        count > 0
          ? t('channels.agent.savedReset', { count, agent: name })
          : t('channels.agent.saved', { agent: name }),
      )
    } catch (error) {
      setNotice(messageOf(error, t('channels.agent.changeFailed')))
    }
    // Reached after success and failure alike, since the catch doesn't throw again.
    setIsSaving(false)
  }
  return (
    <SettingsRow
      beside
      title={t('channels.agent.label')}
      subtitle={t('channels.agent.hint')}
      notice={<output className="setting-note">{notice}</output>}
    >
      <SegmentedControl
        aria-label={t('channels.agent.label')}
        value={harness}
        disabled={isSaving}
        onValueChange={(next) => void choose(next)}
        options={options.map((option) => ({ value: option, label: option }))}
      />
    </SettingsRow>
  )
}
