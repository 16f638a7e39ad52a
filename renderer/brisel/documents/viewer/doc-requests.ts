/** What people ask of the agent in a document that no chat stands beside. */
import { sharedTranslator } from '../../../lib/i18n'
import { artifactOriginConversationId, artifactUuid } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import {
  docRequestMessage,
  type DocAskRequest,
  type DocView,
} from '../../lib/artifacts/doc-request'
import type { MessageAttachment } from '../../lib/turn/types'
import { createQuickEdits, type QuickEdits } from '../../state/artifacts/quick-edits'
import { openArtifactChat, type ArtifactChat } from '../../state/artifacts/artifact-chat'
import { notify } from '../../state/store/toasts'
import type { AskAgent } from '../review/doc-review'

interface DocRequests {
  readonly chat: ArtifactChat
  /** About a place in it. */
  readonly ask: AskAgent
  /** About the whole. The answers are read where it was asked. */
  readonly quickEdits: QuickEdits
  readonly noteView: (view: DocView) => void
}

export function createDocRequests(artifact: ArtifactRecord): DocRequests {
  const chat = openArtifactChat(artifact, artifactOriginConversationId(artifact) || null)
  const about = { artifactId: artifactUuid(artifact), projectId: artifact.projectId ?? 'local' }
  let shownTab = ''
  const send = (
    request: DocAskRequest,
    attachments?: readonly MessageAttachment[],
    id?: string,
  ) => {
    const { text, docContext } = docRequestMessage(about, request)
    return chat.send(text, { id, docContext, attachments })
  }
  const quickEdits = createQuickEdits(artifact, {
    headRevisionId: () => '',
    isDirect: () => false,
    picks: () => ({ model: null, reasoningEffort: null }),
    conversationId: chat.taskId.get,
    problems: () => [],
    promptOf: (text) => text,
    continueInChat: (request, images, id) =>
      send({ blockIds: [], quote: '', request, tabId: shownTab, mode: 'write' }, images, id),
    onChanged: () => {},
  })
  return {
    chat,
    quickEdits,
    noteView({ tab }) {
      shownTab = tab
    },
    async ask(request, attachments) {
      const t = sharedTranslator('artifacts')
      if (!(await send(request, attachments))) throw new Error(t('quickEdit.errors.chatFailed'))
      notify({ type: 'success', title: t('quickEdit.sentToChat') })
    },
  }
}
