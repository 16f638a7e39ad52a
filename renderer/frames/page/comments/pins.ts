import { elementFor, isShown } from './anchor'
import { authorColour } from '../../../../shared/web-page/author-colour'
import { initialOf } from './author'
import { element } from './bubble'
import { boxOf } from './floating'
import type { Comment } from './wire'

/** A comment whose place can be seen. */
export interface Pinned {
  readonly comment: Comment
  readonly target: Element
}

/** Those whose place can be seen. */
export const pinnedIn = (comments: readonly Comment[]): readonly Pinned[] =>
  comments.flatMap((comment) => {
    const target = comment.selector ? elementFor(comment.selector) : null
    return target && isShown(target) ? [{ comment, target }] : []
  })

/** Why the others cannot be seen: their place is hidden now, or gone. */
export const statesOf = (comments: readonly Comment[], pinned: readonly Pinned[]) =>
  Object.fromEntries(
    comments
      .filter(({ id, selector }) => selector && !pinned.some(({ comment }) => comment.id === id))
      .map(({ id, selector }) => [id, elementFor(selector ?? '') ? 'hidden' : 'orphan']),
  )

/** Pins at the same element stand side by side. */
export function drawPins(
  pinned: readonly Pinned[],
  onPress: (pinned: Pinned) => void,
): readonly HTMLElement[] {
  const taken = new Map<Element, number>()
  return pinned.map((one) => {
    const { comment, target } = one
    const before = taken.get(target) ?? 0
    taken.set(target, before + 1)
    const pin = element('button', 'pin', initialOf(comment.author))
    const { left, top } = boxOf(target)
    pin.classList.toggle('is-resolved', comment.status !== 'open')
    pin.style.background = authorColour(comment.author)
    pin.style.left = `${Math.max(2, left - 20 + before * 16)}px`
    pin.style.top = `${Math.max(2, top - 12)}px`
    pin.title = comment.text
    pin.addEventListener('click', () => onPress(one))
    return pin
  })
}
