/** What people say about an open document, and the places that they speak of. */
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { createStore, type Store } from '../../../lib/store'
import type { DocAskRequest } from '../../lib/artifacts/doc-request'
import { artifactKeyFromUuid, artifactUuid } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { commentAgentRequest } from '../../lib/comments/agent-request'
import { docBlockAnchor, type DocAnchor } from '../../lib/comments/doc-anchors'
import type { Thread } from '../../lib/comments/thread'
import type { MessageAttachment } from '../../lib/turn/types'
import { createCommentPictures, type CommentPictures } from '../../state/comments/images'
import { createCommentThreads, type CommentThreads } from '../../state/comments/threads'
import type { DocComment } from '../body/requests'

/** Sends what somebody asks of the agent. Fails with a reason for people. */
export type AskAgent = (
  request: DocAskRequest,
  attachments?: readonly MessageAttachment[],
) => Promise<void>

export interface DocReview {
  readonly comments: CommentThreads
  readonly pictures: CommentPictures
  readonly isOpen: Store<boolean>
  /** A press on the document begins a comment. */
  readonly isPlacing: Store<boolean>
  /** The thread under the pointer, and the one whose place was asked for. */
  readonly pointed: Store<string>
  readonly focused: Store<string>
  /** The comment that is on its way to the agent. */
  readonly starting: Store<string>
  readonly toggle: () => void
  readonly post: (
    place: DocComment | null,
    text: string,
    images?: readonly File[],
  ) => Promise<boolean>
  readonly reply: (id: string, text: string, images: readonly File[]) => Promise<boolean>
  /** @param tabId the one that is looked at, for a comment that has no place */
  readonly askAgent: (thread: Thread, place: DocAnchor | undefined, tabId: string) => Promise<void>
}

/** @param isOpenFirst the comments are what the document was opened for */
export function createDocReview(
  artifact: ArtifactRecord,
  ask: AskAgent,
  isOpenFirst: boolean,
): DocReview {
  const comments = createCommentThreads(() => artifactKeyFromUuid(artifactUuid(artifact)))
  const pictures = createCommentPictures(artifact, comments.fail)
  const isOpen = createStore(isOpenFirst)
  const isPlacing = createStore(isOpenFirst)
  const starting = createStore('')
  const setOpen = (next: boolean) => {
    isOpen.set(next)
    isPlacing.set(next)
  }

  return {
    comments,
    pictures,
    isOpen,
    isPlacing,
    starting,
    pointed: createStore(''),
    focused: createStore(''),
    toggle: () => setOpen(!isOpen.get()),
    async post(place, text, images = []) {
      if (!isOpen.get()) isOpen.set(true)
      const whole = await pictures.attach(text, images)
      const selector = place && docBlockAnchor(place.tab, place.blockIds, place.quote)
      return whole !== null && comments.create({ selector, text: whole, revisionId: null })
    },
    async reply(id, text, images) {
      const whole = await pictures.attach(text, images)
      return whole !== null && comments.reply(id, whole)
    },
    async askAgent(thread, place, tabId) {
      if (starting.get()) return
      starting.set(thread.id)
      try {
        const request = {
          blockIds: place?.blockIds ?? [],
          quote: '',
          request: commentAgentRequest(thread),
          tabId: place?.tabId ?? tabId,
          mode: 'edit',
        } as const
        await ask(request, await pictures.attachmentsOf(thread))
      } catch (error) {
        comments.fail(messageOf(error, sharedTranslator('artifacts')('viewer.sendToAgentFailed')))
      }
      starting.set('')
    },
  }
}
