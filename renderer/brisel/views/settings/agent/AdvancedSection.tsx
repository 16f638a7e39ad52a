/*
 * Draws the collapsible card with the limits of a task and the switches for small decisions. One
 * selector reads the draft and works out which rows exist and what they show; the rows write back
 * through setSetting, which changes the draft and so what the selector gives next. A setting that
 * is undefined means that its row has no place here, which is something else than a setting that
 * is false.
 */
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import {
  classifyToggleState,
  roleProvider,
  showsTavikDecisions,
} from '../../../lib/settings/provider-roles'
import { agentLabel } from '../../../state/store/server'
import { setSetting, useDrafted } from '../draft/settings-draft'
import { SettingsRow, SettingsSectionCard, SwitchRow } from '../layout/SettingsSectionCard'
import { BudgetField } from './BudgetField'

/** Limits, and who makes small decisions. Each is there only if the server knows of it. */
export function AdvancedSection() {
  const t = useTexts('settings')
  const agent = useStore(agentLabel)
  // Presence and state are kept apart. With limitsEnabled undefined, limitsSwitch is false and no
  // switch appears, yet areLimitsOn is true; with false the switch appears and is off. The
  // decisions switch likewise counts as on unless its setting is exactly false.
  const shown = useDrafted((drafted) => {
    // The decision rows depend on who does the coding, so a change of that provider in the draft
    // can add or remove them before anything is saved.
    const coder = roleProvider(drafted, 'coding')
    return {
      limits: drafted.maxToolRounds !== undefined && drafted.maxContinuations !== undefined,
      limitsSwitch: drafted.limitsEnabled !== undefined,
      areLimitsOn: drafted.limitsEnabled !== false,
      tokens: drafted.maxTurnTokens !== undefined,
      decisions: showsTavikDecisions(drafted.routing, coder),
      decides: drafted.tavikDecisionsEnabled !== false,
      classify: classifyToggleState(drafted, coder),
    }
  })
  const { classify } = shown
  // The limits switch and the token row aren't asked about here, since both are drawn only
  // together with the limits. If maxToolRounds is there but maxContinuations isn't, limits is
  // false and all four of these rows are gone. Without this return an empty card would remain.
  if (!shown.limits && !shown.decisions && !classify.shown) return null
  return (
    <SettingsSectionCard collapsible defaultCollapsed title={t('advanced.title')}>
      {shown.limits && shown.limitsSwitch && (
        <SwitchRow
          title={t('advanced.limits.title')}
          subtitle={t(
            shown.areLimitsOn ? 'advanced.limits.subtitleOn' : 'advanced.limits.subtitleOff',
            { agent },
          )}
          checked={shown.areLimitsOn}
          onChange={(isOn) => setSetting('limitsEnabled', isOn)}
        />
      )}
      {shown.limits && (
        <>
          <SettingsRow
            title={t('advanced.maxSteps.title')}
            subtitle={t('advanced.maxSteps.subtitle', { agent })}
          >
            <BudgetField name="maxToolRounds" label={t('advanced.maxSteps.title')} />
          </SettingsRow>
          <SettingsRow
            title={t('advanced.maxContinuations.title')}
            subtitle={t('advanced.maxContinuations.subtitle', { agent })}
          >
            <BudgetField name="maxContinuations" label={t('advanced.maxContinuations.title')} />
          </SettingsRow>
        </>
      )}
      {shown.limits && shown.tokens && (
        <SettingsRow
          title={t('advanced.maxTokens.title')}
          subtitle={t('advanced.maxTokens.subtitle', { agent })}
        >
          <BudgetField
            name="maxTurnTokens"
            label={t('advanced.maxTokens.title')}
            noLimitLabel={t('advanced.maxTokens.noLimit')}
          />
        </SettingsRow>
      )}
      {shown.decisions && (
        <SwitchRow
          title={t('advanced.tavik.title')}
          subtitle={t('advanced.tavik.subtitle', { agent })}
          checked={shown.decides}
          onChange={(isOn) => setSetting('tavikDecisionsEnabled', isOn)}
        />
      )}
      {classify.shown && (
        <SwitchRow
          title={t('advanced.tavikClassify.title')}
          subtitle={
            classify.available
              ? t('advanced.tavikClassify.subtitle', { agent })
              : t('advanced.tavikClassify.unavailable')
          }
          checked={classify.checked}
          disabled={!classify.available}
          onChange={(isOn) => setSetting('tavikClassifyEnabled', isOn)}
        />
      )}
    </SettingsSectionCard>
  )
}
