import type { Reply } from '../../node/http/replies'
import type { Artifact } from '../store/artifacts'
import type { Stores } from '../stores'
import type { CommentStore } from './comment-store'
import type { Answer, Asking, HostedPages } from './hosted-pages'

export interface Sharing {
  readonly stores: Stores
  readonly hosted: HostedPages
  readonly comments: CommentStore
}

const addressOf = ({ id }: Artifact) => `/v1/publications/${id}`

/** What was said there comes back. A page that was gone already counts as taken down. */
async function noteEnd({ stores, comments }: Sharing, artifact: Artifact, answer: Answer) {
  if (answer.ok) await comments.takeBack(artifact, answer.body)
  await stores.sharedPages.remove(({ id }) => id === artifact.id)
}

/** Ends the sharing of an artifact, in the turn of its page. */
export async function takeDown(
  sharing: Sharing,
  call: Asking,
  artifact: Artifact,
): Promise<Answer> {
  const { hosted, comments } = sharing
  // The page may go although its last answer, with all that was said, never arrives.
  const said = await hosted.ask(call, 'GET', `${addressOf(artifact)}/said`)
  if (said.ok) await comments.takeBack(artifact, said.body)
  const answer = await hosted.ask(call, 'DELETE', addressOf(artifact))
  if (answer.ok || answer.status === 404) await noteEnd(sharing, artifact, answer)
  return answer
}

/**
 * For an artifact that is about to go: without it, nobody could take its page down any more.
 * @returns why the page is still there, or null
 */
export const takeDownFirst = (
  sharing: Sharing,
  call: Asking,
  artifact: Artifact,
): Promise<Reply | null> =>
  sharing.hosted.inTurn(artifact.id, async () => {
    if (!sharing.stores.sharedPages.get(artifact.id)) return null
    const answer = await sharing.hosted.ask(call, 'DELETE', addressOf(artifact))
    if (!answer.ok && answer.status !== 404) return answer.reply
    // A full disk takes no note of it, and must not keep anybody from making room.
    await noteEnd(sharing, artifact, answer).catch((error: unknown) =>
      console.error(`What was said about ${artifact.slug} could not be brought back:`, error),
    )
    return null
  })
