/*
 * Keeps a draft of which resources a task takes and how it begins in them. The draft starts from
 * what was last applied and lives in local state, changed through include, change and
 * noteBranches. When it is to be applied, settle first asks about the task's branch in
 * repositories that are not on this computer, then returns the finished setup. Branches from the
 * statuses and fetched ones are read together by branchesOf, so a name that turns out to be taken
 * shows up in branchProblem.
 */
import { useEffect, useRef, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { codingApi } from '../../../api/coding/client'
import type { CodeProjectResource, RepositoryStatus } from '../../../api/coding/records/projects'
import {
  type AppliedSetup,
  type RepositorySetup,
  USUAL_SETUP,
  validateBranchName,
} from './repository-setup'

interface DrawerSubject {
  readonly projectId: string
  readonly resources: readonly CodeProjectResource[]
  readonly statuses: readonly RepositoryStatus[]
  readonly isLocal: boolean
}

type Branches = Readonly<Record<string, readonly string[]>>

/** What the person changes in the drawer. It counts once it is applied. */
export function useDrawerChoices(
  { projectId, resources, statuses, isLocal }: DrawerSubject,
  resourceIds: readonly string[],
  applied: RepositorySetup | null,
) {
  const t = useTexts('code')
  // The arguments give only the first value; later changes to them do not reach a draft that is
  // already mounted.
  const [selected, setSelected] = useState(resourceIds)
  const [setup, setSetup] = useState(applied ?? USUAL_SETUP)
  const [fetched, setFetched] = useState<Branches>({})
  const [isChecking, setIsChecking] = useState(false)
  const [error, setError] = useState('')
  const isThere = useRef(true)
  useEffect(() => {
    // React's strict mode runs the effect, its cleanup and the effect again in development.
    // Without this line the ref would then stay false.
    isThere.current = true
    return () => {
      isThere.current = false
    }
  }, [])

  const included = resources.filter(
    ({ id, kind }) => kind === 'repository' && selected.includes(id),
  )
  const statusOf = (id: string) => statuses.find((status) => status.resource_id === id)
  const branchesOf = (id: string) => [...(statusOf(id)?.branches ?? []), ...(fetched[id] ?? [])]
  // An empty default falls through as well: with '' and 'dev' checked out, the base is 'dev'.
  const usualBaseOf = ({ id, default_branch: usual }: CodeProjectResource): string =>
    usual || statusOf(id)?.branch || ''
  const baseOf = (resource: CodeProjectResource): string =>
    setup.base_branches[resource.id] || usualBaseOf(resource)

  const { branch } = setup
  const isTaken = branch !== null && included.some(({ id }) => branchesOf(id).includes(branch))
  const branchProblem =
    validateBranchName(branch ?? '') || (isTaken ? t('repositoryDrawer.branchExists') : '')

  /** Repositories that are not on this computer are asked whether they have the task's branch. */
  const isFree = async (name: string): Promise<boolean> => {
    const distant = included.filter(({ id }) => !statusOf(id)?.local)
    const lists = await Promise.all(
      distant.map(
        async ({ id }) => [id, await codingApi.repositoryBranches(projectId, id)] as const,
      ),
    )
    // Stored before the answer returns, so a refusal needs no error text: the next render finds
    // the name in branchesOf and sets branchProblem.
    setFetched((before) => ({ ...before, ...Object.fromEntries(lists) }))
    return lists.every(([, names]) => !names.includes(name))
  }
  /** Undefined where something is still to be mended. */
  const settle = async (): Promise<AppliedSetup | undefined> => {
    // Call this only while branchProblem is empty, since the name itself is not validated here.
    if (isChecking) return undefined
    if (isLocal && branch) {
      setIsChecking(true)
      setError('')
      try {
        if (!(await isFree(branch))) return undefined
      } catch (failure) {
        const message = messageOf(failure) || t('repositoryDrawer.remoteCheckFailed')
        setError(t('repositoryDrawer.retryApply', { message }))
        return undefined
      } finally {
        setIsChecking(false)
      }
      // The drawer may have gone away during the wait, and its draft must not be applied then.
      if (!isThere.current) return undefined
    }
    // A repository without a known base is left out: 'main' for web and '' for api give { web:
    // 'main' }.
    const bases = included.flatMap((one) => (baseOf(one) ? [[one.id, baseOf(one)] as const] : []))
    const hasUsualBases = included.every((one) => baseOf(one) === usualBaseOf(one))
    return {
      setup: { ...setup, base_branches: Object.fromEntries(bases) },
      isPlain: branch === null && !setup.include_local_changes && hasUsualBases,
    }
  }

  return {
    selected,
    setup,
    included,
    isChecking,
    error,
    branchProblem,
    branchesOf,
    baseOf,
    statusOf,
    hasUnavailable: selected.some((id) => statusOf(id)?.available === false),
    settle,
    // Builds on the setup of the last render, so fields that change together belong in one call.
    change: (fields: Partial<RepositorySetup>) => setSetup({ ...setup, ...fields }),
    include(id: string, isIncluded: boolean) {
      // Goes through resources, which keeps the project's order however the boxes are ticked: with
      // api selected, ticking web gives web, api.
      const next = resources
        .map((resource) => resource.id)
        .filter((one) => (one === id ? isIncluded : selected.includes(one)))
      setSelected(next)
      const hasRepository = resources.some(
        (one) => one.kind === 'repository' && next.includes(one.id),
      )
      // Folders alone have no branch to make. The picked bases stay, so a repository that is
      // ticked again finds its own.
      if (!hasRepository) setSetup({ ...setup, branch: null, include_local_changes: false })
    },
    noteBranches: (id: string, names: readonly string[]) =>
      setFetched((before) => ({ ...before, [id]: names })),
  }
}

export type DrawerChoices = ReturnType<typeof useDrawerChoices>
