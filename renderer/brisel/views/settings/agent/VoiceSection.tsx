/*
 * Offers a switch for the spoken voice and, while that is on, a menu to choose which voice. Both
 * read the same stored preference and write straight back to it, without the draft or the save
 * step that the provider settings go through.
 */
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Select } from '../../../../ui'
import {
  VOICES,
  updateVoicePreference,
  useVoicePreference,
} from '../../../lib/settings/voice-preference'
import { agentLabel } from '../../../state/store/server'
import { SettingsRow, SettingsSectionCard, SwitchRow } from '../layout/SettingsSectionCard'

/** Takes effect at once, on this device alone. */
export function VoiceSection() {
  const t = useTexts('settings')
  const agent = useStore(agentLabel)
  // Each control passes on only the field it changes: the switch sends enabled without a voice,
  // and the menu sends a voice without enabled. The accent of a voice completes the key of its
  // description, so a new accent needs a text under voice.accents.
  const { enabled, voice } = useVoicePreference()
  return (
    <SettingsSectionCard title={t('voice.title')}>
      <SwitchRow
        title={t('voice.agentTitle')}
        subtitle={t('voice.agentHelp', { agent })}
        checked={enabled}
        onChange={(isOn) => updateVoicePreference({ enabled: isOn })}
      />
      {enabled && (
        <SettingsRow
          beside
          title={t('voice.voiceTitle')}
          subtitle={t('voice.voiceHelp', { agent })}
        >
          <Select
            minWidth={160}
            menuMinWidth={220}
            ariaLabel={t('voice.voiceTitle')}
            value={voice}
            options={VOICES.map(({ id, label, accent }) => ({
              value: id,
              label,
              description: t(`voice.accents.${accent}`),
            }))}
            onValueChange={(next) => updateVoicePreference({ voice: next })}
          />
        </SettingsRow>
      )}
    </SettingsSectionCard>
  )
}
