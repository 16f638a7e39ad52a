import { useEffect, useRef, useState, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { cx } from '../../../../ui'
import { trimmedRichCopy } from '../../common/clipboard'
import { MarkdownContent } from '../../markdown/MarkdownContent'
import { observeSize } from '../../../../lib/page/observe-size'
import { guessedHeight } from './guess-height'
import './turns.css'

const LONGEST_WHOLE = 184
/** More than a folded message has room for. The rest of a long one is drawn when asked for. */
const FOLDED_LETTERS = 4000
/** Around the text. */
const FRAME = 46

export interface UserTurnProps {
  readonly content?: string
  /** In place of the text. */
  readonly children?: ReactNode
  readonly footer?: ReactNode
  readonly attachments?: ReactNode
  readonly actions?: ReactNode
  readonly deleting?: boolean
  readonly className?: string
  readonly turnId?: string
}

/** What a person said. */
export function UserTurn(props: UserTurnProps) {
  const { content = '', children, deleting = false, className, turnId } = props
  const t = useTexts('chat')
  return (
    <article
      aria-label={t('userTurn.you')}
      className={cx('user-turn', deleting && 'is-deleting', className)}
      style={guessedHeight(content, FRAME, LONGEST_WHOLE)}
      data-turn-id={turnId}
      aria-busy={deleting || undefined}
      onCopy={trimmedRichCopy}
    >
      <div className="user-turn-inner">
        <div className="user-turn-bubble">
          {children ?? <ClampedText text={content} />}
          {props.footer}
        </div>
        {props.attachments}
        {props.actions}
      </div>
    </article>
  )
}

/** A long message shows its beginning, and the rest when asked. */
function ClampedText({ text }: { readonly text: string }) {
  const t = useTexts('chat')
  const box = useRef<HTMLDivElement>(null)
  const [isLong, setIsLong] = useState(false)
  const [isOpen, setIsOpen] = useState(false)
  useEffect(() => {
    const element = box.current
    if (!element) return
    return observeSize(element, () => setIsLong(element.scrollHeight > LONGEST_WHOLE))
  }, [text])
  return (
    <>
      <div
        className={cx(!isOpen && 'user-turn-clamp', !isOpen && isLong && 'user-turn-clamp--faded')}
        ref={box}
      >
        <MarkdownContent
          text={isOpen ? text : text.slice(0, FOLDED_LETTERS)}
          variant="user"
          softBreaks
          enableForms={false}
          enableCharts={false}
        />
      </div>
      {isLong && (
        <button
          type="button"
          className="user-turn-more"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {t(isOpen ? 'userTurn.showLess' : 'userTurn.showMore')}
        </button>
      )}
    </>
  )
}
