/*
 * Gathers the state and actions of one open document for a pane. The store holds the current
 * record, the history may hold an older version as preview, and the preview, when there is one,
 * takes the place of the record in what is shown. Edits go through apply and takeBack to the
 * store, and their results come back as notices, which also carry the errors of the history and of
 * image uploads.
 */
import { useEffect, useState } from 'react'
import { findTab, type DocRecord, type DocTab } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { useStore } from '../../../lib/store'
import { renameListedArtifact } from '../../state/data/artifacts'
import type { SavedBatch } from '../api/documents-api'
import { uploadDocImage } from '../api/files-api'
import type { UndoDirection } from '../store/undo-stacks'
import { useDocStore, type DocStore } from '../store/use-doc-store'
import { DocHistory, type HistoryState } from '../versions/doc-history'
import { deleteNoticeText } from './delete-notice'
import { createNotices, type DocNotices } from './notices'

export interface DocPaneState {
  readonly store: DocStore
  readonly notices: DocNotices
  readonly history: DocHistory
  readonly preview: HistoryState['preview']
  /** What the pane shows: the document as it is, or the version that is looked at. */
  readonly shown: DocRecord | null
  readonly tab: DocTab | null
  readonly chooseTab: (id: string) => void
  readonly canEdit: boolean
  /** Whether what is shown can be changed, which no old version can. */
  readonly editable: boolean
  readonly apply: (ops: readonly DocOp[]) => Promise<SavedBatch | null>
  readonly takeBack: (direction: UndoDirection) => Promise<void>
  readonly uploadImage: (file: File) => Promise<string | null>
}

/** One document, with everything that a pane of it knows and does. */
export function useDocPane(projectId: string | null, documentId: string): DocPaneState {
  const t = useTexts('docs')
  const store = useDocStore(projectId, documentId)
  const [notices] = useState(createNotices)
  // The initializer runs on the first render only, so the history keeps the ids and the store
  // functions of that render.
  const [history] = useState(
    () =>
      new DocHistory({
        project: projectId,
        id: documentId,
        saved: store.saved,
        reload: store.reload,
        onError: notices.warn,
      }),
  )
  const { preview } = useStore(history.state)
  const [chosen, setChosen] = useState<string | null>(null)
  const shown = preview?.doc ?? store.doc
  // A chosen id that the shown version lacks falls back to the first tab. The choice itself is
  // kept, so it counts again once a version with that tab is shown. Null without a document or
  // without tabs.
  const tab = (shown && (findTab(shown, chosen) ?? shown.tabs[0])) ?? null
  // Capabilities that are absent count as permission. Only an explicit false takes it away.
  const canEdit = store.doc !== null && store.capabilities?.canEdit !== false

  const title = store.doc?.title
  useEffect(() => {
    // An empty or absent title is skipped, so the listed name stays while the document has not
    // loaded.
    if (title) renameListedArtifact(documentId, title)
  }, [documentId, title])

  const apply = async (ops: readonly DocOp[]) => {
    // Worked out before the operations are applied, from the document as it was until then.
    const text = deleteNoticeText(store.doc, ops, tab?.id ?? null)
    const saved = await store.apply(ops, tab?.id ?? null)
    // The notice offers to undo, so it waits for a batch that was really saved.
    if (text !== null && saved) notices.show({ tone: 'info', text, undo: true })
    return saved
  }
  const takeBack = async (direction: UndoDirection) => {
    const outcome = await store[direction]()
    // Only this outcome gets a warning. With any other the method ends silently.
    if (outcome !== 'changed') return
    notices.warn(t(direction === 'undo' ? 'notice.cantUndo' : 'notice.cantRedo'))
  }
  const uploadImage = async (file: File) => {
    try {
      // The await keeps a rejected upload within this try. Without it the caller would get the
      // rejection instead of null.
      return await uploadDocImage(projectId, documentId, file)
    } catch (error) {
      notices.warn(messageOf(error, t('notice.imageFailed')))
      return null
    }
  }
  return {
    store,
    notices,
    history,
    preview,
    shown,
    tab,
    chooseTab: setChosen,
    canEdit,
    editable: canEdit && preview === null,
    apply,
    takeBack,
    uploadImage,
  }
}
