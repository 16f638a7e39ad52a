import { SOURCE_LOCALE } from '../../shared/i18n/locales'
import type { Collection, Item } from '../../node/collection'
import type { Documents } from '../documents/documents'
import type { Artifact } from '../store/artifacts'
import { isShared, sharedPage } from '../store/shared-pages'
import type { Stores } from '../stores'
import type { HostedPages } from './hosted-pages'
import { filesToShare } from './page-files'

/** A shared document has an edit that its readers don't see yet. */
export interface UnsentPage extends Item {
  readonly rev: number
}

/** Who writes goes on writing: one page is sent for all of it. */
const QUIET_MS = 1500
const LONGEST_PAUSE_MS = 60_000

/**
 * A shared document follows its edits by itself. What could not be sent, because the service was away
 * or the app was closed, is sent when that is over.
 */
export function publishDocumentsAnew(
  documents: Documents,
  { artifacts, sharedPages }: Stores,
  unsent: Collection<UnsentPage>,
  hosted: HostedPages,
): void {
  const timers = new Map<string, NodeJS.Timeout>()
  /** False where it is to be tried again. */
  const send = async (id: string): Promise<boolean> => {
    const { rev } = unsent.get(id) ?? {}
    if (rev === undefined) return true
    const isSettled = (page: UnsentPage) => page.id === id && page.rev === rev
    if (!isShared(sharedPages, { id })) return (await unsent.remove(isSettled)) > 0
    // Its task may have moved since.
    const artifact = artifacts.find(id)
    if (!artifact) return false
    const { title } = documents.read(artifact)
    const [head] = await artifacts.revisions(artifact)
    const body = { title, ...(await filesToShare(artifact, SOURCE_LOCALE)) }
    const answer = await hosted.ask({ headers: {} }, 'PUT', `/v1/publications/${id}`, body)
    // What the service refuses is tried again with the next edit, or after the next start.
    if (!answer.ok) return answer.status < 500 && ![401, 408, 429].includes(answer.status)
    await sharedPages.put(sharedPage(id, head?.id ?? '', answer.body))
    await unsent.remove(isSettled)
    documents.tellPublished(artifact)
    return true
  }
  const sendIn = (pause: number, id: string) => {
    clearTimeout(timers.get(id))
    const timer = setTimeout(async () => {
      const isDone = await hosted.inTurn(id, () => send(id)).catch(() => false)
      // An edit in the meantime has a time of its own.
      if (timers.get(id) !== timer) return
      timers.delete(id)
      if (!isDone) sendIn(Math.min(pause * 2, LONGEST_PAUSE_MS), id)
    }, pause)
    timers.set(id, timer.unref())
  }
  const follow = (artifact: Artifact) => {
    const { id } = artifact
    if (!isShared(sharedPages, artifact)) return
    unsent.put({ id, rev: documents.read(artifact).rev }).catch((error: unknown) => {
      console.error('An edit of a shared document could not be noted:', error)
    })
    sendIn(QUIET_MS, id)
  }
  documents.onSaved(follow)
  artifacts.onShownAnew((artifact) => documents.find(artifact.id) && follow(artifact))
  for (const { id } of unsent.all()) sendIn(QUIET_MS, id)
}
