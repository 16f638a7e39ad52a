/** The comments that no place in the page shows: on all of it, or on what is gone or hidden now. */
import { element, thread, type Images } from './bubble'
import type { Pinned } from './pins'
import type { Comment } from './wire'

export interface Rest {
  readonly view: HTMLElement
  /** Each with its card, for as long as they stand there. */
  readonly shown: () => readonly Pinned[]
  readonly draw: (comments: readonly Comment[], title: string, images: Images) => void
}

export function createRest(onPress: (pinned: Pinned) => void): Rest {
  const [summary, cards] = [element('summary'), element('div')]
  const view = element('details', 'rest', summary, cards)
  view.hidden = true
  let shown: readonly Pinned[] = []
  let drawn = ''
  return {
    view,
    shown: () => (view.open ? shown : []),
    draw(comments, title, images) {
      const now = JSON.stringify([comments, title, images.size])
      if (now === drawn) return
      drawn = now
      view.hidden = comments.length === 0
      summary.textContent = `${title} · ${comments.length}`
      shown = comments.map((comment) => {
        // What was answered is there when it is opened.
        const target = element('button', 'card', thread({ ...comment, replies: [] }, images))
        target.addEventListener('click', () => onPress({ comment, target }))
        return { comment, target }
      })
      cards.replaceChildren(...shown.map(({ target }) => target))
    },
  }
}
