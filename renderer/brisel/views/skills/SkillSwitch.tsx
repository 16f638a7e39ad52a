/*
 * Draws one switch for a skill in one of two forms, as skillSwitchState decides. The personal form
 * goes through switchForMe, the other through switchSkill, and each has its own labels and its own
 * reason for being disabled.
 */
import { useTexts } from '../../../lib/i18n'
import { Switch } from '../../../ui'
import type { SkillRecord } from '../../api/skills'
import { hasCapability } from '../../lib/shared-items'
import { isOwnShared, skillSwitchState } from '../../lib/skills'
import { switchForMe, switchSkill } from './switches'

interface SkillSwitchProps {
  readonly skill: SkillRecord
  readonly size?: 'sm' | 'md'
}

/** Whether the agent uses a skill: in the person's tasks, or in those of everyone who has it. */
export function SkillSwitch({ skill, size }: SkillSwitchProps) {
  const t = useTexts('library')
  const { isPersonal, isOn, isOffForEveryone } = skillSwitchState(skill)
  if (isPersonal) {
    // The label names what a click would do, not the present state: a switch that is on offers to
    // turn off.
    const label = t(isOn ? 'skills.switch.offForMe' : 'skills.switch.onForMe')
    return (
      <Switch
        size={size}
        checked={isOn}
        disabled={isOffForEveryone}
        aria-label={label}
        title={isOffForEveryone ? t('skills.switch.disabledForEveryoneHint') : label}
        onCheckedChange={(next) => void switchForMe(skill, next)}
      />
    )
  }
  // Without this right the switch still shows its state, but is disabled and its tooltip says why.
  const canDisable = hasCapability(skill, 'canDisable')
  const label = t(isOn ? 'skills.switch.off' : 'skills.switch.on')
  // The hint for an own shared skill has the plain label worked into it, so the action is still
  // named.
  const hint = isOwnShared(skill) ? t('skills.switch.ownSharedHint', { label }) : label
  return (
    <Switch
      size={size}
      checked={isOn}
      disabled={!canDisable}
      aria-label={label}
      title={canDisable ? hint : t('skills.switch.noPermission')}
      onCheckedChange={(next) => void switchSkill(skill, next)}
    />
  )
}
