import type { Comment } from '../../../shared/answers/coding/projects'
import { oneAtATime } from '../../../shared/queues'
import type { Collection } from '../../../node/collection'
import { askGit } from '../../workbench/git/git'
import { reasonOf, Refusal } from '../../workbench/refusal'
import { MARKERS, runChecks } from './checks'
import { reviewed } from './colleague'
import { merge } from './merge'
import { commentOn } from './records'
import type { PullRequest } from './records'
import type { Repository } from './repositories'

export interface Proposal {
  readonly base: string
  readonly branch: string
  readonly title: string
  readonly body: string
  readonly author: string
}

/** The pull requests of the practice GitHub. They follow their branches, whoever pushes. */
export interface PullRequests {
  readonly all: () => readonly PullRequest[]
  /** The newest one from a branch, as it is now. */
  readonly from: (repository: Repository, branch: string) => Promise<PullRequest | null>
  /** As a draft. One that is there for the branch already comes back as it is. */
  readonly open: (repository: Repository, proposal: Proposal) => Promise<PullRequest>
  readonly markReady: (repository: Repository, id: string) => Promise<PullRequest>
  readonly merge: (repository: Repository, id: string) => Promise<PullRequest>
  readonly resolve: (repository: Repository, id: string, threadId: string) => Promise<PullRequest>
  readonly comment: (id: string, author: string, body: string) => Promise<Comment>
}

const PENDING = { checks: [MARKERS], trouble: '' } as const

/** @param nextNumber issues and pull requests are counted together */
export function openPullRequests(
  records: Collection<PullRequest>,
  nextNumber: (repository: Repository) => number,
): PullRequests {
  const inTurn = oneAtATime()
  const running = new Set<string>()
  const now = () => new Date().toISOString()
  const isOpen = ({ state }: PullRequest) => state === 'open' || state === 'draft'
  const get = (id: string) => {
    const request = records.get(id)
    if (!request) throw new Refusal(404, 'This pull request is not there any more.')
    return request
  }
  const change = (request: PullRequest, fields: Partial<PullRequest>) =>
    records.put({ ...get(request.id), ...fields })

  /** Reads where the branch is. New commits are checked anew, and have nobody's approval yet. */
  async function follow(repository: Repository, request: PullRequest): Promise<PullRequest> {
    if (!isOpen(request)) return request
    const ref = `refs/heads/${request.branch}`
    const head = await askGit(repository.path, ['rev-parse', '-q', '--verify', ref])
    const isNew = head !== null && head !== request.head
    const review_state = request.review_state === 'approved' ? 'pending' : request.review_state
    const next = isNew
      ? await change(request, { ...PENDING, head, review_state, updated_at: now() })
      : request
    if (next.checks.some(({ state }) => state === 'pending')) check(repository, next)
    return next
  }

  /** Goes on by itself. What a killed server has begun is begun anew when somebody looks. */
  function check(repository: Repository, { id, base, head }: PullRequest) {
    const run = `${id} ${head}`
    if (running.has(run)) return
    running.add(run)
    runChecks(repository, base, head)
      .catch((error: unknown) => [
        { ...MARKERS, state: 'failing' as const, detail: reasonOf(error) },
      ])
      .then((checks) =>
        inTurn(async () => {
          // Other commits may have come meanwhile.
          if (get(id).head === head) await review(repository, await change(get(id), { checks }))
        }),
      )
      .catch((error: unknown) => console.error('Checks came to nothing:', error))
      .finally(() => running.delete(run))
  }

  /** A colleague looks at what is ready, and has passed its checks. */
  async function review(repository: Repository, request: PullRequest) {
    const isReady =
      request.state === 'open' && request.checks.every(({ state }) => state === 'passing')
    if (!isReady) return request
    const threads = await reviewed(repository, request)
    const isFine = threads.every(({ resolved }) => resolved)
    const review_state = isFine ? 'approved' : 'changes_requested'
    const isNew = review_state !== request.review_state || threads.length > request.threads.length
    return change(request, { threads, review_state, ...(isNew && { updated_at: now() }) })
  }

  const actOn = (
    repository: Repository,
    id: string,
    act: (request: PullRequest) => Promise<PullRequest>,
  ) => inTurn(async () => act(await follow(repository, get(id))))

  const newestFrom = ({ name }: Repository, branch: string) =>
    records.all().findLast((one) => one.repository === name && one.branch === branch)

  return {
    all: () => records.all(),
    from: (repository, branch) =>
      inTurn(async () => {
        const request = newestFrom(repository, branch)
        return request ? follow(repository, request) : null
      }),
    open: (repository, proposal) =>
      inTurn(async () => {
        const known = newestFrom(repository, proposal.branch)
        if (known && isOpen(known)) return follow(repository, known)
        const number = nextNumber(repository)
        const request = await records.put({
          ...proposal,
          ...PENDING,
          id: `${repository.webUrl}/pull/${number}`,
          repository: repository.name,
          number,
          state: 'draft',
          review_state: 'none',
          head: '',
          threads: [],
          comments: [],
          updated_at: now(),
        })
        return follow(repository, request)
      }),
    markReady: (repository, id) =>
      actOn(repository, id, async (request) => {
        if (request.state !== 'draft') return request
        const ready = { state: 'open', review_state: 'pending', updated_at: now() } as const
        return review(repository, await change(request, ready))
      }),
    merge: (repository, id) =>
      actOn(repository, id, async (request) => {
        if (request.state === 'merged') return request
        const isPassing = request.checks.every(({ state }) => state === 'passing')
        if (request.state !== 'open' || request.review_state !== 'approved' || !isPassing) {
          throw new Refusal(409, 'This pull request needs an approval and passing checks first.')
        }
        try {
          await merge(repository, request)
        } catch (error) {
          await change(request, { trouble: reasonOf(error) })
          throw error
        }
        return change(request, { state: 'merged', trouble: '', updated_at: now() })
      }),
    resolve: (repository, id, threadId) =>
      actOn(repository, id, async (request) => {
        if (!request.threads.some((thread) => thread.id === threadId)) {
          throw new Refusal(404, 'This conversation is not there any more.')
        }
        const threads = request.threads.map((thread) =>
          thread.id === threadId ? { ...thread, resolved: true } : thread,
        )
        return review(repository, await change(request, { threads, updated_at: now() }))
      }),
    comment: (id, author, body) =>
      inTurn(async () => {
        const request = get(id)
        const comment = commentOn(id, request, { author, body })
        await change(request, { comments: [...request.comments, comment] })
        return comment
      }),
  }
}
