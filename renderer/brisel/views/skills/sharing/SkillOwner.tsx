/*
 * Shows the owner of a skill, by email where the record has one and otherwise by a name looked up
 * from the owner's id.
 */
import { textOf } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import type { SkillRecord } from '../../../api/skills'
import { ownerEmailOf } from '../../../lib/sharing/sharing-texts'
import { skillCanEdit } from '../../../lib/sharing/skill-access'
import { usePeopleByIds } from '../../../state/people/names'

interface SkillOwnerProps {
  readonly skill: SkillRecord
}

/** Whose skill it is. */
export function SkillOwner({ skill }: SkillOwnerProps) {
  const t = useTexts('library')
  const email = ownerEmailOf(skill)
  // The lookup has a component of its own because hooks cannot be called conditionally: this way
  // it runs only where the email is missing.
  if (!email) return <NamedOwner id={textOf(skill.owner?.['id'])} />
  return <span title={email}>{skillCanEdit(skill) ? t('skillDetail.you') : email}</span>
}

function NamedOwner({ id }: { readonly id: string }) {
  const t = useTexts('library')
  // With an empty id nobody is asked for, person is undefined, and the text for an unknown owner
  // appears.
  const { people } = usePeopleByIds(id ? [id] : [])
  const [person] = people
  if (person?.pending) return t('recipients.loading')
  if (person?.failed) return t('recipients.personNotLoaded')
  const name = person?.name || person?.email
  return name ? <span title={person?.email ?? name}>{name}</span> : t('skillDetail.unknown')
}
