/** What people say about the open artifact, in the page and beside it, and how the agent takes it up. */
import { textOf } from '../../../../../shared/json'
import { makeMessageKey } from '../../../../lib/drafts/message-key'
import { endAll } from '../../../../lib/end-all'
import { sharedTranslator } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { createStore, type Store } from '../../../../lib/store'
import { discardAgentRepair, requestAgentRepair } from '../../../api/artifact-repairs'
import { refusalDetail } from '../../../api/artifact-workspace'
import type { CommentedPagePort } from '../../../components/artifact/page-port'
import type { AgentState } from '../../../components/comments/CommentCard'
import { createPageComments, type PageComments } from '../../../components/comments/frame-bridge'
import { commentsKeyOf } from '../../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { commentAgentRequest } from '../../../lib/comments/agent-request'
import { isOpenThread, type Said, type Thread } from '../../../lib/comments/thread'
import type { MessageAttachment } from '../../../lib/turn/types'
import type { QuickEdits } from '../../../state/artifacts/quick-edits'
import type { Suggestions } from '../../../state/artifacts/suggestions'
import type { Workspace } from '../../../state/artifacts/workspace'
import { createCommentPictures, type CommentPictures } from '../../../state/comments/images'
import { artifacts, knownArtifact } from '../../../state/data/artifacts'
import { createCommentThreads, type CommentThreads } from '../../../state/comments/threads'
import type { ArtifactChat } from '../../../state/artifacts/artifact-chat'
import type { PageLoading } from '../page-loading'

export interface Review {
  readonly comments: CommentThreads
  readonly pictures: CommentPictures
  readonly page: PageComments
  /** The comment that is on its way to the agent. */
  readonly starting: Store<string>
  readonly post: (
    selector: string | null,
    text: string,
    images: readonly File[],
  ) => Promise<boolean>
  readonly reply: (id: string, text: string, images: readonly File[]) => Promise<boolean>
  readonly askAgent: (thread: Thread) => Promise<void>
  /** Somebody else has just said something. */
  readonly hasNews: Store<boolean>
  readonly begin: () => () => void
  /** Hears what others say, for as long as somebody can see it. */
  readonly follow: () => () => void
}

interface Reviewed {
  readonly artifact: ArtifactRecord
  readonly chat: ArtifactChat
  readonly port: CommentedPagePort
  readonly workspace: Workspace
  readonly quickEdits: QuickEdits
  readonly suggestions: Suggestions
  readonly loading: PageLoading
}

const NEWS_MS = 6000
const RUNNING = ['running', 'handing-off']

export function agentStateOf(
  { id }: Thread,
  { exchanges, queue }: ReturnType<QuickEdits['state']['get']>,
  starting: string,
): AgentState {
  const isWorking = exchanges.some(
    ({ threadId, reply }) => threadId === id && RUNNING.includes(reply.state),
  )
  if (isWorking) return 'working'
  if (queue.some(({ threadId }) => threadId === id)) return 'queued'
  return starting === id ? 'starting' : 'idle'
}

const saidForAgent = ({ text, email, userId, at }: Said) => ({
  text,
  author: { email, user_id: userId || null },
  createdAt: at ? new Date(at).toISOString() : null,
})

