/** Switches skills on and off. Presses may follow each other faster than the server answers. */
import { useMemo } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { createStore, useStore } from '../../../lib/store'
import type { SkillRecord } from '../../api/skills'
import { enableSkillForMeAndRefresh, saveSkillAndRefresh } from '../../state/data/skill-catalogue'
import { notify } from '../../state/store/toasts'

type Kind = 'enabled' | 'enabledForMe'

interface Change {
  readonly kind: Kind
  readonly label: string
  readonly value: boolean
}

/** The last press of each switch that the server has not answered yet. */
const pending = createStore<readonly Change[]>([])

const isSameSwitch = (one: Change, other: Change): boolean =>
  one.kind === other.kind && one.label === other.label

const SEND: Readonly<Record<Kind, (skill: SkillRecord, value: boolean) => Promise<unknown>>> = {
  enabled: ({ label }, enabled) => saveSkillAndRefresh({ label, enabled }, true),
  enabledForMe: ({ slug, label }, value) => enableSkillForMeAndRefresh(slug || label, value),
}

/** Answers whether the switch stands as asked. A later press decides in place of an earlier one. */
async function change(skill: SkillRecord, kind: Kind, value: boolean): Promise<boolean> {
  const mine: Change = { kind, label: skill.label, value }
  pending.set([...pending.get().filter((one) => !isSameSwitch(one, mine)), mine])
  const isLatest = () => pending.get().includes(mine)
  try {
    await SEND[kind](skill, value)
    return isLatest()
  } catch (error) {
    const title = messageOf(error, sharedTranslator('library')('skills.toast.updateFailed'))
    if (isLatest()) notify({ type: 'danger', title })
    return false
  } finally {
    pending.set(pending.get().filter((one) => one !== mine))
  }
}

export const switchForMe = (skill: SkillRecord, isOn: boolean): Promise<boolean> =>
  change(skill, 'enabledForMe', isOn)

/** For everyone who has it. */
export const switchSkill = (skill: SkillRecord, isOn: boolean): Promise<boolean> =>
  change(skill, 'enabled', isOn)

/** The skills as their switches stand. */
export function useSwitched(skills: readonly SkillRecord[]): readonly SkillRecord[] {
  const changes = useStore(pending)
  return useMemo(
    () =>
      changes.length === 0
        ? skills
        : skills.map((skill) =>
            changes
              .filter(({ label }) => label === skill.label)
              .reduce((changed, { kind, value }) => ({ ...changed, [kind]: value }), skill),
          ),
    [skills, changes],
  )
}
