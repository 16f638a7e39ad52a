import type { Comment, Provider } from '../../../shared/answers/coding/projects'
import type { PullRequestStatus } from '../../../shared/answers/coding/review'
import type { Item } from '../../../node/collection'
import type { Check } from './checks'

/** One pull request as the practice GitHub keeps it. Its id is its address. */
export interface PullRequest
  extends
    Item,
    Pick<PullRequestStatus, 'number' | 'title' | 'state' | 'review_state' | 'updated_at'> {
  readonly repository: string
  readonly body: string
  readonly author: string
  readonly base: string
  readonly branch: string
  /** The newest commit of its branch that was looked at. */
  readonly head: string
  readonly checks: readonly Check[]
  readonly threads: readonly Thread[]
  readonly comments: readonly Comment[]
  /** Why it can't be merged, for people. */
  readonly trouble: string
}

/** What a colleague has to say about one line. */
export interface Thread {
  readonly id: string
  readonly path: string
  readonly line: number
  /** The line as it was. */
  readonly text: string
  readonly body: string
  readonly resolved: boolean
  readonly outdated: boolean
  readonly created_at: string
}

/** An issue on the practice GitHub or Linear. Its id is its address. */
export type Issue = Item & Topic

/** What a task can be about. */
export interface Topic {
  readonly provider: Provider
  readonly external_id: string
  readonly title: string
  readonly body: string
  readonly state: string
  readonly author: string
  /** Whoever connects an account finds these as their own. */
  readonly isMine: boolean
  readonly comments: readonly Comment[]
  readonly updated_at: string
}

/** @param url of what it is about */
export function commentOn(
  url: string,
  { comments }: { readonly comments: readonly Comment[] },
  said: Pick<Comment, 'author' | 'body'>,
): Comment {
  const id = String(comments.length + 1)
  return { id, ...said, url: `${url}#comment-${id}`, created_at: new Date().toISOString() }
}
