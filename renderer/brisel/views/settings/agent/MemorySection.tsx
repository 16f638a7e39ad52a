/*
 * Draws the memory card: a choice of mode and up to three switches. Two questions are kept apart
 * for each switch: isFollowed on the draft decides whether it appears, and the setting's value
 * decides how it stands. Each change goes through setSetting into the draft and comes back through
 * the hooks.
 */
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { SegmentedControl } from '../../../../ui'
import { isFollowed } from '../../../lib/settings/settings-model'
import { agentLabel } from '../../../state/store/server'
import { setSetting, useDrafted, useSetting } from '../draft/settings-draft'
import { SettingsRow, SettingsSectionCard, SwitchRow } from '../layout/SettingsSectionCard'

/**
 * The order here is the order of the segments. The names also form the text keys, so each needs a
 * label and a hint in the texts.
 */
const MODES = ['autopilot', 'copilot', 'off'] as const

/** What the agent keeps, and how it works by itself. */
export function MemorySection() {
  const t = useTexts('settings')
  const agent = useStore(agentLabel)
  // A missing or unknown mode shows as autopilot, but nothing is written for that. The draft
  // changes only when somebody picks a segment.
  const mode = useSetting('memoryMode')
  const offered = useDrafted((drafted) => ({
    episodic: isFollowed(drafted, 'episodicMemory'),
    dashboards: isFollowed(drafted, 'proactiveDashboards'),
    actFirst: isFollowed(drafted, 'actFirst'),
  }))
  // A missing value means something different for each switch: episodic memory and acting first
  // are on unless they are false, dashboards are off unless they are true. With all three
  // undefined the card shows on, off, on. The hooks run also for switches that aren't offered,
  // since React needs the same hooks in each render.
  const shown = {
    episodic: useSetting('episodicMemory') !== false,
    dashboards: useSetting('proactiveDashboards') === true,
    actFirst: useSetting('actFirst') !== false,
  }
  return (
    <SettingsSectionCard title={t('memory.title')}>
      <SettingsRow
        beside
        title={t('memory.mode.title')}
        subtitle={t('memory.mode.subtitle', { agent })}
      >
        <SegmentedControl
          aria-label={t('memory.mode.ariaLabel')}
          value={MODES.find((known) => known === mode) ?? 'autopilot'}
          onValueChange={(next) => setSetting('memoryMode', next)}
          options={MODES.map((value) => ({
            value,
            label: t(`memory.mode.${value}`),
            tooltip:
              value === 'off' ? t('memory.mode.offHint') : t(`memory.mode.${value}Hint`, { agent }),
          }))}
        />
      </SettingsRow>
      {offered.episodic && (
        <SwitchRow
          title={t('memory.episodic.title')}
          subtitle={t('memory.episodic.subtitle')}
          checked={shown.episodic}
          onChange={(isOn) => setSetting('episodicMemory', isOn)}
        />
      )}
      {offered.dashboards && (
        <SwitchRow
          title={t('memory.dashboards.title')}
          subtitle={t('memory.dashboards.subtitle')}
          checked={shown.dashboards}
          onChange={(isOn) => setSetting('proactiveDashboards', isOn)}
        />
      )}
      {offered.actFirst && (
        <SwitchRow
          title={t('memory.actFirst.title')}
          subtitle={t('memory.actFirst.subtitle')}
          checked={shown.actFirst}
          onChange={(isOn) => setSetting('actFirst', isOn)}
        />
      )}
    </SettingsSectionCard>
  )
}
