/*
 * Lists, saves, uploads, shares and deletes skills through the server's `/skills` routes. Answers
 * that describe a skill are shaped by field tables, which also give the types, so a field added to
 * `SKILL` reaches both at once. Requests about an existing skill put its label or name in the
 * path; a draft is addressed by its project and its own id.
 */
import { asRecord, type JsonRecord, recordsOf, textOf } from '../../../shared/json'
import { shaped, type Shaped } from '../lib/records'
import type { SharingCapabilities } from '../lib/sharing/capabilities'
import { apiJson, apiRecord, route, sending, whenRefused } from './core'

const SKILL = {
  slug: 'text',
  id: 'text',
  name: 'text',
  description: 'text',
  /** The instructions. */
  declarative: 'text',
  /** The names of the projects that have it; none means all. */
  projects: 'texts',
  project: 'text',
  isBuiltin: 'flag',
  enabled: 'flag',
  enabledForMe: 'flag',
  visibleToOthers: 'flag',
  canDisableForEveryone: 'flag',
  shared: 'flag',
  canEdit: 'flag',
  capabilities: 'record',
  access: 'record',
  section: 'text',
  owner: 'record',
  attribution: 'record',
  updatedAt: 'text',
} as const

/** One skill as the catalogue lists it, known by its label. */
export type SkillRecord = Shaped<typeof SKILL> & { readonly label: string }

/**
 * `label` is read apart from the table. An empty one is not refused here: `fetchSkills` filters
 * such skills out, but `saveSkill` hands back whatever it gets.
 */
const readSkill = (skill: JsonRecord): SkillRecord => ({
  ...shaped(skill, SKILL),
  label: textOf(skill['label']),
})

export interface SkillCatalogue extends JsonRecord {
  /** Missing where the answer has no list. */
  readonly skills?: readonly SkillRecord[]
  readonly canShare: boolean
}

export async function fetchSkills(): Promise<SkillCatalogue> {
  const answer = await apiRecord('/skills/')
  const { skills, canShare } = answer
  // An answer without a list gives `undefined`, so callers can tell it from an empty catalogue.
  const known = Array.isArray(skills)
    ? recordsOf(skills)
        .map(readSkill)
        .filter(({ label }) => label !== '')
    : undefined
  // The spread comes first, so that the checked `skills` and `canShare` replace the raw ones.
  // Anything but a literal `true`, even the text "true", counts as not allowed to share.
  return { ...answer, skills: known, canShare: canShare === true }
}

/** Makes a skill, or changes the `existing` one of that label. */
export const saveSkill = async (skill: JsonRecord, existing = false): Promise<SkillRecord> => {
  // The label comes from the same record that is sent as the body, so a changed label addresses a
  // different path instead of the skill it was read from.
  const path = existing ? route`/skills/${textOf(skill['label'])}` : '/skills'
  return readSkill(await apiRecord(path, sending(existing ? 'PUT' : 'POST', skill)))
}

export async function uploadSkillFile(
  file: File,
  { shared }: { readonly shared?: boolean } = {},
): Promise<JsonRecord> {
  const body = new FormData()
  body.append('file', file, file.name)
  // Left out unless the caller chose, which keeps "not said" apart from `false`. Form fields carry
  // text, hence "true" or "false".
  if (typeof shared === 'boolean') body.append('shared', String(shared))
  return apiRecord('/skills/upload', { method: 'POST', body, failure: 'Upload failed' })
}

export const setSkillEnabledForMe = (name: string, enabled: boolean): Promise<unknown> =>
  apiJson(route`/skills/${name}/me`, sending('PUT', { enabled }))

/**
 * Uses the same route and method as `setSkillAccess`, which sends an access record as the whole
 * body instead of this one flag.
 */
export const setSkillSharing = (name: string, shared: boolean): Promise<unknown> =>
  apiJson(route`/skills/${name}/sharing`, sending('PUT', { shared }))

const SKILL_ACCESS = { access: 'record', section: 'text' } as const

/** @param access who may use it, as the sharing rules write it */
export const setSkillAccess = async (
  name: string,
  access: JsonRecord,
): Promise<Shaped<typeof SKILL_ACCESS>> =>
  shaped(await apiRecord(route`/skills/${name}/sharing`, sending('PUT', access)), SKILL_ACCESS)

/** A server without the route shares nothing. */
export async function fetchSkillSharingCapabilities(): Promise<SharingCapabilities> {
  // Only a 404 is taken as a server without sharing; other failures reach the caller.
  const answer = await whenRefused([404], null, apiJson('/skills/sharing-capabilities'))
  const told = asRecord(answer)
  // What a person may do needs an explicit `true`, so a missing field denies it. The two `Known`
  // flags work the other way and turn false only when the server says `false`: after a 404 nothing
  // can be shared, yet both are true.
  return {
    enabled: told['enabled'] === true,
    canShareSkillsOrg: told['canShareSkillsOrg'] === true,
    canWriteSkillsOrg: told['canWriteSkillsOrg'] === true,
    canShareArtifactsOrg: told['canShareArtifactsOrg'] === true,
    permissionsKnown: told['permissionsKnown'] !== false,
    teamsKnown: told['teamsKnown'] !== false,
  }
}

export const deleteSkill = (name: string): Promise<unknown> =>
  apiJson(route`/skills/${name}`, { method: 'DELETE' })

export const deleteSkillDraft = (projectId: string, draftId: string): Promise<unknown> =>
  apiJson(route`/projects/${projectId}/skill_drafts/${draftId}`, { method: 'DELETE' })
