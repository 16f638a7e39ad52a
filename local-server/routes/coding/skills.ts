import { asList, asText, isRecord, textsOf, trimmed } from '../../../shared/json'
import { empty, json } from '../../../node/http/replies'
import type { Coding } from '../../coding/coding'
import { sourceRecord } from '../../coding/skills/library'
import { openPersonalSkills } from '../../coding/skills/personal'
import type { LibraryItem } from '../../../shared/answers/coding/skills'
import type { TeamSource } from '../../coding/skills/team-sources'
import { Refusal } from '../../workbench/refusal'
import { codingRoute, taskRoute } from './coding-route'

/** What the agent can be told to follow, and what else a task has at hand. */
export const codeSkillRoutes = (coding: Coding) => {
  const { skillLibrary: library, skillSources: sources, projects } = coding
  const personal = openPersonalSkills(coding.stores.skills)
  const answer = (source: TeamSource) => json(sourceRecord(source, projects))

  return [
    codingRoute('GET /coding/skills/library', ({ query }) =>
      json(library.page(query.get('projectId'))),
    ),
    codingRoute('GET /coding/skills/library/content', async ({ query }) =>
      json(await library.read(query.get('itemId') ?? '', query.get('path'))),
    ),

    codingRoute('POST /coding/skills/sources', async (call) => {
      const body = await call.json()
      const repository = trimmed(body.repository)
      const name = trimmed(body.name) || nameOf(repository)
      return answer(await sources.add({ name, repository, branch: trimmed(body.branch) || 'main' }))
    }),
    codingRoute('POST /coding/skills/sources/{id}/refresh', async ({ params }) =>
      answer(await sources.refresh(params.id ?? '')),
    ),
    codingRoute('POST /coding/skills/sources/{id}/apply', async ({ params }) =>
      answer(await sources.apply(params.id ?? '')),
    ),
    codingRoute('DELETE /coding/skills/sources/{id}', async ({ params: { id = '' } }) => {
      if (sourceRecord(sources.get(id), projects).enabled_project_count > 0) {
        throw new Refusal(409, 'Projects use this source. Take its skills out of them first.')
      }
      await sources.remove(id)
      return empty
    }),
    codingRoute('PUT /coding/skills/sources/{id}/projects', async (call) => {
      for (const one of asList((await call.json()).assignments).filter(isRecord)) {
        await library.choose(
          call.params.id ?? '',
          asText(one.project_id),
          textsOf(one.enabled_paths),
        )
      }
      return json(library.page(null))
    }),
    codingRoute('PUT /coding/projects/{id}/skills/{source}', async (call) => {
      const { id = '', source = '' } = call.params
      await library.choose(source, id, textsOf((await call.json()).enabled_paths))
      return json(library.page(id))
    }),

    codingRoute('POST /coding/skills/personal', async (call) =>
      json(await personal.add(await call.json())),
    ),
    codingRoute('POST /coding/skills/personal/import', async (call) =>
      json(await personal.take(asText((await call.json()).content))),
    ),
    codingRoute('GET /coding/skills/personal/{id}', ({ params }) =>
      json(personal.read(params.id ?? '')),
    ),
    codingRoute('PUT /coding/skills/personal/{id}', async (call) =>
      json(await personal.change(call.params.id ?? '', await call.json())),
    ),
    codingRoute('DELETE /coding/skills/personal/{id}', async ({ params }) => {
      await personal.remove(params.id ?? '')
      return empty
    }),

    taskRoute(coding, 'GET /extensions', (task) =>
      json({
        skills: library.items(task.session().project_id).map(extension),
        // What the chat is connected to is not handed to coding tasks.
        mcp_servers: [],
        plugins: [],
        apps: [],
        hooks: [],
        errors: sources.all().flatMap(({ name, error }) => (error ? [`${name}: ${error}`] : [])),
        config_path: null,
      }),
    ),
  ]
}

/** As people call a repository whose address they know. */
const nameOf = (repository: string) =>
  repository
    .replace(/[/\\]+$/, '')
    .replace(/\.git$/i, '')
    .split(/[/\\:]/)
    .at(-1) || repository

const extension = ({ id, name, description, source_name: detail, enabled }: LibraryItem) => ({
  id,
  label: name,
  description,
  detail,
  status: enabled ? 'enabled' : 'disabled',
})
