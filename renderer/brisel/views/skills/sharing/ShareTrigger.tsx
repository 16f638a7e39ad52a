/*
 * Draws the button that shows whether a skill is shared and hands it to SkillSharePopover as its
 * trigger. The settings from useSkillSharing first decide whether anything is drawn at all; their
 * teams and organisation name then go into skillShareState, and its result picks the icon, the
 * label and the tooltip.
 */
import { useTexts } from '../../../../lib/i18n'
import { Button, Icon } from '../../../../ui'
import type { SkillRecord } from '../../../api/skills'
import { shareKindIcon } from '../../../components/common/share-kind'
import { skillShareState } from '../../../lib/sharing/share-state'
import { canOpenShare, useSkillSharing } from './skill-sharing'
import { SkillSharePopover } from './SkillSharePopover'

interface ShareTriggerProps {
  readonly skill: SkillRecord
  /** A small one, in a list. */
  readonly isInRow?: boolean
}

/** Says whether others use a skill, and opens what changes that. */
export function ShareTrigger({ skill, isInRow = false }: ShareTriggerProps) {
  const t = useTexts('library')
  const sharing = useSkillSharing()
  if (!canOpenShare(skill, sharing)) return null
  const state = skillShareState(skill, {
    teams: sharing.teams.teams,
    orgName: sharing.orgName,
  })
  const name = { name: skill.label }
  const icon = <Icon of={shareKindIcon(state.kind)} size={14} />
  const label = state.shared ? t('skills.sharedAriaLabel', name) : t('share.shareNamed', name)
  const trigger = isInRow ? (
    <Button variant="subtle" size="xs" className="on-hover" icon={!state.shared} aria-label={label}>
      {icon}
      {state.shared && t('share.shared')}
    </Button>
  ) : (
    <Button aria-label={label}>
      {icon}
      {t(state.shared ? 'share.shared' : 'share.share')}
    </Button>
  )
  // An unshared skill in a row shows a bare icon, so the tooltip has to name the action. In the
  // other cases the button carries text, and the tooltip is free for the hint of the state.
  const tooltip = state.shared || !isInRow ? state.hint : t('share.share')
  return <SkillSharePopover skill={skill} trigger={trigger} tooltip={tooltip} />
}
