/*
 * Renders the lines that tell somebody where a skill comes from and why it is read-only here.
 * SkillNotes asks the sharing context whether an organisation is enabled and draws either the
 * organisation's note alone, or the attribution followed by the plain note. Both notes run through
 * their cases from top to bottom, and the first that fits decides the words.
 */
import { useTexts } from '../../../lib/i18n'
import type { SkillRecord } from '../../api/skills'
import { ResourceAttribution } from '../../components/collection/ResourceAttribution'
import { hasCapability } from '../../lib/shared-items'
import { ownerEmailOf } from '../../lib/sharing/sharing-texts'
import { isAlwaysOn, skillCanEdit, skillSection } from '../../lib/sharing/skill-access'
import { isOwnShared } from '../../lib/skills'
import { useSkillSharing } from './sharing/skill-sharing'
import './skills.css'

interface SkillNotesProps {
  readonly skill: SkillRecord
}

/** Whose work it is, and why it cannot be changed here. */
export function SkillNotes({ skill }: SkillNotesProps) {
  const isOrg = useSkillSharing().capabilities.enabled
  return (
    <div className="skill-notes">
      {isOrg ? (
        <OrganizationNote skill={skill} />
      ) : (
        <>
          <ResourceAttribution resource={skill} />
          <OwnNote skill={skill} />
        </>
      )}
    </div>
  )
}

function OwnNote({ skill }: SkillNotesProps) {
  const t = useTexts('library')
  // This comes before the edit check, so the note shows even to somebody who can edit the skill.
  if (isOwnShared(skill)) return <p>{t('skillModal.ownSharedChangeNote')}</p>
  if (hasCapability(skill, 'canEdit')) return null
  if (skill.isBuiltin) return <p>{t('skills.readOnly.builtin')}</p>
  return <p>{t(skill.shared ? 'skills.sharedSkillNote' : 'skills.readOnly.other')}</p>
}

function OrganizationNote({ skill }: SkillNotesProps) {
  const t = useTexts('library')
  const p = useTexts('projects')
  const { capabilities } = useSkillSharing()
  // A built-in skill has no line in this branch, whereas OwnNote gives it one.
  if (skillCanEdit(skill) || skill.isBuiltin) return null
  const section = skillSection(skill)
  const email = ownerEmailOf(skill)
  // Being always on is only mentioned for the 'team' and 'org' sections. An always-on skill in
  // 'shared_with_me' gets the read-only note instead.
  const isStandard = (section === 'team' || section === 'org') && isAlwaysOn(skill)
  return (
    <p>
      {email && t('skills.sharedByPrefix', { email })}
      {isStandard
        ? t('skills.sharing.alwaysOnDetail')
        : section === 'org' && !capabilities.permissionsKnown
          ? p('messages.orgSharing.verdileUnreachableEdit')
          : t('skills.sharing.readOnlyOrgNote')}
    </p>
  )
}
