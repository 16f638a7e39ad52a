import { basename } from 'node:path'
import { asText, type JsonRecord, textOrNull, textsOf } from '../../shared/json'
import type { Wish } from '../workbench/create'
import { commandsOf, resourcesOf } from './projects'
import type { CodeProjects } from './projects'
import type { Source } from '../workbench/records'
import { portsFor } from './task-environment'

/** The folders that somebody has chosen: those of a project, or one on its own. */
export function sourcesIn(projects: CodeProjects, body: JsonRecord): readonly Source[] {
  const id = textOrNull(body.project_id)
  if (id !== null) return resourcesIn(projects, id, body).map(projects.sourceOf)
  const path = asText(body.path)
  return [{ id: 'folder', name: basename(path), path, baseBranch: null, isClone: false }]
}

/** All that a new task begins with. What is not on this computer yet is fetched. */
export async function wishIn(projects: CodeProjects, body: JsonRecord): Promise<Wish> {
  const sources = sourcesIn(projects, body)
  const id = textOrNull(body.project_id)
  if (id === null) return { project: null, commands: [], ports: {}, sources, body }
  const project = projects.get(id)
  const resources = resourcesIn(projects, id, body)
  for (const resource of resources) await projects.fetch(resource)
  return {
    project: { id, name: project.name },
    commands: commandsOf(resources),
    ports: await portsFor(project),
    sources,
    body,
  }
}

function resourcesIn(projects: CodeProjects, id: string, { resource_ids: wanted }: JsonRecord) {
  const chosen = Array.isArray(wanted) ? textsOf(wanted) : null
  return resourcesOf(projects.get(id)).filter((resource) => chosen?.includes(resource.id) ?? true)
}
