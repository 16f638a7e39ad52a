/** Keeps the comments that stand in a shown page in step with the list. */
import { endAll } from '../../../lib/end-all'
import { asRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { createStore, type Store } from '../../../lib/store'
import { imagesFromPage, threadImageRefs } from '../../lib/comments/images'
import type { Said, Thread } from '../../lib/comments/thread'
import type { CommentPictures } from '../../state/comments/images'
import type { CommentThreads } from '../../state/comments/threads'
import type { CommentedPagePort } from '../artifact/page-port'

export interface PageComments {
  /** A press in the page begins a comment. Only the page says so. */
  readonly isPlacing: Store<boolean>
  /** Of comments whose place cannot be seen: hidden now, or gone. */
  readonly anchorStates: Store<Readonly<Record<string, unknown>>>
  readonly setPlacing: (on: boolean) => void
  /** While it is off, the page is as it is for others. */
  readonly show: (on: boolean) => void
  readonly point: (type: 'focus' | 'hl-on' | 'hl-off', threadId: string) => void
  /** The thread that is pointed at beside the page, for what is drawn without one. */
  readonly pointed: Store<string>
  readonly begin: () => () => void
}

interface Bridged {
  readonly port: CommentedPagePort['comments']
  readonly comments: CommentThreads
  readonly pictures: CommentPictures
  readonly create: (
    selector: string | null,
    text: string,
    images: readonly File[],
  ) => Promise<boolean>
  readonly reply: (id: string, text: string, images: readonly File[]) => Promise<boolean>
}

const shownSaid = ({ id, text, email, userId, isEdited, at }: Said): JsonRecord => ({
  id,
  text,
  author: email,
  author_user_id: userId || null,
  edited_at: isEdited || null,
  created_at: Math.floor(at / 1000),
})

const shownThread = (thread: Thread): JsonRecord => ({
  ...shownSaid(thread),
  selector: thread.selector || null,
  status: thread.status,
  replies: thread.replies.map(shownSaid),
})

export function createPageComments(bridged: Bridged): PageComments {
  const { port, comments, pictures } = bridged
  const isPlacing = createStore(false)
  const anchorStates = createStore<Readonly<Record<string, unknown>>>({})
  const pointed = createStore('')
  let isShown = false
  /** The page may not listen yet: it is asked again when it does. */
  let wantsPlacing = false
  const sent = new Set<string>()

  function list(): void {
    const t = sharedTranslator('artifacts')
    const { threads, viewer } = comments.state.get()
    const shown = isShown ? threads.filter(({ status }) => status !== 'dismissed') : []
    port.post({
      type: 'list',
      comments: shown.map(shownThread),
      viewer: viewer && { user_id: viewer.userId },
      texts: {
        placeholder: t('comments.composer.placeholder'),
        reply: t('comments.card.replyPlaceholder'),
        send: t('comments.composer.send'),
        edit: t('comments.card.edit'),
        remove: t('common.delete'),
        removeSure: t('comments.card.deleteReplySure'),
      },
    })
    for (const { id } of shown.flatMap(threadImageRefs)) {
      if (sent.has(id)) continue
      sent.add(id)
      pictures.load(id).then(
        (image) => port.post({ type: 'images', images: { [id]: image } }),
        () => sent.delete(id),
      )
    }
  }

  /** Until then the page keeps what was written in it. */
  const tellWhenSent = async (sending: Promise<boolean>) =>
    port.post({ type: 'sent', isTaken: await sending })

  const hear = (message: JsonRecord) => {
    switch (message['type']) {
      case 'ready':
        sent.clear()
        isPlacing.set(false)
        list()
        if (wantsPlacing) port.post({ type: 'enter-mode' })
        return
      case 'mode':
        isPlacing.set(message['active'] === true)
        if (message['active'] === true) wantsPlacing = false
        return
      case 'anchor-states':
        if (isShown) anchorStates.set(asRecord(message['states']))
        return
      default:
        // Nobody writes in a layer that they don't see.
        if (isShown) write(message)
    }
  }
  const write = (message: JsonRecord) => {
    const [id, text] = [textOf(message['id']), textOf(message['text'])]
    const reply = textOf(message['replyId'])
    const images = imagesFromPage(message['images'])
    switch (message['type']) {
      case 'create':
        return void tellWhenSent(bridged.create(textOf(message['selector']) || null, text, images))
      case 'reply':
        return void tellWhenSent(bridged.reply(id, text, images))
      case 'status':
        return void comments.setStatus(id, textOf(message['status']))
      case 'edit':
        return void comments.edit(id, text)
      case 'delete':
        return void comments.remove(id)
      case 'edit-reply':
        return void tellWhenSent(comments.editReply(id, reply, text))
      case 'delete-reply':
        return void comments.removeReply(id, reply)
    }
  }
  const setPlacing = (on: boolean) => {
    wantsPlacing = on
    port.post({ type: on ? 'enter-mode' : 'exit-mode' })
  }
  return {
    isPlacing,
    anchorStates,
    setPlacing,
    show(on) {
      isShown = on
      list()
      setPlacing(on)
    },
    point(type, commentId) {
      port.post({ type, commentId })
      pointed.set(type === 'hl-off' ? '' : commentId)
    },
    pointed,
    begin() {
      return endAll([port.listen(hear), comments.state.subscribe(() => isShown && list())])
    },
  }
}
