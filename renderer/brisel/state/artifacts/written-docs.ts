/** Opens documents beside their task while the agent writes them. */
import { isRecord, type JsonRecord } from '../../../../shared/json'
import { isTemporaryId } from '../../../lib/temporary-id'
import { withQuery } from '../../api/core'
import { followEventStream } from '../../api/event-stream'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import { readArtifact } from '../../lib/artifacts/artifact-kinds'
import { isDocsEnabled } from '../../lib/feature-flags'
import { textOf } from '../../lib/records'
import { beside, openBeside } from '../beside'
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
  const isChanged = type === 'doc.updated' && beside.get() === null
  if (!isNew && !isChanged) return
  if (isNew) made.add(id)
  const artifact = readArtifact({ ...(isRecord(card) && card), id, title })
  openBeside({ kind: 'document', artifact })
}

export function watchWrittenDocs(): () => void {
  let visit: Visit | null = null
  let stop: (() => void) | null = null
  let shownId = ''

  const look = () => {
    const task = selection.get().route === 'task' ? shownTask() : undefined
    const work = task && workOf(task.id)
    if (work !== visit?.work) {
      stop?.()
      stop = null
      visit = work ? { work, made: new Set(), closed: new Set() } : null
    }
    const here = visit
    const isWriting =
      here !== null && !isTemporaryId(here.work.id) && inFlightIds.get().has(here.work.id)
    if (isWriting && isDocsEnabled()) {
      const path = withQuery('/docs/events', { conversation_id: here.work.id })
      stop ??= followEventStream(path, { onEvent: (event) => takeEvent(here, event) })
    } else {
      stop?.()
      stop = null
    }
  }
  const noteClosed = () => {
    const open = beside.get()
    if (!open && shownId) visit?.closed.add(shownId)
    shownId = open?.kind === 'document' ? artifactUuid(open.artifact) : ''
  }
  const ends = [
    selection.subscribe(look),
    inFlightIds.subscribe(look),
    beside.subscribe(noteClosed),
  ]
  look()
  return () => {
    for (const end of ends) end()
    stop?.()
  }
}
