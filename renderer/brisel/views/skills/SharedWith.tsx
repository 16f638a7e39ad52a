/*
 * Shows plain text to those who may not share the skill and a select to those who may. A choice is
 * held as pending while the request runs, then the skill record decides again what is shown.
 */
import { useState } from 'react'
import { sharedTranslator, useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import type { SkillRecord } from '../../api/skills'
import { shareSkillAndRefresh } from '../../state/data/skill-catalogue'
import { SkillSharingSelect, type SkillSharing } from '../../components/skills/SkillSharingSelect'
import { hasCapability } from '../../lib/shared-items'
import { notify } from '../../state/store/toasts'

interface SharedWithProps {
  readonly skill: SkillRecord
}

/** Who uses a skill besides its owner, and for its owner the choice. */
export function SharedWith({ skill }: SharedWithProps) {
  const t = useTexts('library')
  // While set, it is the value on display and locks the select, so a second change cannot overlap
  // the first.
  const [pending, setPending] = useState<SkillSharing | null>(null)
  if (!hasCapability(skill, 'canShare')) return t('skillDetail.everyone')
  const current = skill.shared ? 'everyone' : 'private'
  const choose = async (next: SkillSharing) => {
    // Choosing the present value again sends no request and shows no toast.
    if (next === current) return
    setPending(next)
    await share(skill, next === 'everyone')
    // share catches a failed request itself, so this line is reached then too, and the select goes
    // back to what the record says.
    setPending(null)
  }
  return (
    <SkillSharingSelect
      size="sm"
      value={pending ?? current}
      disabled={pending !== null}
      onChange={(next) => void choose(next)}
    />
  )
}

async function share({ label: name }: SkillRecord, isShared: boolean): Promise<void> {
  // This runs outside a component, where the useTexts hook cannot be called.
  const t = sharedTranslator('library')
  try {
    await shareSkillAndRefresh(name, isShared)
    const title = t(isShared ? 'skills.toast.sharedEveryone' : 'skills.toast.stoppedSharing', {
      name,
    })
    notify({ type: 'success', title })
  } catch (error) {
    notify({ type: 'danger', title: messageOf(error, t('share.changeFailed')) })
  }
}
