import type { Coding } from '../../coding/coding'
import { cautiousLook } from '../../workbench/git/cautious'
import { askGit } from '../../workbench/git/git'
import { AS_LIST, changesIn, inspect } from '../../workbench/git/inspect'
import { branchesIn, pathOf, resolveResource, resourcesOf } from '../../coding/projects'
import type {
  Availability,
  FolderCheck,
  RepositoryStatus,
  Resource,
} from '../../../shared/answers/coding/projects'
import { asText, textOrNull } from '../../../shared/json'
import { Refusal } from '../../workbench/refusal'
import { codingRoute, items } from './coding-route'
import { thisComputer } from './computers'

const MOST_NAMED = 20

/** Projects, their folders and repositories, and where these can be worked on. */
export const projectRoutes = (coding: Coding) => {
  const { projects } = coding
  const resourcesIn = ({ id = '' }: Readonly<Record<string, string>>) =>
    resourcesOf(projects.get(id))
  const resourceIn = (params: Readonly<Record<string, string>>) => {
    const resource = resourcesIn(params).find(({ id }) => id === params.resource)
    if (!resource) throw new Refusal(404, 'This resource is not in the project any more.')
    return resource
  }

  return [
    codingRoute('GET /coding/projects', () => items(projects.all())),
    codingRoute('POST /coding/projects', ({ body }) => projects.save(null, body)),
    codingRoute('GET /coding/projects/{id}', ({ params }) => projects.get(params.id)),
    codingRoute('PATCH /coding/projects/{id}', ({ body, params }) =>
      projects.save(projects.get(params.id), body),
    ),
    codingRoute('DELETE /coding/projects/{id}', async ({ params: { id } }) => {
      if (coding.tasks.all().some((task) => task.session().project_id === id)) {
        throw new Refusal(409, 'This project still has coding tasks. Delete those first.')
      }
      if (projects.get(id).playbook) await coding.playbooks.remove(id)
      await projects.remove(id)
    }),
    codingRoute('POST /coding/project-resources/inspect', ({ body }) => resolveResource(body)),

    codingRoute('GET /coding/projects/{id}/folders', async ({ params }) =>
      items(await Promise.all(resourcesIn(params).map(checkFolder))),
    ),
    codingRoute('GET /coding/projects/{id}/resources', async ({ params }) =>
      items(
        await Promise.all(
          resourcesIn(params).map(async (resource) => ({
            resource,
            availability: await availabilityOf(resource),
          })),
        ),
      ),
    ),
    codingRoute('GET /coding/projects/{id}/computers', async ({ params, query }) => {
      const wanted = query.getAll('resourceId')
      const chosen = resourcesIn(params).filter(
        ({ id }) => wanted.length === 0 || wanted.includes(id),
      )
      const states = await Promise.all(chosen.map(availabilityOf))
      return items(
        states.every(({ status }) => status === 'available') ? [thisComputer(coding)] : [],
      )
    }),
    codingRoute('GET /coding/projects/{id}/repository-status', async ({ params }) =>
      items(await Promise.all(resourcesIn(params).map(statusOf))),
    ),
    codingRoute('GET /coding/projects/{id}/repositories/{resource}/branches', async ({ params }) =>
      items(await projects.branches(resourceIn(params))),
    ),
    codingRoute('GET /coding/projects/{id}/repositories/{resource}/diff', async ({ params }) => {
      const { id, name, ...resource } = resourceIn(params)
      return { files: await changesIn({ id, name, path: pathOf(resource) ?? '' }) }
    }),
  ]
}

async function checkFolder(resource: Resource): Promise<FolderCheck> {
  const { id, name } = resource
  const branch = textOrNull(resource.default_branch)
  const path = pathOf(resource)
  // A repository without a checkout is fetched when a task needs it.
  const inspection = path === null ? { exists: true, is_directory: true } : await inspect(path)
  const isThere = branch === null || path === null || (await branchesIn(path)).includes(branch)
  return {
    folder: { id, name, path: path ?? '', base_branch: branch },
    inspection,
    base_branch_available: isThere,
  }
}

async function availabilityOf(resource: Resource): Promise<Availability> {
  const { id, source_url: address } = resource
  const computer = asText(resource.computer_id) || 'local'
  const isElsewhere = computer !== 'local'
  const path = pathOf(resource)
  const isGone = path !== null && !(await inspect(path)).is_directory
  const isUsable = !isElsewhere && !isGone && (path !== null || Boolean(address))
  return {
    resource_id: id,
    status: isUsable ? 'available' : isElsewhere ? 'offline' : 'unavailable',
    eligible_computer_ids: isUsable ? ['local'] : [],
    required_computer_id: path === null ? null : computer,
    detail: isGone ? `The folder ${path} is not there.` : '',
  }
}

async function statusOf(resource: Resource): Promise<RepositoryStatus> {
  const path = pathOf(resource)
  const found = await inspect(path ?? '')
  const changes = found.revision ? await changedNames(found.path) : []
  return {
    resource_id: resource.id,
    available: path === null || found.is_directory,
    local: found.is_git,
    branch: found.branch,
    branches: found.is_git ? await branchesIn(found.path) : [],
    change_count: changes.length,
    changes: changes.slice(0, MOST_NAMED),
    detail:
      path === null
        ? 'It is fetched when the task starts.'
        : found.is_directory
          ? null
          : `The folder ${path} is not there.`,
  }
}

async function changedNames(path: string) {
  const { env, flags } = await cautiousLook(path)
  const how = [...AS_LIST, '--no-renames', ...flags, '--', '.']
  const lines = (await askGit(path, ['status', ...how], { env })) ?? ''
  return lines
    .split('\0')
    .filter((line) => line !== '')
    .map((line) => line.slice(3))
}
