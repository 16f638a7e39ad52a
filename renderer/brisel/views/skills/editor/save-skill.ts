/*
 * Saves the skill form and reports the outcome as a SaveResult instead of throwing. saveSkillForm
 * joins the form with the newest version of the skill, stores the texts and the project, and then
 * deals with who has it, in the way that the offer allows. An organisation's audience is a
 * separate request, made by shareSavedSkill after the skill is stored, so that it can fail and be
 * tried again alone. Successes and refusals are told in toasts here; an 'unshared' result is left
 * for the dialog to show.
 */
import { sharedTranslator } from '../../../../lib/i18n'
import { mergeFields } from '../../../../lib/merge-changes'
import { messageOf } from '../../../../lib/message-of'
import { fetchSkills, type SkillRecord } from '../../../api/skills'
import {
  saveSkillAndRefresh,
  setSkillAccessAndRefresh,
  shareSkillAndRefresh,
} from '../../../state/data/skill-catalogue'
import type { SkillSharing } from '../../../components/skills/SkillSharingSelect'
import { hasCapability } from '../../../lib/shared-items'
import {
  isPrivateSkillAccess,
  sameSkillAccess,
  skillAccessOf,
  skillAccessPayload,
  type SkillAccess,
} from '../../../lib/sharing/skill-access'
import { skillProject } from '../../../lib/skills'
import { notify } from '../../../state/store/toasts'

export interface SkillForm {
  readonly label: string
  readonly description: string
  /** The instructions. */
  readonly declarative: string
  /** The name of the one project that it is for. Empty for all. */
  readonly project: string
  /** Where there is no organisation. */
  readonly sharing: SkillSharing
  /** Where an organisation shares. */
  readonly access: SkillAccess
}

/** What two people wrote here is joined. */
export const WRITTEN_FIELDS = [
  'description',
  'declarative',
] as const satisfies readonly (keyof SkillForm)[]

/**
 * Without a skill this gives an empty form that is private. It also serves onNewest, which turns
 * two skill records into forms so that they can be compared with the written one.
 */
export const draftOf = (skill: SkillRecord | null): SkillForm => ({
  label: skill?.label ?? '',
  description: skill?.description ?? '',
  declarative: skill?.declarative ?? '',
  project: skill ? skillProject(skill) : '',
  sharing: skill?.shared ? 'everyone' : 'private',
  access: skillAccessOf(skill ?? {}),
})

/** What the person may choose of who has it. */
export type SharingOffer = 'audience' | 'everyone' | 'nothing'

interface Saving {
  readonly skill: SkillRecord | null
  readonly offers: SharingOffer
}

export type SaveResult =
  | { readonly kind: 'saved' }
  /** Nothing was saved, and the person knows why. */
  | { readonly kind: 'refused' }
  /** The skill is saved, and its audience is not. */
  | { readonly kind: 'unshared'; readonly id: string; readonly reason: string }

/**
 * Asked for at each use and not once at load, so the texts follow the translator of the moment.
 */
const texts = () => sharedTranslator('library')

function refuse(title: string): SaveResult {
  notify({ type: 'danger', title })
  return { kind: 'refused' }
}

function succeed(key: (typeof SAVED)[keyof typeof SAVED], name: string): SaveResult {
  notify({ type: 'success', title: texts()(key, { name }) })
  return { kind: 'saved' }
}

const SAVED = {
  createdShared: 'skills.toast.createdShared',
  audience: 'skills.toast.savedUpdatedSharing',
  shared: 'skills.toast.savedSharedEveryone',
  stopped: 'skills.toast.savedStoppedSharing',
  unchanged: 'skills.toast.saved',
} as const

