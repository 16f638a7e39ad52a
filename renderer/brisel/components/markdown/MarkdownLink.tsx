/*
 * Chooses what a link of an answer becomes: a jump to a note, a remark, plain text or a link that
 * opens outside. The cases run in order, and only an address that passed the check reaches
 * `OutsideLink`, which relies on that.
 */
import type { ComponentProps, MouseEvent } from 'react'
import { useTexts } from '../../../lib/i18n'
import { COMMENT_SCHEME, isSafeLinkUrl } from './links'
import { OutsideLink } from './OutsideLink'
import './markdown.css'

/**
 * Digits only, up to the end, so `showNote` can put the number into its selector unescaped.
 */
const NOTE_MARK = /^#note-\d+$/

/** The answer may not be the only one with a note of that number. */
function showNote(event: MouseEvent<HTMLAnchorElement>): void {
  event.preventDefault()
  const number = event.currentTarget.hash.slice('#note-'.length)
  const answer = event.currentTarget.closest('.markdown-content')
  const note = answer?.querySelector<HTMLElement>(`[data-note="${number}"]`)
  // Scrolls only as far as needed; the focus must not scroll a second time.
  note?.scrollIntoView({ block: 'nearest' })
  note?.focus({ preventScroll: true })
}

export function MarkdownLink({ href, children, title }: ComponentProps<'a'>) {
  const t = useTexts('chat')
  if (href && NOTE_MARK.test(href)) {
    return (
      <a href={href} onClick={showNote}>
        {children}
      </a>
    )
  }
  if (href?.startsWith(COMMENT_SCHEME)) return <span className="markdown-remark">{children}</span>
  if (!isSafeLinkUrl(href)) return <span title={t('markdown.linkBlocked')}>{children}</span>
  // Only a whole address leads anywhere outside the app.
  if (!/^[a-z][a-z\d+.-]*:/i.test(href)) return <span>{children}</span>
  return (
    <OutsideLink href={href} title={title}>
      {children}
    </OutsideLink>
  )
}
