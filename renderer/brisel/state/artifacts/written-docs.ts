/** Opens documents beside their task while the agent writes them. */
import { isRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { isTemporaryId } from '../../../lib/temporary-id'
import { withQuery } from '../../api/core'
import { followEventStream } from '../../api/event-stream'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import { readArtifact } from '../../lib/artifacts/artifact-kinds'
import { isDocsEnabled } from '../../lib/feature-flags'
import { besideDocument, openDocument } from '../beside'
import { selection } from '../store/selection'
import { shownTask } from '../store/shown-conversation'
import { inFlightIds, workOf, type TaskWork } from '../store/work'

/** A task that is looked at, until the person goes elsewhere. */
interface Visit {
  readonly work: TaskWork
  /** Documents that were opened for being new: the stream may tell of them again. */
  readonly made: Set<string>
  /** Documents that the person put away, and does not want back. */
  readonly closed: Set<string>
}

function takeEvent({ made, closed }: Visit, event: JsonRecord): void {
  const { type, artifactId, card, title, replayed } = event
  const id = textOf(artifactId)
  if (id === '' || closed.has(id)) return
  const isNew = type === 'doc.created' && !(replayed === true && made.has(id))
  const isChanged = type === 'doc.updated' && besideDocument.get() === null
  if (!isNew && !isChanged) return
  if (isNew) made.add(id)
  const artifact = readArtifact({ ...(isRecord(card) && card), id, title })
  openDocument({ artifact })
}

/** What a short turn wrote may be told just after its end. */
const GRACE_MS = 2000

function followDocs(visit: Visit): () => void {
  const path = withQuery('/docs/events', { conversation_id: visit.work.id })
  return followEventStream(path, { onEvent: (event) => takeEvent(visit, event) })
}

export function watchWrittenDocs(): () => void {
  let visit: Visit | null = null
  let stop: (() => void) | null = null
  let stopping: ReturnType<typeof setTimeout> | undefined
  let shownId = ''

  const end = () => {
    stop?.()
    stop = null
  }
  const look = () => {
    const task = selection.get().route === 'task' ? shownTask() : undefined
    const work = task && workOf(task.id)
    if (work !== visit?.work) {
      end()
      visit = work ? { work, made: new Set(), closed: new Set() } : null
    }
    clearTimeout(stopping)
    const isWriting =
      visit !== null && !isTemporaryId(visit.work.id) && inFlightIds.get().has(visit.work.id)
    if (!isWriting) stopping = setTimeout(end, GRACE_MS)
    else if (visit && isDocsEnabled()) stop ??= followDocs(visit)
  }
  const noteClosed = () => {
    const open = besideDocument.get()
    if (!open && shownId) visit?.closed.add(shownId)
    shownId = open ? artifactUuid(open.artifact) : ''
  }
  const ends = [
    selection.subscribe(look),
    inFlightIds.subscribe(look),
    besideDocument.subscribe(noteClosed),
  ]
  look()
  return () => {
    for (const endOne of ends) endOne()
    clearTimeout(stopping)
    end()
  }
}
