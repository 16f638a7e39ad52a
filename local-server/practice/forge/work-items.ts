import type { Comment } from '../../../shared/answers/coding/projects'
import type { Issues } from './issues'
import type { PullRequests } from './pull-requests'
import type { PullRequest, Topic } from './records'

/** Something that a task can be about: an issue, or a pull request. */
export interface WorkItem extends Topic {
  readonly kind: 'issue' | 'pull_request'
  readonly url: string
}

export interface WorkItems {
  /** What was worked on last comes first. */
  readonly all: () => readonly WorkItem[]
  /** People copy addresses with all that hangs on them, such as a title or a comment. */
  readonly find: (address: string) => WorkItem | undefined
  readonly comment: (url: string, author: string, body: string) => Promise<Comment>
}

export function openWorkItems(issues: Issues, pullRequests: PullRequests): WorkItems {
  const all = () =>
    [
      ...issues.all().map((issue): WorkItem => ({ ...issue, kind: 'issue', url: issue.id })),
      ...pullRequests.all().map(asWork),
    ].toSorted((one, other) => other.updated_at.localeCompare(one.updated_at))
  return {
    all,
    find: (address) =>
      all().find(({ url }) => address.startsWith(url) && !/^[\w-]/.test(address.slice(url.length))),
    comment: (url, author, body) =>
      pullRequests.all().some(({ id }) => id === url)
        ? pullRequests.comment(url, author, body)
        : issues.comment(url, author, body),
  }
}

const asWork = (request: PullRequest): WorkItem => ({
  provider: 'github',
  kind: 'pull_request',
  url: request.id,
  external_id: `${request.repository.split('/').at(-1)}#${request.number}`,
  title: request.title,
  body: request.body,
  state: request.state,
  author: request.author,
  isMine: true,
  comments: request.comments,
  updated_at: request.updated_at,
})
