import type { Comment } from '../../../shared/answers/coding/projects'
import { oneAtATime } from '../../../shared/queues'
import type { Collection } from '../../../node/collection'
import { Refusal } from '../../workbench/refusal'
import { issueSeeds } from './issue-seeds'
import { commentOn } from './records'
import type { Issue } from './records'

/** The issues of the practice GitHub and Linear. */
export interface Issues {
  readonly all: () => readonly Issue[]
  readonly comment: (url: string, author: string, body: string) => Promise<Comment>
  readonly complete: (url: string) => Promise<void>
}

const DONE = { github: 'closed', linear: 'Done' } as const

/** @param changed only holds issues that somebody has touched */
export function openIssues(changed: Collection<Issue>): Issues {
  const inTurn = oneAtATime()
  const get = (url: string) => {
    const issue = changed.get(url) ?? issueSeeds.find(({ id }) => id === url)
    if (!issue) throw new Refusal(404, 'This issue is not there any more.')
    return issue
  }
  return {
    all: () => issueSeeds.map((seed) => changed.get(seed.id) ?? seed),
    comment: (url, author, body) =>
      inTurn(async () => {
        const issue = get(url)
        const comment = commentOn(url, issue, { author, body })
        const comments = [...issue.comments, comment]
        await changed.put({ ...issue, comments, updated_at: comment.created_at })
        return comment
      }),
    complete: (url) =>
      inTurn(async () => {
        const issue = get(url)
        const state = DONE[issue.provider]
        if (issue.state === state) return
        await changed.put({ ...issue, state, updated_at: new Date().toISOString() })
      }),
  }
}
