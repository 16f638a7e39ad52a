import { route, sending, withQuery } from '../../core'
import {
  readPersonalSkill,
  readSkillDocument,
  readSkillLibrary,
  readSkillSource,
  type PersonalSkill,
  type SkillDocument,
  type SkillLibraryPage,
  type SkillSource,
} from '../records/skills'
import { codingRequest } from '../request'

interface SkillAssignment {
  readonly project_id: string
  readonly enabled_paths: readonly string[]
}

/** The skills that code tasks can use, and the repositories that they come from. */
export const skillOperations = {
  skillLibrary: async (projectId?: string): Promise<SkillLibraryPage> =>
    readSkillLibrary(await codingRequest(withQuery('/skills/library', { projectId }))),
  skillDocument: async (itemId: string, path?: string): Promise<SkillDocument> =>
    readSkillDocument(await codingRequest(withQuery('/skills/library/content', { itemId, path }))),
  addSkillSource: async (source: object): Promise<SkillSource> =>
    readSkillSource(await codingRequest('/skills/sources', sending('POST', source))),
  refreshSkillSource: async (id: string): Promise<SkillSource> =>
    readSkillSource(await codingRequest(route`/skills/sources/${id}/refresh`, { method: 'POST' })),
  applySkillSource: async (id: string): Promise<SkillSource> =>
    readSkillSource(await codingRequest(route`/skills/sources/${id}/apply`, { method: 'POST' })),
  removeSkillSource: (id: string): Promise<unknown> =>
    codingRequest(route`/skills/sources/${id}`, { method: 'DELETE' }),
  setProjectSkillSource: async (
    projectId: string,
    sourceId: string,
    enabledPaths: readonly string[],
  ): Promise<SkillLibraryPage> => {
    const request = sending('PUT', { enabled_paths: enabledPaths })
    return readSkillLibrary(
      await codingRequest(route`/projects/${projectId}/skills/${sourceId}`, request),
    )
  },
  setSkillSourceProjects: async (
    id: string,
    assignments: readonly SkillAssignment[],
  ): Promise<SkillLibraryPage> => {
    const request = sending('PUT', { assignments })
    return readSkillLibrary(await codingRequest(route`/skills/sources/${id}/projects`, request))
  },
  personalSkill: async (id: string): Promise<PersonalSkill> =>
    readPersonalSkill(await codingRequest(route`/skills/personal/${id}`)),
  createPersonalSkill: (skill: object): Promise<unknown> =>
    codingRequest('/skills/personal', sending('POST', skill)),
  /** @param content of a file with a name, a description and instructions */
  importPersonalSkill: (content: string): Promise<unknown> =>
    codingRequest('/skills/personal/import', sending('POST', { content })),
  updatePersonalSkill: (id: string, skill: object): Promise<unknown> =>
    codingRequest(route`/skills/personal/${id}`, sending('PUT', skill)),
  removePersonalSkill: (id: string): Promise<unknown> =>
    codingRequest(route`/skills/personal/${id}`, { method: 'DELETE' }),
}
