import type { PullRequestStatus } from '../../../shared/answers/coding/review'
import { COLLEAGUE } from './colleague'
import type { Check } from './checks'
import type { PullRequest } from './records'

export const statusOf = (request: PullRequest): PullRequestStatus => ({
  state: request.state,
  review_state: request.review_state,
  ci_state: summaryOf(request.checks),
  number: request.number,
  title: request.title,
  url: request.id,
  updated_at: request.updated_at,
  detail: request.trouble,
  checks: request.checks.map((check) => ({ ...check, url: `${request.id}/checks` })),
  feedback: request.threads.map((thread) => ({
    id: thread.id,
    thread_id: thread.id,
    author: COLLEAGUE,
    state: 'commented',
    body: thread.body,
    url: `${request.id}/files`,
    path: thread.path,
    line: thread.line,
    resolved: thread.resolved,
    outdated: thread.outdated,
    created_at: thread.created_at,
  })),
})

function summaryOf(checks: readonly Check[]) {
  const has = (wanted: Check['state']) => checks.some(({ state }) => state === wanted)
  if (has('failing')) return 'failing'
  return has('pending') ? 'pending' : 'passing'
}
