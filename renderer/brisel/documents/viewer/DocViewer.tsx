import { useEffect, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { ViewerModal, type ViewerProps } from '../../components/artifact/ViewerModal'
import { OpenChatButton } from '../../components/common/OpenChatButton'
import { QuickLine } from '../../components/quick-edit/QuickLine'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import type { DocAskRequest } from '../../lib/artifacts/doc-request'
import { closeArtifact } from '../../state/artifacts/opened'
import { isViewerMaximized, toggleViewerSize } from '../../state/artifacts/viewer-layout'
import { selectTask } from '../../state/navigation'
import { tellUnsent } from '../../state/send/tell-unsent'
import { DocumentPane } from '../DocumentPane'
import { createDocReview } from '../review/doc-review'
import { useCommentsAvailable } from '../review/use-comments-available'
import { createDocRequests } from './doc-requests'
import './viewer.css'

/** A document that was opened elsewhere than in its task, above the screen. */
export function DocViewer({ opened, isOpen }: ViewerProps) {
  const t = useTexts('artifacts')
  const { artifact, asksToShare, showsComments } = opened
  const [{ ask, chat, quickEdits, noteView }] = useState(() => createDocRequests(artifact))
  const [review] = useState(() => createDocReview(artifact, ask, showsComments))
  const taskId = useStore(chat.taskId)
  useEffect(() => quickEdits.close, [quickEdits])
  const isMaximized = useStore(isViewerMaximized)
  const canComment = useCommentsAvailable(artifact)
  const isFollowed = isOpen && canComment
  useEffect(() => (isFollowed ? review.comments.begin() : undefined), [review, isFollowed])
  const title = artifactTitle(artifact)
  const openTask = (id: string) => {
    closeArtifact()
    selectTask(id)
  }
  const askFromPage = (request: DocAskRequest) =>
    ask(request).then(
      () => true,
      (error: unknown) => {
        tellUnsent(error)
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
        onViewChange={noteView}
        askLine={
          <QuickLine
            quickEdits={quickEdits}
            taskId={taskId}
            onOpenTask={openTask}
            draftKey={`change:${artifactUuid(artifact)}`}
            placeholder={t('quickEdit.placeholder')}
          />
        }
        reviewActions={<OpenChatButton artifact={artifact} shownTaskId={null} onOpen={openTask} />}
      />
    </ViewerModal>
  )
}
