/**
 * Comments in the page itself: each stands at what it is about, and a press on something begins one.
 * Whoever shows the page keeps them; this only draws and asks.
 */
import { asRecord, asText, isRecord } from '../../../../shared/json'
import { selectorOf } from './anchor'
import {
  element,
  rewritable,
  thread,
  writer,
  type OwnReplies,
  type Writer,
  type WriterTexts,
} from './bubble'
import { createFloating } from './floating'
import { STYLE } from './layer-style'
import { drawPins, pinnedIn, statesOf, type Pinned } from './pins'
import { createPlacing } from './placing'
import { createRest } from './rest'
import { hear, readComments, tell, type Comment, type Said } from './wire'

/**
 * A 'list' message that brings texts is laid over these, so a name it leaves out falls back to the
 * word here, not to that of an earlier message.
 */
const TEXTS = {
  placeholder: 'Add a comment…',
  reply: 'Reply…',
  send: 'Send',
  /** Named where nothing else lists the comments that have no place. */
  rest: '',
  /** Offered where whoever shows the page names them. */
  edit: '',
  remove: '',
  removeSure: '',
}

function start(): void {
  const host = element('vekko-comments' as 'div')
  // Listeners outside the root see the host as the target of whatever happens inside it. So
  // host.contains(target) in createPlacing holds for a press on a pin or in the bubble, and such a
  // press is let through.
  const root = host.attachShadow({ mode: 'closed' })
  const pins = element('div')
  root.append(element('style', '', STYLE), pins)
  const floating = createFloating(root)
  document.documentElement.append(host)

  let comments: readonly Comment[] = []
  let texts = TEXTS
  /** Who reads here. Empty for strangers. */
  let viewerId = ''
  const images = new Map<string, Blob>()
  /** The comment that is open. */
  let opened: string | null = null
  let writing: Writer | null = null
  // The states sent last, as text, since statesOf makes a new object each time.
  let told = ''

  const close = () => {
    floating.close()
    opened = null
  }
  /** Words that somebody has begun stay, and lead back to them. */
  const leave = () => {
    if (!floating.holdsWords()) close()
  }
  const writerTexts = (placeholder: string): WriterTexts => ({ placeholder, send: texts.send })
  // The reply's words move into the writer, under the comment without its replies. opened still
  // names the comment, so once the change is sent refreshThread can bring back the whole thread.
  const editReply = ({ comment, target }: Pinned, reply: Said) => {
    if (floating.holdsWords()) return
    const { words, whole } = rewritable(reply)
    writing = writer({ ...writerTexts(texts.reply), text: words }, (text) =>
      tell('edit-reply', { id: comment.id, replyId: reply.id, text: whole(text) }),
    )
    floating.open(target, thread({ ...comment, replies: [] }, images), writing.view)
    writing.view.querySelector('textarea')?.focus()
  }
  const ownReplies = (pinned: Pinned): OwnReplies | null =>
    texts.edit && viewerId
      ? {
          userId: viewerId,
          texts,
          onEdit: (reply) => editReply(pinned, reply),
          onRemove: ({ id: replyId }) => tell('delete-reply', { id: pinned.comment.id, replyId }),
        }
      : null
  // Serves a press and a refresh alike, with a new writer each time; refreshThread therefore holds
  // back while somebody writes.
  const openThread = (pinned: Pinned) => {
    const { comment, target } = pinned
    writing = writer(writerTexts(texts.reply), (text, pictures) =>
      tell('reply', { id: comment.id, text, images: pictures }),
    )
    opened = comment.id
    floating.open(target, thread(comment, images, ownReplies(pinned)), writing.view)
  }
  const openNew = (target: Element) => {
    // The selector is made on sending, from the page as it stands then.
    writing = writer(writerTexts(texts.placeholder), (text, pictures) =>
      tell('create', { selector: selectorOf(target), text, images: pictures }),
    )
    // Tells 'sent' that there is no thread to go back to, so it closes the bubble.
    opened = null
    floating.open(target, writing.view)
    writing.view.querySelector('textarea')?.focus()
  }
  const press = (one: Pinned) => {
    if (floating.holdsWords()) return
    if (opened === one.comment.id) close()
    else openThread(one)
  }
  const rest = createRest(press)
  root.append(rest.view)
  const placing = createPlacing({
    host,
    onPoint: (target) => floating.isOpen() || floating.outline(target),
    onPress(target) {
      // With a bubble open, a press only leaves it; the next one begins a comment.
      if (floating.isOpen()) leave()
      else openNew(target)
    },
  })
  const place = (on: boolean) => {
    placing.set(on)
    leave()
    tell('mode', { active: on })
  }

  function draw(): void {
    const pinned = pinnedIn(comments)
    pins.replaceChildren(...drawPins(pinned, press))
    const others = comments.filter((comment) => !pinned.some((one) => one.comment === comment))
    if (texts.rest) rest.draw(others, texts.rest, images)
    const states = statesOf(comments, pinned)
    if (JSON.stringify(states) === told) return
    told = JSON.stringify(states)
    tell('anchor-states', { states })
  }
  const refreshThread = () => {
    // Looked up anew, since each list brings new objects and a draw may bring new cards. Cards
    // count only while their list is unfolded.
    const places = [...pinnedIn(comments), ...rest.shown()]
    const open = places.find(({ comment }) => comment.id === opened)
    if (open && !floating.isWrittenIn()) openThread(open)
  }

  hear((type, message) => {
    const target = pinnedIn(comments).find(
      ({ comment }) => comment.id === message['commentId'],
    )?.target
    switch (type) {
      case 'list':
        comments = readComments(message['comments'])
        viewerId = asText(asRecord(message['viewer'])['user_id'])
        if (isRecord(message['texts'])) texts = { ...TEXTS, ...message['texts'] }
        // Texts and viewer must be set by now: draw reads texts.rest, and refreshThread needs the
        // cards that draw makes.
        draw()
        return refreshThread()
      case 'sent':
        if (!writing?.settle(message['isTaken'] === true, asText(message['reason']))) return
        return opened ? refreshThread() : close()
      case 'images':
        keepImages(message['images'], images)
        draw()
        return refreshThread()
      case 'enter-mode':
      case 'exit-mode':
        return place(type === 'enter-mode')
      case 'hl-on':
        return floating.outline(target ?? null)
      case 'hl-off':
        if (!floating.isOpen()) floating.outline(null)
        return
      case 'focus':
        target?.scrollIntoView({ block: 'center', behavior: 'smooth' })
        if (target) floating.outline(target)
    }
  })
  const hearEscape = ({ key, isComposing }: KeyboardEvent) => {
    // An Escape during composition belongs to the input method. Otherwise one press takes one
    // step: with a bubble open in placing mode, the first leaves the bubble, and the mode ends
    // only once none is open.
    if (key !== 'Escape' || isComposing) return
    if (floating.isOpen()) leave()
    else if (placing.isOn()) place(false)
  }
  // Ahead of the field, which keeps its keys to itself.
  addEventListener('keydown', hearEscape, true)
  followLayout(draw)
  // Last, because the answer needs the listener that hear has added.
  tell('ready')
}

function keepImages(told: unknown, images: Map<string, Blob>): void {
  if (!isRecord(told)) return
  for (const [id, blob] of Object.entries(told)) {
    if (blob instanceof Blob) images.set(id, blob)
  }
}

/** Draws again, at most once a frame, after whatever may have moved an element. */
function followLayout(draw: () => void): void {
  let isDue = false
  const redraw = () => {
    if (isDue) return
    isDue = true
    requestAnimationFrame(() => {
      // Cleared before drawing, so that a change made meanwhile, or a draw that throws, doesn't
      // block the next frame.
      isDue = false
      draw()
    })
  }
  new MutationObserver(redraw).observe(document.body, {
    childList: true,
    subtree: true,
    characterData: true,
    attributes: true,
  })
  new ResizeObserver(redraw).observe(document.body)
  addEventListener('resize', redraw)
  // A scroll of an element inside the page doesn't bubble; capturing lets the window see it too.
  addEventListener('scroll', redraw, true)
}

export function startComments(): void {
  // followLayout observes document.body, which may not exist while the page is still being parsed.
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', start, { once: true })
  else start()
}
