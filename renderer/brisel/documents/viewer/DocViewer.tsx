import { useEffect, useState } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { ViewerModal, type ViewerProps } from '../../components/artifact/ViewerModal'
import { OpenChatButton } from '../../components/common/OpenChatButton'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import { artifactOriginConversationId, artifactUuid } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { docRequestMessage, type DocAskRequest } from '../../lib/artifacts/doc-request'
import { closeArtifact } from '../../state/artifacts/opened'
import { isViewerMaximized, toggleViewerSize } from '../../state/artifacts/viewer-layout'
import { selectTask } from '../../state/navigation'
import { notify } from '../../state/store/toasts'
import { sendFromArtifact } from '../../state/send/from-artifact'
import { DocumentPane } from '../DocumentPane'
import { createDocReview, type AskAgent } from '../review/doc-review'
import { useCommentsAvailable } from '../review/use-comments-available'
import './viewer.css'

/** Goes to the task in which the document was made. */
const askAbout =
  (artifact: ArtifactRecord): AskAgent =>
  async (request, attachments) => {
    const artifactId = artifactUuid(artifact)
    const about = { artifactId, projectId: artifact.projectId ?? 'local' }
    const { text, docContext } = docRequestMessage(about, request)
    const conversationId = artifactOriginConversationId(artifact) || null
    const isSent = await sendFromArtifact({
      artifact,
      prompt: text,
      docContext,
      conversationId,
      attachments,
      inBackground: true,
    })
    const t = sharedTranslator('artifacts')
    if (!isSent) throw new Error(t('quickEdit.errors.chatFailed'))
    notify({ type: 'success', title: t('quickEdit.sentToChat') })
  }

/** A document that was opened elsewhere than in its task, above the screen. */
export function DocViewer({ opened, isOpen }: ViewerProps) {
  const { artifact, asksToShare } = opened
  const [ask] = useState(() => askAbout(artifact))
  const [review] = useState(() => createDocReview(artifact, ask))
  const isMaximized = useStore(isViewerMaximized)
  const canComment = useCommentsAvailable(artifact)
  useEffect(() => (canComment ? review.comments.begin() : undefined), [review, canComment])
  const title = artifactTitle(artifact)
  const openTask = (id: string) => {
    closeArtifact()
    selectTask(id)
  }
  const askFromPage = (request: DocAskRequest) =>
    ask(request).then(
      () => true,
      (error: Error) => {
        notify({ type: 'danger', title: error.message })
        return false
      },
    )
  return (
    <ViewerModal isOpen={isOpen} onClose={closeArtifact} ariaLabel={title}>
      <DocumentPane
        projectId={artifact.projectId ?? null}
        documentId={artifactUuid(artifact)}
        title={title}
        maximized={isMaximized}
        onToggleMaximized={toggleViewerSize}
        onClose={closeArtifact}
        onAskAgent={askFromPage}
        asksToShare={asksToShare}
        review={review}
        canComment={canComment}
        reviewActions={<OpenChatButton artifact={artifact} shownTaskId={null} onOpen={openTask} />}
      />
    </ViewerModal>
  )
}
