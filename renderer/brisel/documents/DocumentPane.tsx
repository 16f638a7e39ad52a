import { useCallback, useRef } from 'react'
import { findTab } from '../../../shared/documents/document'
import type { DocOp } from '../../../shared/documents/operations/operation'
import { useTexts } from '../../lib/i18n'
import { IconButton, SkeletonBar } from '../../ui'
import { DocBody } from './body/DocBody'
import { useUndoKeys } from './pane/undo-keys'
import { useDocStore } from './store/useDocStore'
import { SavingTrackerContext, useSavingTracker } from './text/saving-tracker'
import './document-pane.css'

export interface DocumentPaneProps {
  /** None for documents outside of projects. */
  readonly projectId: string | null
  readonly documentId: string
  /** Shown until the document is there. */
  readonly title?: string
  readonly onClose?: () => void
}

/** A document to read and write in, with what can be done with it as a whole. */
export function DocumentPane({ projectId, documentId, title, onClose }: DocumentPaneProps) {
  const t = useTexts('docs')
  const store = useDocStore(projectId, documentId)
  const { doc, apply, noteTyping, error } = store
  const { saving, onPendingChange } = useSavingTracker(store.saving)
  const tab = doc && findTab(doc)
  const tabId = tab?.id ?? null
  const applyHere = useCallback((ops: readonly DocOp[]) => apply(ops, tabId), [apply, tabId])
  const noteHere = useCallback(
    (blockId: string, ops: readonly DocOp[]) => noteTyping(blockId, ops, tabId),
    [noteTyping, tabId],
  )
  const root = useRef<HTMLElement>(null)
  const canEdit = doc !== null && store.capabilities?.canEdit !== false
  useUndoKeys(root, canEdit, (direction) => store[direction]())
  const name = doc?.title ?? title ?? t('doc')
  return (
    <section ref={root} className="doc" aria-label={name}>
      <header className="doc-head">
        <span className="doc-name">{name}</span>
        <span className="doc-state" aria-live="polite">
          {store.writeError?.code === 'offline'
            ? t('pane.status.notSaved')
            : saving && t('pane.status.saving')}
        </span>
        {onClose && <IconButton of="close" label={t('pane.closeDoc')} onClick={onClose} />}
      </header>
      <div className="doc-scroll">
        {doc && tab ? (
          <SavingTrackerContext value={onPendingChange}>
            <DocBody
              key={tab.id}
              doc={doc}
              tab={tab}
              editable={canEdit}
              apply={applyHere}
              noteTyping={noteHere}
              flash={store.flash}
              agentLive={store.agentActive}
            />
          </SavingTrackerContext>
        ) : error ? (
          <p className="doc-failed">{t('pane.openFailed', { reason: error.message })}</p>
        ) : (
          <output className="doc-loading" aria-label={t('pane.loading')}>
            {['100%', '100%', '82%', '64%'].map((width, at) => (
              // oxlint-disable-next-line react/no-array-index-key
              <SkeletonBar key={at} width={width} />
            ))}
          </output>
        )}
      </div>
    </section>
  )
}
