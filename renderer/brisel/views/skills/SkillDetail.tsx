/*
 * The page of one skill: a header with actions, a list of facts, notes and the instructions as
 * markdown. What may be done follows from hidesOwnerActions and the skill's capabilities, and how
 * sharing is shown depends on whether organisation sharing is enabled. The page leaves by setting
 * openedSkill to null, the same store value that a list row sets to open it.
 */
import type { ReactNode } from 'react'
import { currentUiLocale, useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { Badge, Button, Icon } from '../../../ui'
import type { SkillRecord } from '../../api/skills'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { MarkdownContent } from '../../components/markdown/MarkdownContent'
import { visibleText } from '../../lib/hidden-characters'
import { relativeTimeAgo, timeOf } from '../../lib/relative-time'
import { hasCapability } from '../../lib/shared-items'
import { isAlwaysOn } from '../../lib/sharing/skill-access'
import { skillSwitchState } from '../../lib/skills'
import { openedSkill } from '../../state/store/opened-skill'
import { ProjectName } from './ProjectName'
import { SharedWith } from './SharedWith'
import { ShareTrigger } from './sharing/ShareTrigger'
import { hidesOwnerActions, useSkillSharing } from './sharing/skill-sharing'
import { SkillOwner } from './sharing/SkillOwner'
import { SkillRecipients } from './sharing/SkillRecipients'
import { skillMenu, writeSkill } from './skill-actions'
import { SkillNotes } from './SkillNotes'
import { SkillSwitch } from './SkillSwitch'
import '../../components/collection/collection.css'
import './skills.css'

interface SkillDetailProps {
  readonly skill: SkillRecord
}

/** All about one skill. */
export function SkillDetail({ skill }: SkillDetailProps) {
  const t = useTexts('library')
  // The default keeps trim below from failing on a skill without instructions. Text of nothing but
  // spaces counts as none as well.
  const { label, declarative = '' } = skill
  const isOthers = hidesOwnerActions(skill, useSkillSharing())
  // Both must agree: the capability alone is not enough when the owner's actions are hidden from
  // this user.
  const canEdit = !isOthers && hasCapability(skill, 'canEdit')
  // isOn decides whether the badge appears; isOffForEveryone only chooses its words.
  const { isOn, isOffForEveryone } = skillSwitchState(skill)
  return (
    <CollectionPage name={`skill ${label}`}>
      <CollectionHeader
        crumbs={[{ label: t('skills.title'), onClick: () => openedSkill.set(null) }]}
        current={label}
        title={
          <>
            {label}
            {!isOn && (
              <Badge className="skill-off">
                {t(isOffForEveryone ? 'skillDetail.disabledForEveryone' : 'skillDetail.disabled')}
              </Badge>
            )}
          </>
        }
        subtitle={skill.description}
        actions={<Actions skill={skill} canEdit={canEdit} />}
      />
      <Details skill={skill} />
      <SkillNotes skill={skill} />
      <section className="skill-instructions">
        <h2>{t('skillDetail.instructions')}</h2>
        {declarative.trim() ? (
          <MarkdownContent id={`skill-${label}`} text={visibleText(declarative)} />
        ) : (
          <>
            <p>{t('skillDetail.noInstructions')}</p>
            {canEdit && (
              <Button size="sm" onClick={() => writeSkill(skill)}>
                <Icon of="edit" size={14} />
                {t('skillDetail.addInstructions')}
              </Button>
            )}
          </>
        )}
      </section>
    </CollectionPage>
  )
}

interface ActionsProps extends SkillDetailProps {
  /**
   * Worked out once in SkillDetail and passed down, so the edit button up here and the one for
   * adding instructions appear under the same rule.
   */
  readonly canEdit: boolean
}

function Actions({ skill, canEdit }: ActionsProps) {
  const t = useTexts('library')
  // Needed only for the menu, whose items are built when the menu calls for them and not at each
  // render.
  const isOthers = hidesOwnerActions(skill, useSkillSharing())
  const { label: name } = skill
  return (
    <fieldset className="skill-actions" aria-label={t('skillDetail.actions')}>
      <ShareTrigger skill={skill} />
      {canEdit && (
        <Button
          aria-label={t('skills.editNamed', { name })}
          title={t('skills.menu.edit')}
          onClick={() => writeSkill(skill)}
        >
          <Icon of="edit" size={14} />
          {t('skills.menu.edit')}
        </Button>
      )}
      <SkillSwitch skill={skill} />
      <MoreActionsMenu
        label={t('skills.moreActionsFor', { name })}
        items={() => skillMenu(skill, isOthers)}
      />
    </fieldset>
  )
}

interface Fact {
  /** Null for what says everything itself. */
  readonly name: string | null
  /**
   * A node and not just a string, so that a row can hold a control such as the sharing select.
   */
  readonly value: ReactNode
}

function Details({ skill }: SkillDetailProps) {
  // The age is worked out during render, so it moves on only when this component renders again.
  usePassingTime()
  const t = useTexts('library')
  const p = useTexts('projects')
  const isOrg = useSkillSharing().capabilities.enabled
  const { isBuiltin, owner, updatedAt } = skill
  // Null leaves out the whole row for the last change. fullTime sits behind the same test and is
  // not called then.
  const age = relativeTimeAgo(updatedAt)
  // With organisation sharing, every skill that is not built in gets the row. Without it, the row
  // needs the right to share or a skill already shared: a shared skill the user may not share
  // still gets it, and SharedWith then shows plain text.
  const isSharable = isOrg ? !isBuiltin : hasCapability(skill, 'canShare') || skill.shared === true
  // Facts that do not apply stay in the array as false, so positions never shift. Rows without a
  // name rely on this, since their position is their React key: the built-in row is at 3 whether
  // or not the rows before it are drawn. Named rows use their name, which must therefore be
  // unique.
  const facts: readonly (Fact | false)[] = [
    { name: t('skillDetail.project'), value: <ProjectName skill={skill} /> },
    isSharable && {
      name: t('recipients.sharedWith'),
      value: isOrg ? <SkillRecipients skill={skill} /> : <SharedWith skill={skill} />,
    },
    isOrg &&
      isAlwaysOn(skill) && {
        name: null,
        value: (
          <span
            className="status-dot"
            data-tone="accent"
            title={p('messages.orgSharing.alwaysOnBadgeHint')}
          >
            {p('messages.orgSharing.alwaysOnBadge')}
          </span>
        ),
      },
    isBuiltin === true && { name: null, value: t('skillDetail.builtIn') },
    isOrg &&
      !isBuiltin &&
      owner !== undefined && { name: t('skillDetail.owner'), value: <SkillOwner skill={skill} /> },
    age !== null && {
      name: t('skillDetail.updated'),
      value: <span title={fullTime(updatedAt)}>{age}</span>,
    },
  ]
  // A false entry gives false again in the map, which React draws as nothing.
  return (
    <dl className="skill-details" aria-label={t('skillDetail.details')}>
      {facts.map(
        (fact, at) =>
          fact && (
            <div key={fact.name ?? at}>
              <dt>{fact.name}</dt>
              <dd>{fact.value}</dd>
            </div>
          ),
      )}
    </dl>
  )
}

/**
 * Needs a time that can be read, because Intl.DateTimeFormat throws a RangeError on an invalid
 * one. The caller sees to this by asking for the age first.
 */
const fullTime = (time: string | undefined): string =>
  new Intl.DateTimeFormat(currentUiLocale(), { dateStyle: 'medium', timeStyle: 'short' }).format(
    timeOf(time),
  )
