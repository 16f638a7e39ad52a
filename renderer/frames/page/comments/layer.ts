/**
 * Comments in the page itself: each stands at what it is about, and a press on something begins one.
 * Whoever shows the page keeps them; this only draws and asks.
 */
import { isRecord } from '../../../../shared/json'
import { elementFor, isShown, selectorOf } from './anchor'
import { colourOf, initialOf } from './author'
import { element, thread, writer, type WriterTexts } from './bubble'
import { STYLE } from './layer-style'
import { hear, readComments, tell, type Comment } from './wire'

const TEXTS = { placeholder: 'Add a comment…', reply: 'Reply…', send: 'Send' }
const GAP = 8

function start(): void {
  const host = element('vekko-comments' as 'div')
  const root = host.attachShadow({ mode: 'closed' })
  const outline = element('div', 'outline')
  const pins = element('div')
  root.append(element('style', '', STYLE), pins, outline)
  outline.hidden = true
  document.documentElement.append(host)

  let comments: readonly Comment[] = []
  let texts = TEXTS
  let isPlacing = false
  let bubble: HTMLElement | null = null
  /** The comment that is open, or the element that a new one is about. */
  let opened: string | Element | null = null
  const images = new Map<string, Blob>()

  const boxOf = (target: Element) => {
    const { left, top, width, height } = target.getBoundingClientRect()
    return { left: left + scrollX, top: top + scrollY, width, height }
  }
  const showOutline = (target: Element | null) => {
    outline.hidden = !target
    if (!target) return
    const { left, top, width, height } = boxOf(target)
    Object.assign(outline.style, {
      left: `${left - 2}px`,
      top: `${top - 2}px`,
      width: `${width + 4}px`,
      height: `${height + 4}px`,
    })
  }
  const close = () => {
    bubble?.remove()
    bubble = null
    opened = null
    showOutline(null)
  }
  const show = (target: Element, ...content: readonly Node[]) => {
    bubble?.remove()
    bubble = element('div', 'bubble', ...content)
    root.append(bubble)
    const { left, top, height } = boxOf(target)
    const room = document.documentElement.clientWidth + scrollX - bubble.offsetWidth - GAP
    const below = top + Math.min(height, 60) + GAP
    const isLow = below - scrollY + bubble.offsetHeight > innerHeight
    const above = Math.max(scrollY + GAP, top - bubble.offsetHeight - GAP)
    bubble.style.left = `${Math.max(GAP, Math.min(left, room))}px`
    bubble.style.top = `${isLow ? above : below}px`
    showOutline(target)
  }

  const writerTexts = (placeholder: string): WriterTexts => ({ placeholder, send: texts.send })
  const openThread = (comment: Comment, target: Element) => {
    const answer = writer(writerTexts(texts.reply), (text, pictures) =>
      tell('reply', { id: comment.id, text, images: pictures }),
    )
    opened = comment.id
    show(target, thread(comment, images), answer)
  }
  const openNew = (target: Element) => {
    const field = writer(writerTexts(texts.placeholder), (text, pictures) => {
      tell('create', { selector: selectorOf(target), text, images: pictures })
      close()
    })
    opened = target
    show(target, field)
    field.querySelector('textarea')?.focus()
  }

  const pinned = () =>
    comments.flatMap((comment) => {
      const target = comment.selector ? elementFor(comment.selector) : null
      return target && isShown(target) ? [{ comment, target }] : []
    })
  let told = ''
  function draw(): void {
    const places = pinned()
    const taken = new Map<Element, number>()
    pins.replaceChildren(
      ...places.map(({ comment, target }) => {
        const before = taken.get(target) ?? 0
        taken.set(target, before + 1)
        const pin = element('button', 'pin', initialOf(comment.author))
        const { left, top } = boxOf(target)
        pin.classList.toggle('is-resolved', comment.status !== 'open')
        pin.style.background = colourOf(comment.author)
        pin.style.left = `${Math.max(2, left - 12 + before * 16)}px`
        pin.style.top = `${Math.max(2, top - 12)}px`
        pin.title = comment.text
        pin.addEventListener('click', () =>
          opened === comment.id ? close() : openThread(comment, target),
        )
        return pin
      }),
    )
    const states = Object.fromEntries(
      comments
        .filter(({ id, selector }) => selector && !places.some(({ comment }) => comment.id === id))
        .map(({ id, selector }) => [id, elementFor(selector ?? '') ? 'hidden' : 'orphan']),
    )
    if (JSON.stringify(states) === told) return
    told = JSON.stringify(states)
    tell('anchor-states', { states })
  }
  let isDue = false
  const redraw = () => {
    if (isDue) return
    isDue = true
    requestAnimationFrame(() => {
      isDue = false
      draw()
    })
  }
  const refreshBubble = () => {
    const open = pinned().find(({ comment }) => comment.id === opened)
    const isWriting = Boolean(bubble?.querySelector('textarea')?.value)
    if (open && !isWriting) openThread(open.comment, open.target)
  }

  const place = (on: boolean) => {
    isPlacing = on
    document.documentElement.style.cursor = on ? 'crosshair' : ''
    close()
    tell('mode', { active: on })
  }
  /** With Alt what holds the element is meant. */
  const meant = ({ target, altKey }: MouseEvent): Element | null => {
    if (!(target instanceof Element) || host.contains(target)) return null
    const whole = altKey ? (target.parentElement ?? target) : target
    return whole === document.documentElement ? document.body : whole
  }
  addEventListener(
    'pointermove',
    (event) => {
      if (isPlacing && !bubble) showOutline(meant(event))
    },
    true,
  )
  for (const type of ['pointerdown', 'mousedown', 'mouseup', 'click'] as const) {
    addEventListener(
      type,
      (event) => {
        const target = isPlacing ? meant(event) : null
        if (!target) return
        event.preventDefault()
        event.stopImmediatePropagation()
        if (type !== 'click') return
        if (bubble) close()
        else openNew(target)
      },
      true,
    )
  }
  addEventListener('keydown', ({ key }) => {
    if (key !== 'Escape') return
    if (bubble) close()
    else if (isPlacing) place(false)
  })

  hear((type, message) => {
    const at = pinned().find(({ comment }) => comment.id === message['commentId'])
    if (type === 'list') {
      comments = readComments(message['comments'])
      if (isRecord(message['texts'])) texts = { ...TEXTS, ...message['texts'] }
      draw()
      refreshBubble()
    } else if (type === 'images' && isRecord(message['images'])) {
      for (const [id, blob] of Object.entries(message['images'])) {
        if (blob instanceof Blob) images.set(id, blob)
      }
      refreshBubble()
    } else if (type === 'enter-mode' || type === 'exit-mode') place(type === 'enter-mode')
    else if (type === 'hl-on') showOutline(at?.target ?? null)
    else if (type === 'hl-off' && !bubble) showOutline(null)
    else if (type === 'focus' && at) {
      at.target.scrollIntoView({ block: 'center', behavior: 'smooth' })
      showOutline(at.target)
    }
  })
  new MutationObserver(redraw).observe(document.body, {
    childList: true,
    subtree: true,
    characterData: true,
    attributes: true,
  })
  new ResizeObserver(redraw).observe(document.body)
  addEventListener('resize', redraw)
  addEventListener('scroll', redraw, true)
  tell('ready')
}

export function startComments(): void {
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', start, { once: true })
  else start()
}
