/** The small frames in which comments are written and read in the page. */
import { authorColour } from '../../../../shared/web-page/author-colour'
import { isOfInputMethod } from '../../../../shared/input-method'
import { initialOf } from './author'
import type { Comment, Said } from './wire'

const REFERENCE = /!\[[^[\]]*\]\(brisel-image:([0-9a-f]{32}\.(?:png|jpg|gif|webp))\)/g
const MOST_IMAGES = 4

export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  className = '',
  ...children: readonly (Node | string)[]
): HTMLElementTagNameMap[Name] {
  const made = document.createElement(name)
  if (className) made.className = className
  made.append(...children)
  return made
}

export interface WriterTexts {
  readonly placeholder: string
  readonly send: string
  /** What is there already, and gets no more pictures. */
  readonly text?: string
}

export interface Writer {
  readonly view: HTMLElement
  /**
   * What was not taken stays in the field, with the reason below it where one is known. Answers whether
   * this has sent something that was.
   */
  readonly settle: (isTaken: boolean, reason: string) => boolean
}

/** A field that sends with Enter. Pictures can be pasted into it. */
export function writer(
  { placeholder, send, text = '' }: WriterTexts,
  onSend: (text: string, images: readonly Blob[]) => void,
): Writer {
  const field = element('textarea')
  const images: Blob[] = []
  const strip = element('div', 'images')
  const button = element('button', 'send', '↑')
  Object.assign(field, { rows: 2, placeholder, defaultValue: text })
  button.title = send
  const post = () => {
    if (field.readOnly || (field.value.trim() === '' && images.length === 0)) return
    field.readOnly = true
    onSend(field.value, images)
  }
  button.addEventListener('click', post)
  field.addEventListener('keydown', (event) => {
    event.stopPropagation()
    // The Enter that accepts a word of an input method belongs to that.
    if (event.key !== 'Enter' || event.shiftKey || isOfInputMethod(event)) return
    event.preventDefault()
    post()
  })
  field.addEventListener('paste', (event) => {
    // Spreadsheets add a picture of the cells that were copied.
    if (event.clipboardData?.getData('text/html').includes('<table')) return
    const pasted = [...(event.clipboardData?.files ?? [])]
      .filter(({ type }) => type.startsWith('image/'))
      .slice(0, MOST_IMAGES - images.length)
    if (pasted.length === 0 || field.readOnly || text) return
    event.preventDefault()
    images.push(...pasted)
    strip.append(...pasted.map(picture))
  })
  const refusal = element('div', 'refusal')
  refusal.role = 'alert'
  const view = element('div', 'writer', strip, field, button, refusal)
  return {
    view,
    settle(isTaken, reason) {
      const isMeant = field.readOnly
      field.readOnly = false
      if (isMeant) refusal.textContent = isTaken ? '' : reason
      view.classList.toggle('is-refused', isMeant && !isTaken)
      if (!isMeant || !isTaken) return false
      field.value = ''
      strip.replaceChildren()
      images.length = 0
      return true
    },
  }
}

function picture(blob: Blob): HTMLElement {
  const image = element('img')
  image.src = URL.createObjectURL(blob)
  image.addEventListener('load', () => URL.revokeObjectURL(image.src))
  return image
}

/** Pictures by their names, as far as they have arrived. */
export type Images = ReadonlyMap<string, Blob>

/** What people can do with their own replies, and how it is called. */
export interface OwnReplies {
  readonly userId: string
  readonly texts: { readonly edit: string; readonly remove: string; readonly removeSure: string }
  readonly onEdit: (reply: Said) => void
  readonly onRemove: (reply: Said) => void
}

function actionsFor(reply: Said, { texts, onEdit, onRemove }: OwnReplies): HTMLElement {
  const edit = element('button', '', texts.edit)
  const remove = element('button', '', texts.remove)
  edit.addEventListener('click', () => onEdit(reply))
  // It is asked for twice: nothing brings a reply back.
  remove.addEventListener('click', () => {
    if (remove.classList.contains('is-sure')) return onRemove(reply)
    remove.classList.add('is-sure')
    remove.textContent = texts.removeSure
  })
  remove.addEventListener('blur', () => {
    remove.classList.remove('is-sure')
    remove.textContent = texts.remove
  })
  return element('span', 'own', edit, remove)
}

const wordsOf = ({ text }: Said): string => text.replaceAll(REFERENCE, '').trim()

/** The words of a reply to write them anew. Its pictures stay. */
export const rewritable = (reply: Said) => ({
  words: wordsOf(reply),
  whole: (words: string) =>
    [words.trim(), ...(reply.text.match(REFERENCE) ?? [])].filter(Boolean).join('\n\n'),
})

function saidBy(said: Said, images: Images, own: OwnReplies | null = null): HTMLElement {
  const { author, text } = said
  const face = element('span', 'face', initialOf(author))
  face.style.background = authorColour(author)
  const name = element('b', '', author.split('@')[0] || author)
  const shown = [...text.matchAll(REFERENCE)].flatMap(([, id = '']) => images.get(id) ?? [])
  const by = element('div', 'by', face, name)
  if (own && own.userId === said.author_user_id) by.append(actionsFor(said, own))
  return element('div', 'said', by, wordsOf(said), ...shown.map(picture))
}

export const thread = (
  comment: Comment,
  images: Images,
  own: OwnReplies | null = null,
): HTMLElement =>
  element(
    'div',
    'thread',
    saidBy(comment, images),
    ...comment.replies.map((reply) => saidBy(reply, images, own)),
  )