export async function saveSkillForm(form: SkillForm, saving: Saving): Promise<SaveResult> {
  const { offers } = saving
  const t = texts()
  // Checked on the record that was opened, before any request. A new skill passes, as there is
  // nothing yet to lack the right for.
  if (saving.skill && !hasCapability(saving.skill, 'canEdit')) {
    return refuse(t('skillModal.noEditPermission'))
  }
  try {
    // From here on skill is the newest version, not the one that was opened, so the comparisons
    // below are made against what the server has now.
    const { skill, written } = await onNewest(saving.skill, form)
    const label = skill?.label ?? written.label.trim()
    const { description, declarative, project, sharing, access } = written
    const isShared = sharing === 'everyone'
    // The form knows one project name, while the skill carries a list. If the name is unchanged,
    // the skill's own list is sent back as it is; otherwise 'Bakery' becomes ['Bakery'], and an
    // empty name becomes [].
    const isAsItWas = skill !== null && project === skillProject(skill)
    const projects = isAsItWas ? skill.projects : project ? [project] : []
    const body = { label, description, declarative, projects: projects ?? [] }
    // A new skill can carry its shared flag in the request that creates it. An existing one needs
    // a request of its own, further down.
    const isNewlyShared = !skill && offers === 'everyone'
    const sent = isNewlyShared ? { ...body, shared: isShared } : body
    const saved = await saveSkillAndRefresh(sent, skill !== null)
    // This has to follow the save, because a new skill has no id before it. An unchanged audience
    // makes no request.
    if (offers === 'audience' && isOtherAudience(skill, access)) {
      // The first of these that is not empty names the skill in the sharing request. For a new
      // 'Bake' whose answer has the slug 'bake', that is 'bake'.
      const id = skill?.slug || saved.slug || saved.label || label
      // A failure in here comes back as 'unshared' and does not reach the catch below, which would
      // wrongly call a stored skill refused.
      return await shareSavedSkill({ id, label, access, isNew: !skill })
    }
    // A missing shared flag counts as not shared, so a skill without one and a form set to private
    // make no request.
    const isChanged = skill && offers === 'everyone' && isShared !== (skill.shared === true)
    if (isChanged) await shareSkillAndRefresh(label, isShared)
    if (isNewlyShared && isShared) return succeed(SAVED.shared, label)
    return succeed(isChanged ? (isShared ? SAVED.shared : SAVED.stopped) : SAVED.unchanged, label)
  } catch (error) {
    return refuse(messageOf(error) || t('skillCard.saveFailed'))
  }
}

/** Another window, or the agent, may have changed the skill since it was opened. */
async function onNewest(skill: SkillRecord | null, form: SkillForm) {
  // A new skill has no other version to be joined with.
  if (!skill) return { skill, written: form }
  const { skills = [] } = await fetchSkills()
  // If the skill is no longer listed, the opened record serves as the newest, and the written
  // texts are kept.
  const newest = skills.find(({ label }) => label === skill.label) ?? skill
  // The order carries the meaning: the common starting point, what the server has now, and what
  // was written here.
  const forms = [draftOf(skill), draftOf(newest), form] as const
  return { skill: newest, written: mergeFields(forms, WRITTEN_FIELDS) }
}

/**
 * Existing audiences are compared in the form in which they would be sent. A new skill has none to
 * compare with, so anything but a private one counts as different.
 */
const isOtherAudience = (skill: SkillRecord | null, access: SkillAccess): boolean =>
  skill
    ? !sameSkillAccess(skillAccessPayload(access), skillAccessPayload(skillAccessOf(skill)))
    : !isPrivateSkillAccess(access)

/**
 * The id addresses the request, while the label is only for the toast. isNew chooses between the
 * words for creating and those for updating.
 */
interface SavedSkill {
  readonly id: string
  readonly label: string
  readonly access: SkillAccess
  readonly isNew: boolean
}

/** The second half of a save, which can be tried again by itself. */
export async function shareSavedSkill(saved: SavedSkill): Promise<SaveResult> {
  const { id, label, access, isNew } = saved
  try {
    await setSkillAccessAndRefresh(id, skillAccessPayload(access))
    return succeed(isNew ? SAVED.createdShared : SAVED.audience, label)
  } catch (error) {
    const t = texts()
    const reason = messageOf(error) || t('skillModal.unknownError')
    const key = isNew ? 'skillModal.shareCreateFailed' : 'skillModal.shareUpdateFailed'
    // The id goes back with the reason, so the dialog can call this again without saving the skill
    // once more.
    return { kind: 'unshared', id, reason: t(key, { reason }) }
  }
}
