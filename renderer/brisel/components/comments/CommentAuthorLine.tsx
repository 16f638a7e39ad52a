/*
 * Draws the line above a comment: initials on a colour, name and age, the first three worked out
 * from the email alone, with room for more at the end.
 */
import { authorColour } from '../../../../shared/web-page/author-colour'
import { usePassingTime } from '../../../lib/passing-time'
import type { ReactNode } from 'react'
import { authorInitials, authorName, commentAge } from '../../lib/comments/author'
import './comments.css'

interface CommentAuthorLineProps {
  readonly email: string
  readonly at: number
  readonly children?: ReactNode
}

export function CommentAuthorLine({ email, at, children }: CommentAuthorLineProps) {
  // The age is worked out while drawing, so it moves on only when this line is drawn again.
  usePassingTime()
  return (
    <div className="comment-by">
      <span
        className="comment-avatar"
        style={{ background: authorColour(email) }}
        aria-hidden="true"
      >
        {authorInitials(email)}
      </span>
      <b className="cut">{authorName(email)}</b>
      <span>{commentAge(at)}</span>
      {children}
    </div>
  )
}
