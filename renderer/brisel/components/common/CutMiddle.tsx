import { cx } from '../../../ui'
import './common.css'

/** Enough for an ending, a number or a version. */
const KEPT_LETTERS = 8
/** There is room for these, or for nothing. */
const SHORT_NAME = 20

interface CutMiddleProps {
  readonly text: string
  readonly className?: string
}

/** A name whose end tells it from others. Where there is no room for it, its middle goes. */
export function CutMiddle({ text, className }: CutMiddleProps) {
  if (text.length <= SHORT_NAME) {
    return (
      <span className={cx('cut', className)} title={text}>
        {text}
      </span>
    )
  }
  const letters = [...new Intl.Segmenter().segment(text)].map(({ segment }) => segment)
  return (
    <span className={cx('cut-middle', className)} title={text}>
      <span className="cut">{letters.slice(0, -KEPT_LETTERS).join('')}</span>
      <span>{letters.slice(-KEPT_LETTERS).join('')}</span>
    </span>
  )
}
