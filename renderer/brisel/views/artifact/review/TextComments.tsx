import { useEffect, useRef, useState, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { endAll } from '../../../../lib/end-all'
import { onEvent } from '../../../../lib/page/on-event'
import { useStore } from '../../../../lib/store'
import { Popover } from '../../../../ui'
import { CommentComposer } from '../../../components/comments/CommentComposer'
import { isOpenThread } from '../../../lib/comments/thread'
import { passageSelector, quoteOf, readPassages } from '../../../lib/comments/passages'
import { useSession } from '../session'
import '../viewer.css'
import './text-comments.css'

interface Passage {
  readonly quote: string
  readonly range: Range
}

/** A text whose words can be marked and commented on. What was commented on stands out in it. */
export function TextComments({ children }: { readonly children: ReactNode }) {
  const { layers } = useSession()
  const isOpen = useStore(layers.shown) === 'comments'
  const area = useRef<HTMLDivElement>(null)
  const [passage, setPassage] = useState<Passage | null>(null)
  useEffect(() => {
    if (!isOpen) return
    const read = ({ target }: Event) => {
      const { current } = area
      const selection = getSelection()
      // The comment's own field lies above the text.
      if (!current || !selection || (target instanceof Element && target.closest('.popup'))) return
      const quote = selection.toString().trim()
      const range = selection.rangeCount > 0 ? selection.getRangeAt(0).cloneRange() : null
      const isInside = range !== null && current.contains(range.commonAncestorContainer)
      setPassage(quote && isInside ? { quote, range } : null)
    }
    return endAll([onEvent(document, 'pointerup', read), onEvent(document, 'keyup', read)])
  }, [isOpen])
  return (
    <div className="text-preview" ref={area}>
      {children}
      {isOpen && <Marks area={area} passage={passage} />}
      {isOpen && passage && <PassageComment passage={passage} onClose={() => setPassage(null)} />}
    </div>
  )
}

function PassageComment(props: { readonly passage: Passage; readonly onClose: () => void }) {
  const { passage, onClose } = props
  const t = useTexts('artifacts')
  const { review, workspace, opened } = useSession()
  const { quote, range } = passage
  const post = async (text: string, images: readonly File[]) => {
    const { source } = workspace.state.get()
    const selector = passageSelector({
      quote,
      path: source?.path || (opened.artifact.primary ?? ''),
      revisionId: source?.revision.id ?? null,
    })
    const isDone = await review.post(selector, text, images)
    if (isDone) onClose()
    return isDone
  }
  return (
    <Popover
      open
      anchor={range.getBoundingClientRect()}
      onOpenChange={(open) => !open && onClose()}
      className="passage-comment"
      ariaLabel={t('selectionComment.ariaLabel')}
    >
      <blockquote>{`“${quote}”`}</blockquote>
      <CommentComposer
        draft={review.comments.draftOf(quote)}
        placeholder={t('selectionComment.placeholder')}
        ariaLabel={t('selectionComment.ariaLabel')}
        onPost={post}
      />
    </Popover>
  )
}

interface MarksProps {
  readonly area: { readonly current: HTMLElement | null }
  readonly passage: Passage | null
}

/** Draws nothing of its own: the words keep their place in the text. */
function Marks({ area, passage }: MarksProps) {
  const { comments, page } = useSession().review
  const { threads } = useStore(comments.state)
  const pointed = useStore(page.pointed)
  useEffect(() => {
    if (!area.current) return
    const find = readPassages(area.current)
    const found = threads.flatMap((thread) => {
      const quote = quoteOf(thread.selector)
      return quote ? [{ thread, range: find(quote) }] : []
    })
    page.anchorStates.set(
      Object.fromEntries(
        found.filter(({ range }) => !range).map(({ thread }) => [thread.id, 'orphan']),
      ),
    )
    const ranges = found.flatMap(({ thread, range }) =>
      range && isOpenThread(thread) ? [range] : [],
    )
    const shown = found.find(({ thread }) => thread.id === pointed)?.range ?? passage?.range
    CSS.highlights.set('commented', new Highlight(...ranges))
    CSS.highlights.set('comment-place', new Highlight(...(shown ? [shown] : [])))
    if (pointed) shown?.startContainer.parentElement?.scrollIntoView({ block: 'nearest' })
    return () => {
      CSS.highlights.delete('commented')
      CSS.highlights.delete('comment-place')
    }
  }, [area, threads, pointed, passage, page])
  return null
}
