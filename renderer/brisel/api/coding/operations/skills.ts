/*
 * Connects the skill library, its sources and the person's own skills to their routes. Sources are
 * added, refreshed and applied in separate requests, and projects then choose paths from them.
 * That choice can be sent from either side, for one project or for one source, and both ways
 * answer with the library.
 */
import { raw } from '../../readers'
import {
  readPersonalSkill,
  readSkillDocument,
  readSkillLibrary,
  readSkillSource,
} from '../records/skills'
import { ask } from '../request'

/**
 * One project's share of a source: the source itself is named by the route and not in here.
 */
interface SkillAssignment {
  readonly project_id: string
  readonly enabled_paths: readonly string[]
}

/** The skills that code tasks can use, and the repositories that they come from. */
export const skillOperations = {
  // Without a project, `projectId` is handed over as undefined.
  skillLibrary: (projectId?: string) =>
    ask(readSkillLibrary, 'GET /skills/library', {}, { projectId }),
  skillDocument: (itemId: string, path?: string) =>
    ask(readSkillDocument, 'GET /skills/library/content', {}, { itemId, path }),
  addSkillSource: (source: object) => ask(readSkillSource, 'POST /skills/sources', {}, source),
  refreshSkillSource: (id: string) =>
    ask(readSkillSource, 'POST /skills/sources/{id}/refresh', { id }),
  // A separate step from `refreshSkillSource`; neither call triggers the other here.
  applySkillSource: (id: string) => ask(readSkillSource, 'POST /skills/sources/{id}/apply', { id }),
  removeSkillSource: (id: string) => ask(raw, 'DELETE /skills/sources/{id}', { id }),
  // Here `id` is the project and `source` the skill source. In `setSkillSourceProjects` `id` is
  // the source, so the two are easy to mix up.
  setProjectSkillSource: (id: string, source: string, paths: readonly string[]) => {
    const request = { enabled_paths: paths }
    return ask(readSkillLibrary, 'PUT /projects/{id}/skills/{source}', { id, source }, request)
  },
  setSkillSourceProjects: (id: string, assignments: readonly SkillAssignment[]) =>
    ask(readSkillLibrary, 'PUT /skills/sources/{id}/projects', { id }, { assignments }),
  personalSkill: (id: string) => ask(readPersonalSkill, 'GET /skills/personal/{id}', { id }),
  // Creating, importing, updating and removing give the answer through `raw`; `personalSkill` is
  // the call that reads a typed skill.
  createPersonalSkill: (skill: object) => ask(raw, 'POST /skills/personal', {}, skill),
  /** @param content of a file with a name, a description and instructions */
  importPersonalSkill: (content: string) =>
    ask(raw, 'POST /skills/personal/import', {}, { content }),
  updatePersonalSkill: (id: string, skill: object) =>
    ask(raw, 'PUT /skills/personal/{id}', { id }, skill),
  removePersonalSkill: (id: string) => ask(raw, 'DELETE /skills/personal/{id}', { id }),
}