export function createReview(reviewed: Reviewed): Review {
  const { artifact, port, workspace, quickEdits, suggestions } = reviewed
  const keyOf = () => commentsKeyOf(knownArtifact(artifact))
  const threads = createCommentThreads(keyOf)
  const comments: CommentThreads = {
    ...threads,
    async setStatus(id, status) {
      const isSet = await threads.setStatus(id, status)
      const problem = isSet && status === 'resolved' ? await suggestions.release(id) : ''
      if (problem) threads.fail(problem)
      return isSet
    },
  }
  const pictures = createCommentPictures(artifact, comments.fail)
  const starting = createStore('')
  const hasNews = createStore(false)
  const t = sharedTranslator('artifacts')
  const headId = () => workspace.state.get().source?.revision.id ?? null

  const post: Review['post'] = async (selector, text, images) => {
    const whole = await pictures.attach(text, images)
    return whole !== null && comments.create({ selector, text: whole, revisionId: headId() })
  }
  const reply: Review['reply'] = async (id, text, images) => {
    const whole = await pictures.attach(text, images)
    return whole !== null && comments.reply(id, whole)
  }
  const page = createPageComments({
    port: port.comments,
    comments,
    pictures,
    create: post,
    reply,
  })

  /** For artifacts that only the agent itself can change. */
  async function askInChat(thread: Thread, attachments: readonly MessageAttachment[]) {
    const conversationId = await reviewed.chat.find()
    const { prompt, repair } = await requestAgentRepair(artifact, {
      expectedRevisionId: headId() ?? '',
      commentThreadId: thread.id,
      selector: thread.selector || null,
      thread: [thread, ...thread.replies].map(saidForAgent),
      conversationId,
      previewErrors: reviewed.loading.problems.get(),
    })
    const id = makeMessageKey()
    const isSent = await reviewed.chat.send(prompt, { id, attachments }).catch(() => false)
    if (!isSent || !(await reviewed.chat.arrives(id))) {
      // Nobody works on it, and it would keep the agent from all other comments.
      if (repair) await discardAgentRepair(artifact, repair.id).catch(() => null)
      throw new Error(t('viewer.agentCouldNotStart'))
    }
    await workspace.load()
  }

  async function askAgent(thread: Thread): Promise<void> {
    const { id } = thread
    if (agentStateOf(thread, quickEdits.state.get(), starting.get()) !== 'idle') return
    starting.set(id)
    try {
      const images = await pictures.attachmentsOf(thread)
      const { canQuickEdit } = workspace.state.get().source?.capabilities ?? {}
      if (canQuickEdit === true) {
        quickEdits.send(commentAgentRequest(thread), { images, threadId: id })
      } else {
        await askInChat(thread, images)
      }
    } catch (error) {
      const { repairId, commentThreadId } = refusalDetail(error)
      if (repairId) {
        const blocker = { repairId: textOf(repairId), threadId: textOf(commentThreadId) }
        suggestions.noteBlocker(blocker)
      } else comments.fail(messageOf(error, t('viewer.sendToAgentFailed')))
    }
    starting.set('')
  }

  /** What the agent has done is resolved, and what was taken back is open again. */
  function followChanges(): () => void {
    const noted = new Map<string, string>()
    return quickEdits.state.subscribe(() => {
      for (const { id, threadId, reply: done } of quickEdits.state.get().exchanges) {
        const now = done.undo === 'done' ? 'undone' : done.state
        if (!threadId || noted.get(id) === now) continue
        noted.set(id, now)
        const thread = comments.state.get().threads.find((one) => one.id === threadId)
        if (!thread) continue
        if (now === 'applied' && !done.error && isOpenThread(thread))
          void comments.setStatus(threadId, 'resolved')
        if (now === 'undone' && !isOpenThread(thread)) void comments.setStatus(threadId, 'open')
      }
    })
  }

  function tellNews(): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined
    const end = comments.begin(() => {
      clearTimeout(timer)
      hasNews.set(true)
      timer = setTimeout(() => hasNews.set(false), NEWS_MS)
    })
    return () => {
      clearTimeout(timer)
      end()
    }
  }

  /** Once it is shared, its comments can lie elsewhere. */
  function followThreads(): () => void {
    let key = keyOf()
    let end = tellNews()
    const endKey = artifacts.subscribe(() => {
      if (keyOf() === key) return
      key = keyOf()
      end()
      end = tellNews()
    })
    return endAll([endKey, () => end()])
  }

  return {
    comments,
    pictures,
    page,
    starting,
    hasNews,
    post,
    reply,
    askAgent,
    begin() {
      return endAll([page.begin(), followChanges()])
    },
    follow: followThreads,
  }
}
