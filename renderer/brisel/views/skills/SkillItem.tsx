/*
 * One row of the skill list, with badges, facts, sharing, a switch and a menu. Activating it puts
 * the skill's label into openedSkill. The badges and facts read the sharing state themselves and
 * change form with organisation sharing: with it they show the audience and perhaps an owner's
 * address, without it a plain shared mark and the creator.
 */
import { memo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { Badge, cx, Icon } from '../../../ui'
import type { SkillRecord } from '../../api/skills'
import { ItemActions, ListItem } from '../../components/collection/items'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { relativeTimeAgo } from '../../lib/relative-time'
import { attributionOf } from '../../lib/shared-items'
import { ownerEmailOf } from '../../lib/sharing/sharing-texts'
import { isAlwaysOn, skillCanEdit } from '../../lib/sharing/skill-access'
import { skillSwitchState } from '../../lib/skills'
import { openedSkill } from '../../state/store/opened-skill'
import { skillAudienceSummary } from '../../lib/sharing/skill-audience'
import { ProjectName } from './ProjectName'
import { ShareTrigger } from './sharing/ShareTrigger'
import { hidesOwnerActions, useSkillSharing } from './sharing/skill-sharing'
import { skillMenu } from './skill-actions'
import { SkillSwitch } from './SkillSwitch'
import './skills.css'

interface SkillItemProps {
  /**
   * SkillItem is wrapped in memo, which compares this by identity. A changed skill must come as a
   * new object, or the row keeps showing the old one.
   */
  readonly skill: SkillRecord
}

/**
 * How many characters of the instructions stand in for a missing description.
 */
const BEGINNING = 120

/** A skill in the list. */
export const SkillItem = memo(function SkillItem({ skill }: SkillItemProps) {
  const t = useTexts('library')
  // An empty description falls back to the start of the instructions, then to a dash: 300
  // characters of instructions show their first 120.
  const { label, description, declarative = '' } = skill
  // Read here because hooks cannot be called inside the menu's items callback, which uses it
  // later.
  const sharing = useSkillSharing()
  return (
    <ListItem
      aria-label={label}
      className={cx('skill', !skillSwitchState(skill).isOn && 'is-off')}
      leading={<Icon of="cube" />}
      title={label}
      onActivate={() => openedSkill.set(label)}
      badges={<SkillBadges skill={skill} />}
      description={description || declarative.slice(0, BEGINNING) || '—'}
      meta={
        <>
          <SkillFacts skill={skill} />
          <ItemActions className="skill-tools">
            <ShareTrigger skill={skill} isInRow />
            <SkillSwitch skill={skill} />
          </ItemActions>
        </>
      }
      actions={
        <MoreActionsMenu
          label={t('skills.moreActionsFor', { name: label })}
          items={() => skillMenu(skill, hidesOwnerActions(skill, sharing))}
        />
      }
    />
  )
})

/** Where it is used, and when it last changed. */
function SkillFacts({ skill }: SkillItemProps) {
  // The hook sits here and not in SkillItem, so a render it causes redraws these facts and not the
  // whole row.
  usePassingTime()
  const t = useTexts('library')
  const age = relativeTimeAgo(skill.updatedAt)
  // Shown only without organisation sharing; with it, SkillBadges may name the owner instead.
  const creator = attributionOf(skill)?.createdBy
  const isOrg = useSkillSharing().capabilities.enabled
  return (
    <span className="skill-facts">
      <span className="cut">
        <ProjectName skill={skill} />
      </span>
      {!isOrg && creator && (
        <span className="cut" title={creator}>
          {creator}
        </span>
      )}
      {age && <span>{t('skills.updatedAge', { age })}</span>}
    </span>
  )
}

function SkillBadges({ skill }: SkillItemProps) {
  const t = useTexts('library')
  const p = useTexts('projects')
  const { capabilities, teams, orgName } = useSkillSharing()
  const isOrg = capabilities.enabled
  // Null without organisation sharing, where the simple shared mark takes its place.
  const audience = isOrg ? skillAudienceSummary(skill, { teams: teams.teams, orgName }) : null
  // A personal skill that is merely off gets no badge here; the is-off class on the row shows it
  // instead. The badge for everyone does not depend on isPersonal.
  const { isPersonal, isOn, isOffForEveryone } = skillSwitchState(skill)
  // The owner is named only to those who cannot edit the skill, and only with organisation
  // sharing.
  const sharer = isOrg && !skillCanEdit(skill) ? ownerEmailOf(skill) : null
  return (
    <>
      {isOffForEveryone && <Badge size="sm">{t('skillDetail.disabledForEveryone')}</Badge>}
      {!isPersonal && !isOn && <Badge size="sm">{t('skillDetail.disabled')}</Badge>}
      {!isOrg && skill.shared && <span>{t('share.shared')}</span>}
      {audience && (
        <span className="cut" title={audience}>
          {audience}
        </span>
      )}
      {isOrg && isAlwaysOn(skill) && (
        <Badge size="sm" variant="accent" title={p('messages.orgSharing.alwaysOnBadgeHint')}>
          {p('messages.orgSharing.alwaysOnBadge')}
        </Badge>
      )}
      {sharer && (
        <span className="cut" title={sharer}>
          {t('skills.sharedBy', { email: sharer })}
        </span>
      )}
    </>
  )
}
