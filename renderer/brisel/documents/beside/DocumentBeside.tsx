import { useCallback, useEffect, useState } from 'react'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import {
  docRequestMessage,
  type DocAskRequest,
  type DocView,
} from '../../lib/artifacts/doc-request'
import { sendHere } from '../../state/actions/chat'
import { forgetDocView, rememberDocView, takeDocContext } from '../../state/store/doc-views'
import { shownTask } from '../../state/store/shown-conversation'
import { DocumentPane } from '../DocumentPane'
import { DocColumnResizer } from './DocColumnResizer'
import './beside.css'

interface DocumentBesideProps {
  readonly artifact: ArtifactRecord
  readonly onClose: () => void
}

/** A document beside its task, whose next message knows what is looked at. */
export function DocumentBeside({ artifact, onClose }: DocumentBesideProps) {
  const [isExpanded, setIsExpanded] = useState(false)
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
  const ask = (request: DocAskRequest) => {
    if (taskId === null) return
    const about = { artifactId: documentId, projectId: projectId ?? 'local' }
    const { text, docContext } = docRequestMessage(about, request)
    void sendHere(text, [], {
      docContext: takeDocContext(taskId, docContext),
      skipPendingAnswer: true,
    })
  }
  return (
    <div className="doc-beside" data-expanded={isExpanded || undefined}>
      {!isExpanded && <DocColumnResizer />}
      <DocumentPane
        projectId={projectId}
        documentId={documentId}
        title={artifactTitle(artifact)}
        expanded={isExpanded}
        onToggleExpand={() => setIsExpanded(!isExpanded)}
        onClose={onClose}
        onAskAgent={taskId === null ? undefined : ask}
        onViewChange={onViewChange}
      />
    </div>
  )
}
