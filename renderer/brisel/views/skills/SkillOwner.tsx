/*
 * Shows the owner's address with itself as tooltip, swaps the visible text for "you" when the
 * person can edit the skill, and falls back to the unknown text when there is no address.
 */
import { useTexts } from '../../../lib/i18n'
import type { SkillRecord } from '../../api/skills'
import { ownerEmailOf } from '../../lib/sharing/sharing-texts'
import { skillCanEdit } from '../../lib/sharing/skill-access'

/** Whose skill it is. */
export function SkillOwner({ skill }: { readonly skill: SkillRecord }) {
  const t = useTexts('library')
  const email = ownerEmailOf(skill)
  if (!email) return t('skillDetail.unknown')
  return <span title={email}>{skillCanEdit(skill) ? t('skillDetail.you') : email}</span>
}
