import { useMemo } from 'react'
import { cx } from '../../../../ui'
import { highlightCode } from './highlight-code'
import './code.css'

export interface CodeHighlightProps {
  readonly code?: string
  readonly language?: string
  /** In pixels; it scrolls beyond. */
  readonly maxHeight?: number
  /** Breaks long lines in place of scrolling sideways. */
  readonly wrap?: boolean
}

/** A snippet at a fixed height, without a frame of its own. Its colours follow the theme. */
export function CodeHighlight(props: CodeHighlightProps) {
  const { code = '', language = 'python', maxHeight = 360, wrap = false } = props
  const { html } = useMemo(() => highlightCode(language, code), [language, code])
  return (
    <pre className={cx('code-highlight', wrap && 'code-highlight-wraps')} style={{ maxHeight }}>
      {/* The highlighter escapes every character of the code. */}
      <code className="hljs" dangerouslySetInnerHTML={{ __html: html }} />
    </pre>
  )
}
