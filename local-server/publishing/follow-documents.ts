import type { Documents } from '../docs/documents'
import type { Artifact } from '../store/artifacts'
import type { Stores } from '../stores'
import type { HostedPages } from './hosted-pages'
import { filesToShare } from './page-files'
import { isShared, sharedPage } from '../store/shared-pages'

/** Who writes goes on writing: one page is sent for all of it. */
const QUIET_MS = 1500

/** A shared document follows its edits by itself. */
export function publishDocumentsAnew(
  documents: Documents,
  { artifacts, sharedPages }: Stores,
  hosted: HostedPages,
): void {
  const waiting = new Map<string, NodeJS.Timeout>()
  const send = async (artifact: Artifact) => {
    waiting.delete(artifact.id)
    if (!isShared(sharedPages, artifact)) return
    const { title } = documents.read(artifact)
    const [head] = await artifacts.revisions(artifact)
    const body = { title, ...(await filesToShare(artifact)) }
    // Where the service cannot be reached, the next change tries again.
    const answer = await hosted.ask({ headers: {} }, 'PUT', `/v1/publications/${artifact.id}`, body)
    if (!answer.ok) return
    await sharedPages.put(sharedPage(artifact.id, head?.id ?? '', answer.body))
    documents.tellPublished(artifact)
  }
  documents.onSaved((artifact) => {
    if (!isShared(sharedPages, artifact)) return
    clearTimeout(waiting.get(artifact.id))
    const timer = setTimeout(() => {
      hosted.inTurn(artifact.id, () => send(artifact)).catch(() => {})
    }, QUIET_MS)
    waiting.set(artifact.id, timer.unref())
  })
}
