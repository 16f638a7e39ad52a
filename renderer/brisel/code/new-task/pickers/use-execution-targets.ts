/*
 * Works out which computers can do a task and which one is chosen, and puts into words why none
 * can. The project and its selected resources decide what is asked of the API; the answer is
 * narrowed to one computer on each render. Both selections are tied to the project and its
 * resource ids, so they start over when those change.
 */
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { codingApi } from '../../../api/coding/client'
import type { CodeComputer } from '../../../api/coding/records/computers'
import type { CodeProject, ResourceAvailability } from '../../../api/coding/records/projects'
import { useLoad } from '../../../components/common/use-load'
import { useRetry } from '../../data/use-retry'
import { useStateOf } from '../use-state-of'

export const isThisComputer = ({ id, is_local, name }: CodeComputer): boolean =>
  is_local || id === 'local' || name === 'This computer'

interface Found {
  readonly availabilities: readonly ResourceAvailability[]
  /** Those that can do this task. */
  readonly capable: readonly CodeComputer[]
  readonly all: readonly CodeComputer[]
}

const NOTHING: Found = { availabilities: [], capable: [], all: [] }

async function findComputers(
  project: CodeProject | null,
  selected: readonly string[],
  engineId: string,
): Promise<Found> {
  // Without a project nothing limits the choice, so one list serves as both capable and all.
  if (!project) {
    const all = await codingApi.computers()
    return { availabilities: [], capable: all, all }
  }
  // A selection of everything is sent as an empty list. With 3 resources and 3 selected, [] goes
  // out; with 2 selected, their ids do.
  const isWhole = selected.length === project.resources.length
  const [resources, capable, all] = await Promise.all([
    codingApi.projectResources(project.id),
    codingApi.projectComputers(project.id, isWhole ? [] : selected, engineId || undefined),
    codingApi.computers(),
  ])
  return { availabilities: resources.map(({ availability }) => availability), capable, all }
}

/** The computers that can do a task, and which resources of its project it takes. */
export function useExecutionTargets(project: CodeProject | null, engineId: string) {
  const t = useTexts('code')
  const all = project?.resources.map(({ id }) => id) ?? []
  // With no project this is '[null,[]]'. Adding or removing a resource changes it too, which
  // selects all resources again and forgets the picked computer.
  const subject = JSON.stringify([project?.id, all])
  const [resourceIds, setResourceIds] = useStateOf<readonly string[]>(subject, all)
  const [picked, setComputerId] = useStateOf<string | null>(subject, null)
  const isEmpty = project !== null && resourceIds.length === 0
  const load = useLoad(
    isEmpty ? null : subject,
    JSON.stringify([engineId, resourceIds]),
    async () => findComputers(project, resourceIds, engineId),
  )
  const found = load.value ?? NOTHING
  const { capable, availabilities } = found
  const own = project ? undefined : capable.find(isThisComputer)
  // The pick counts while it is among the capable. If 'b' was picked and ['a', 'c'] comes back,
  // 'a' is chosen; should 'b' return, it is chosen again, because the pick itself is kept.
  const chosen = capable.find(({ id }) => id === picked) ?? own ?? capable[0]

  // True once an answer for a non-empty selection names no computer. It implies a project, which
  // is why issue() can read project.resources.
  const isStuck = project !== null && !isEmpty && !load.isLoading && capable.length === 0
  useRetry(isStuck && load.error === undefined, load.refresh)
  const issue = () => {
    if (load.error !== undefined) {
      return messageOf(
        load.error,
        t(project ? 'executionTarget.checkFailed' : 'executionTarget.findFailed'),
      )
    }
    if (!isStuck) return ''
    // One selected resource that is offline explains the block better than a lack of capacity, so
    // it is looked for first. Offline resources outside the selection are passed over.
    const offline = availabilities.find(
      ({ resource_id: id, status }) => status === 'offline' && resourceIds.includes(id),
    )
    const resource = project.resources.find(({ id }) => id === offline?.resource_id)
    return resource
      ? t('executionTarget.offlineIssue', { name: resource.name })
      : t('executionTarget.capacityIssue')
  }
  return {
    resourceIds,
    setResourceIds,
    availabilities,
    computers: capable,
    allComputers: found.all,
    computerId: chosen?.id ?? null,
    setComputerId,
    isLoading: load.isLoading,
    issue: issue(),
    refresh: load.reload,
  }
}

export type ExecutionTargets = ReturnType<typeof useExecutionTargets>
