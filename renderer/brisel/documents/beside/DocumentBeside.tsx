import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { nextPaint } from '../../../lib/page/frame-scheduler'
import { createPart } from '../../../lib/part'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { useStore } from '../../../lib/store'
import { useWayBack } from '../../../ui'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import {
  docRequestMessage,
  type DocAskRequest,
  type DocView,
} from '../../lib/artifacts/doc-request'
import { PanelEdge } from '../../components/common/PanelEdge'
import { sendHere } from '../../state/actions/chat'
import { besideDocument, closeDocument, type BesideDocument } from '../../state/beside'
import { focusComposer } from '../../state/store/composer'
import { forgetDocView, rememberDocView, takeDocContext } from '../../state/store/doc-views'
import { shownTask } from '../../state/store/shown-conversation'
import { DocWaiting } from '../pane/DocWaiting'
import { placeCaret } from '../text/caret'
import { textFieldIn } from '../text/text-fields'
import { DOC_RANGE, docShare, docSplitColumns } from './share'
import './beside.css'

/** The editor is large: its place, its head and its width are there before it. */
export const LaterDocumentPane = createPart(
  async () => (await import('../DocumentPane')).DocumentPane,
  DocWaiting,
)

const OPENS_WITHIN_MS = 3000

/** Who opened the document by a key goes on in its text, and not behind the card in the chat. */
async function enterText(pane: HTMLElement): Promise<void> {
  const opener = document.activeElement
  if (!opener?.matches('button:focus-visible')) return
  const end = Date.now() + OPENS_WITHIN_MS
  while (!textFieldIn(pane) && Date.now() < end) await nextPaint()
  const text = textFieldIn(pane)
  if (text && document.activeElement === opener) placeCaret(text, 'start')
}

/** A document beside its task, whose next message knows what is looked at. */
export function DocumentBeside() {
  const shown = useStore(besideDocument)
  return shown && <OpenDocument {...shown} />
}

function OpenDocument({ artifact, opening }: BesideDocument) {
  const t = useTexts('docs')
  const pane = useRef<HTMLDivElement>(null)
  const share = useStore(docShare)
  useLayoutEffect(() => {
    const screen = pane.current?.parentElement?.style
    screen?.setProperty('--beside-columns', docSplitColumns(share))
    return () => void screen?.removeProperty('--beside-columns')
  }, [share])
  useEffect(() => {
    if (opening !== undefined && pane.current) void enterText(pane.current)
  }, [opening])
  const [isExpanded, setIsExpanded] = useState(false)
  // Where there is room for one of the two, it lies over its task.
  const { isNarrow } = useViewportBreakpoints()
  useWayBack(isNarrow || isExpanded, closeDocument)
  const [taskId] = useState(() => shownTask()?.id ?? null)
  const onViewChange = useCallback(
    (view: DocView) => {
      if (taskId !== null) rememberDocView(taskId, view)
    },
    [taskId],
  )
  useEffect(() => {
    if (taskId === null) return undefined
    return () => forgetDocView(taskId)
  }, [taskId])
  const documentId = artifactUuid(artifact)
  const projectId = artifact.projectId ?? null
  const ask = async (request: DocAskRequest) => {
    if (taskId === null) return false
    const about = { artifactId: documentId, projectId: projectId ?? 'local' }
    const { text, docContext } = docRequestMessage(about, request)
    return sendHere(text, [], {
      docContext: takeDocContext(taskId, docContext),
      skipPendingAnswer: true,
    })
  }
  return (
    <div ref={pane} className="doc-beside" data-expanded={isExpanded || undefined}>
      {!isExpanded && (
        <PanelEdge
          label={t('column.resize')}
          side="left"
          size={share}
          range={DOC_RANGE}
          onResize={docShare.set}
        />
      )}
      <LaterDocumentPane
        projectId={projectId}
        documentId={documentId}
        title={artifactTitle(artifact)}
        expanded={isExpanded}
        onToggleExpand={() => setIsExpanded(!isExpanded)}
        onClose={() => {
          closeDocument()
          // Beside a document that filled the window, it was not there until now.
          void nextPaint().then(focusComposer)
        }}
        onAskAgent={taskId === null ? undefined : ask}
        onViewChange={onViewChange}
      />
    </div>
  )
}
