/*
 * Turns calls about skills into work for three helpers: the library that is read and chosen from,
 * the sources that can be added, refreshed, applied and removed, and the personal skills opened
 * from a store. Handlers that add, refresh or apply a source send the result through one record
 * function, which also looks at the projects, while those that choose skills for projects answer
 * with a library page. The last route is different: it belongs to a task and reshapes the
 * library's items for that task's project into extensions.
 */
import { asList, asText, isRecord, textsOf, trimmed } from '../../../shared/json'
import type { Coding } from '../../coding/coding'
import { sourceRecord } from '../../coding/skills/library'
import { openPersonalSkills } from '../../coding/skills/personal'
import type { Extension, LibraryItem } from '../../../shared/answers/coding/skills'
import type { TeamSource } from '../../coding/skills/team-sources'
import { Refusal } from '../../workbench/refusal'
import { codingRoute, taskRoute } from './coding-route'

/** What the agent can be told to follow, and what else a task has at hand. */
export const codeSkillRoutes = (coding: Coding) => {
  const { skillLibrary: library, skillSources: sources, projects } = coding
  // Opened once for each call of codeSkillRoutes, so the personal handlers all work on the same
  // object.
  const personal = openPersonalSkills(coding.stores.skills)
  const answer = (source: TeamSource) => sourceRecord(source, projects)

  return [
    codingRoute('GET /coding/skills/library', ({ query }) => library.page(query.get('projectId'))),
    codingRoute('GET /coding/skills/library/content', ({ query }) =>
      library.read(query.get('itemId') ?? '', query.get('path')),
    ),

    codingRoute('POST /coding/skills/sources', async ({ body }) => {
      const repository = trimmed(body.repository)
      // A name of only spaces counts as none. Then the last part of the address serves:
      // "team/skills.git/" loses its slash, then ".git", and gives "skills".
      const name = trimmed(body.name) || nameOf(repository)
      return answer(await sources.add({ name, repository, branch: trimmed(body.branch) || 'main' }))
    }),
    codingRoute('POST /coding/skills/sources/{id}/refresh', async ({ params }) =>
      answer(await sources.refresh(params.id)),
    ),
    codingRoute('POST /coding/skills/sources/{id}/apply', async ({ params }) =>
      answer(await sources.apply(params.id)),
    ),
    codingRoute('DELETE /coding/skills/sources/{id}', async ({ params: { id } }) => {
      // The count is worked out at the time of the call, and one project is enough to refuse
      // before anything is removed.
      if (sourceRecord(sources.get(id), projects).enabled_project_count > 0) {
        throw new Refusal(409, 'Projects use this source. Take its skills out of them first.')
      }
      await sources.remove(id)
    }),
    codingRoute('PUT /coding/skills/sources/{id}/projects', async ({ body, params }) => {
      // Entries that are not records are skipped. The others are chosen one after another, each
      // awaited before the next begins.
      for (const one of asList(body.assignments).filter(isRecord)) {
        await library.choose(params.id, asText(one.project_id), textsOf(one.enabled_paths))
      }
      // The assignments can name several projects, so the page is asked for without one.
      return library.page(null)
    }),
    codingRoute('PUT /coding/projects/{id}/skills/{source}', async ({ body, params }) => {
      const { id, source } = params
      // The source comes first and the project second. Both are plain text, so the type checker
      // would not notice if they were swapped.
      await library.choose(source, id, textsOf(body.enabled_paths))
      return library.page(id)
    }),

    codingRoute('POST /coding/skills/personal', ({ body }) => personal.add(body)),
    codingRoute('POST /coding/skills/personal/import', ({ body }) =>
      personal.take(asText(body.content)),
    ),
    codingRoute('GET /coding/skills/personal/{id}', ({ params }) => personal.read(params.id)),
    codingRoute('PUT /coding/skills/personal/{id}', ({ body, params }) =>
      personal.change(params.id, body),
    ),
    codingRoute('DELETE /coding/skills/personal/{id}', async ({ params }) => {
      await personal.remove(params.id)
    }),

    taskRoute(coding, 'GET /extensions', (task) => ({
      skills: library.items(task.session().project_id).map(extension),
      // What the chat is connected to is not handed to coding tasks.
      mcp_servers: [],
      plugins: [],
      apps: [],
      hooks: [],
      errors: sources.all().flatMap(({ name, error }) => (error ? [`${name}: ${error}`] : [])),
      config_path: null,
    })),
  ]
}

/** As people call a repository whose address they know. */
const nameOf = (repository: string) =>
  repository
    .replace(/[/\\]+$/, '')
    .replace(/\.git$/i, '')
    .split(/[/\\:]/)
    .at(-1) || repository

/**
 * The name becomes the label and the source's name the detail. The enabled flag is not passed on
 * itself, only as a status word.
 */
const extension = ({
  id,
  name,
  description,
  source_name: detail,
  enabled,
}: LibraryItem): Extension => ({
  id,
  label: name,
  description,
  detail,
  status: enabled ? 'enabled' : 'disabled',
})
