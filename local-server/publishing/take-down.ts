import type { Reply } from '../../node/http/replies'
import type { Stores } from '../stores'
import type { Answer, Asking, HostedPages } from './hosted-pages'

/** Ends the sharing of an artifact. A page that is gone already counts as taken down. */
export async function takeDown(
  { sharedPages }: Stores,
  hosted: HostedPages,
  call: Asking,
  artifact: string,
): Promise<Answer> {
  const answer = await hosted.ask(call, 'DELETE', `/v1/publications/${artifact}`)
  if (answer.ok || answer.status === 404) await sharedPages.remove(({ id }) => id === artifact)
  return answer
}

/**
 * For an artifact that is about to go: without it, nobody could take its page down any more.
 * @returns why the page is still there, or null
 */
export const takeDownFirst = (
  stores: Stores,
  hosted: HostedPages,
  call: Asking,
  artifact: string,
): Promise<Reply | null> =>
  hosted.inTurn(artifact, async () => {
    if (!stores.sharedPages.get(artifact)) return null
    const answer = await takeDown(stores, hosted, call, artifact)
    return answer.ok || answer.status === 404 ? null : answer.reply
  })
