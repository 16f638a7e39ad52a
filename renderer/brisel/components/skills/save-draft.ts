import { sharedTranslator } from '../../../lib/i18n'
import { messageOf, wordsOf } from '../../../lib/message-of'
import { deleteSkillDraft, type SkillRecord } from '../../api/skills'
import { isGeneralProject } from '../../lib/projects'
import { hasCapability } from '../../lib/shared-items'
import type { SkillStepData } from '../../lib/turn/types'
import { loadSkillCatalogue, saveSkillAndRefresh } from '../../state/data/skill-catalogue'

/** The name by which the catalogue knows it. */
export const draftLabel = ({ slug, label }: SkillStepData): string => slug || label

export const findSkill = (
  skills: readonly SkillRecord[],
  draft: SkillStepData,
): SkillRecord | undefined => skills.find(({ label }) => label === draftLabel(draft))

export const isSameSkill = ({ declarative = '' }: SkillRecord, draft: SkillStepData): boolean =>
  declarative.trim() === draft.instructions.trim()

/** Saving it would change nothing: what a draft leaves empty stays as it is. */
export const isAllKept = (known: SkillRecord, draft: SkillStepData): boolean => {
  const keeps = (kept: string, drafted: string) => ['', kept.trim()].includes(drafted.trim())
  return (
    isSameSkill(known, draft) &&
    // Some servers know skills by their labels alone.
    keeps(known.name ?? draft.name, draft.name) &&
    keeps(known.description ?? '', draft.description)
  )
}

interface Saving {
  /** In the catalogue already: it is replaced. */
  readonly existing: SkillRecord | undefined
  readonly projectName: string | null
  /** Null where the person has no choice. */
  readonly isForEveryone: boolean | null
}

const bodyOf = (draft: SkillStepData) => ({
  label: draftLabel(draft),
  ...(draft.name && { name: draft.name }),
  ...(draft.description && { description: draft.description }),
  declarative: draft.instructions,
})

/**
 * Keeps what the agent drafted among the person's skills.
 * @returns what to tell them
 * @throws with a message for them
 */
export async function saveSkillDraft(draft: SkillStepData, saving: Saving): Promise<string> {
  const t = sharedTranslator('library')
  const { existing, projectName, isForEveryone } = saving
  try {
    const done = existing ? await replace(draft) : await add(draft, saving)
    const label = draftLabel(draft)
    if (projectName && label) await deleteSkillDraft(projectName, label).catch(() => null)
    if (done === 'replaced' && isForEveryone !== null) return t('skillCard.sharingKept')
    return t(
      done === 'added' && isForEveryone ? 'skillCard.savedShared' : 'skillCard.savedToSkills',
    )
  } catch (error) {
    throw new Error(messageOf(error, t('skillCard.saveFailed')), { cause: error })
  }
}

async function replace(draft: SkillStepData): Promise<'replaced'> {
  await saveSkillAndRefresh(bodyOf(draft), true)
  return 'replaced'
}

async function add(draft: SkillStepData, saving: Saving): Promise<'added' | 'replaced'> {
  const { projectName, isForEveryone } = saving
  const isOfProject = projectName && !isGeneralProject(projectName) && !isForEveryone
  const body = {
    ...bodyOf(draft),
    ...(isOfProject && { projects: [projectName] }),
    ...(isForEveryone !== null && { shared: isForEveryone }),
  }
  try {
    await saveSkillAndRefresh(body)
    return 'added'
  } catch (error) {
    if (!/already exists/i.test(wordsOf(error))) throw error
  }
  // Made since the list was read, here or by somebody else.
  const { skills } = await loadSkillCatalogue({ afterCurrent: true })
  const existing = findSkill(skills, draft)
  if (existing && hasCapability(existing, 'canEdit')) return replace(draft)
  const t = sharedTranslator('library')
  throw new Error(t(existing ? 'skillCard.noPermission' : 'skillCard.verifyFailed'))
}
