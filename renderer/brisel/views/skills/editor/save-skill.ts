import { sharedTranslator } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import type { SkillRecord } from '../../../api/skills'
import { saveSkillAndRefresh, shareSkillAndRefresh } from '../../../components/chat/skill-catalogue'
import type { SkillSharing } from '../../../components/skills/SkillSharingSelect'
import { hasCapability } from '../../../lib/shared-items'
import { skillProject } from '../../../lib/skills'
import { notify } from '../../../state/store/notices'

export interface SkillForm {
  readonly label: string
  readonly description: string
  /** The instructions. */
  readonly declarative: string
  /** The name of the one project that it is for. Empty for all. */
  readonly project: string
  readonly sharing: SkillSharing
}

export const draftOf = (skill: SkillRecord | null): SkillForm => ({
  label: skill?.label ?? '',
  description: skill?.description ?? '',
  declarative: skill?.declarative ?? '',
  project: skill ? skillProject(skill) : '',
  sharing: skill?.shared ? 'everyone' : 'private',
})

export const isSameForm = (one: SkillForm, other: SkillForm): boolean =>
  JSON.stringify(one) === JSON.stringify(other)

interface Saving {
  readonly skill: SkillRecord | null
  readonly offersSharing: boolean
}

/** Answers whether it is saved. What went wrong is told, and the form stays. */
export async function saveSkillForm(form: SkillForm, saving: Saving): Promise<boolean> {
  const t = sharedTranslator('library')
  const { skill } = saving
  const fail = (title: string) => {
    notify({ type: 'danger', title })
    return false
  }
  if (skill && !hasCapability(skill, 'canEdit')) return fail(t('skillModal.noEditPermission'))
  const label = skill?.label ?? form.label.trim()
  try {
    const sharing = await save({ ...form, label }, saving)
    notify({ type: 'success', title: t(SAVED[sharing], { name: label }) })
    return true
  } catch (error) {
    return fail(messageOf(error) || t('skillCard.saveFailed'))
  }
}

const SAVED = {
  shared: 'skills.toast.savedSharedEveryone',
  stopped: 'skills.toast.savedStoppedSharing',
  unchanged: 'skills.toast.saved',
} as const

/** Answers what became of who has it. */
async function save(form: SkillForm, { skill, offersSharing }: Saving) {
  const { label, description, declarative, project, sharing } = form
  const isShared = sharing === 'everyone'
  const body = { label, description, declarative, projects: project ? [project] : [] }
  if (!skill) {
    await saveSkillAndRefresh(offersSharing ? { ...body, shared: isShared } : body)
    return offersSharing && isShared ? 'shared' : 'unchanged'
  }
  await saveSkillAndRefresh(body, true)
  if (!offersSharing || isShared === (skill.shared === true)) return 'unchanged'
  await shareSkillAndRefresh(label, isShared)
  return isShared ? 'shared' : 'stopped'
}
