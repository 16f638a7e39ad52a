/** What people do with a skill, from its row and from its own page. */
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { Icon, type MenuEntry } from '../../../ui'
import type { SkillRecord } from '../../api/skills'
import { deleteSkillAndRefresh } from '../../state/data/skill-catalogue'
import { hasCapability } from '../../lib/shared-items'
import { canToggleForEveryone, isOwnShared, skillProject } from '../../lib/skills'
import { confirm, openDialog } from '../../state/dialogs'
import { prefillNewTask } from '../../state/navigation'
import { notify } from '../../state/store/toasts'
import { openedSkill } from '../../state/store/opened-skill'
import { switchSkill } from './switches'

/**
 * The dialog gets a function that imports the editor, so its code is loaded on demand. Called
 * without a skill, it passes null on.
 */
export const writeSkill = (skill: SkillRecord | null = null): void =>
  void openDialog('skill', async () => (await import('./editor/SkillModal')).SkillModal, { skill })

export const uploadSkill = (): void =>
  void openDialog(
    'skill-upload',
    async () => (await import('./editor/SkillUploadDialog')).SkillUploadDialog,
    {},
  )

/**
 * The skill Rent gives "/Rent " with a space at the end, so that typing can go on right after the
 * command. An empty project is passed as undefined.
 */
const tryInChat = (skill: SkillRecord): void =>
  prefillNewTask(`/${skill.label} `, skillProject(skill) || undefined)

/**
 * Turns a skill on or off for all who have it. Only turning it off asks for confirmation, because
 * only that takes something away from others.
 */
async function toggleForEveryone(skill: SkillRecord): Promise<void> {
  const t = sharedTranslator('library')
  const name = skill.label
  // The state to reach, not the present one. A missing enabled counts as on, so undefined and true
  // both lead to off, and only false leads to on.
  const isOn = skill.enabled === false
  const isSure =
    isOn ||
    (await confirm({
      title: t('skills.disableEveryone.title', { name }),
      message: t('skills.disableEveryone.message'),
      confirmLabel: t('skills.menu.disableEveryone'),
      destructive: true,
    }))
  // switchSkill answers false when the request failed and also when a later press took over. It
  // reports a failure itself, so staying silent here avoids a second message or one that is out of
  // date.
  if (!isSure || !(await switchSkill(skill, isOn))) return
  const title = t(isOn ? 'skills.toast.onForEveryone' : 'skills.toast.offForEveryone', { name })
  notify({ type: 'success', title })
}

async function uninstall(skill: SkillRecord): Promise<void> {
  const t = sharedTranslator('library')
  const name = skill.label
  const isSure = await confirm({
    title: t('skills.remove.title', { name }),
    message: isOwnShared(skill) && t('skills.remove.ownSharedNote'),
    confirmLabel: t('recipients.removeTooltip'),
    destructive: true,
  })
  if (!isSure) return
  try {
    await deleteSkillAndRefresh(name)
    // Done after the deletion, and only if this skill is still the opened one: somebody may have
    // gone to another while the server answered.
    if (openedSkill.get() === name) openedSkill.set(null)
    notify({ type: 'success', title: t('skills.toast.removed', { name }) })
  } catch (error) {
    // The deletion, the closing and the success message share one try, so a rejected deletion
    // leaves the opened skill as it is.
    notify({ type: 'danger', title: messageOf(error, t('skills.toast.removeFailed')) })
  }
}

/** @param isOthers people of an organisation who cannot change it are not offered to */
export function skillMenu(skill: SkillRecord, isOthers: boolean): readonly MenuEntry[] {
  const t = sharedTranslator('library')
  // Used for both editing and uninstalling, so the two locked entries give the same reason.
  const lockedHint = t(
    skill.shared ? 'skills.lockedHint.sharedWithYou' : 'skills.lockedHint.adminOrCreator',
  )
  // Reads enabled the same way as toggleForEveryone does; the two must agree, or the label would
  // promise the opposite of what the press does.
  const isOn = skill.enabled !== false
  // Entries without permission stay visible but disabled, with a hint. Where the permission is
  // there, the spread of false adds no fields.
  const own: readonly MenuEntry[] = [
    {
      id: 'edit',
      label: t('skills.menu.edit'),
      icon: <Icon of="edit" size={14} />,
      onClick: () => writeSkill(skill),
      ...(!hasCapability(skill, 'canEdit') && {
        disabled: true,
        hint: lockedHint,
        title: t('skills.menu.noEditPermission'),
      }),
    },
    { divider: true },
    {
      id: 'uninstall',
      label: t('skills.menu.uninstall'),
      icon: <Icon of="trash" size={14} />,
      danger: true,
      onClick: () => void uninstall(skill),
      ...(!hasCapability(skill, 'canDelete') && {
        disabled: true,
        hint: lockedHint,
        title: t('skills.menu.noUninstallPermission'),
      }),
    },
  ]
  // Where the skill cannot be toggled for everyone, false stands in the list in place of the
  // entry, so MenuEntry has to allow it. For others the whole own part goes, its divider included.
  return [
    {
      id: 'try',
      label: t('skills.menu.tryInChat'),
      icon: <Icon of="chats" size={14} />,
      onClick: () => tryInChat(skill),
    },
    canToggleForEveryone(skill) && {
      id: 'everyone',
      label: t(isOn ? 'skills.menu.disableEveryone' : 'skills.menu.enableEveryone'),
      icon: <Icon of="power" size={14} />,
      onClick: () => void toggleForEveryone(skill),
    },
    ...(isOthers ? [] : own),
  ]
}
