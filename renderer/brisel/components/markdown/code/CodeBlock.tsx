/*
 * Draws a fenced code with its header, copy button and colours. The text goes to useColouring,
 * which hands back finished markup, a stretch that may still change and the position where
 * uncoloured text begins; the three are laid end to end, so the whole code is readable before its
 * colours are there. On request the block also measures its own width and tells the reader that
 * lines go on to the right.
 */
import { memo, useEffect, useRef, useState, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Icon } from '../../../../ui'
import { observeSize } from '../../../../lib/page/observe-size'
import { endAll } from '../../../../lib/end-all'
import { onEvent } from '../../../../lib/page/on-event'
import { useColouring } from './colouring'
import { PLAIN, codeLanguage } from './highlight-code'
import './code.css'

/**
 * Memoised because an answer that grows redraws the block often: a settled stretch has the same
 * html string as before and is skipped.
 */
const Coloured = memo(function Coloured({ html }: { readonly html: string }) {
  // The highlighter escapes every character of the code.
  return <span dangerouslySetInnerHTML={{ __html: html }} />
})

interface CodeTextProps {
  readonly name: string
  readonly text: string
  readonly isComplete: boolean
  readonly isLive: boolean
}

function CodeText({ name, text, isComplete, isLive }: CodeTextProps) {
  // With 500 letters and an end of 300, the first 300 come as markup and the last 200 as plain
  // text, which React escapes.
  const { settled, open, end } = useColouring(name, text, isComplete, isLive)
  return (
    <code className={`hljs language-${codeLanguage(name)}`} data-source={text}>
      {settled.map((html, index) => (
        // Settled stretches never move.
        // oxlint-disable-next-line react/no-array-index-key
        <Coloured key={index} html={html} />
      ))}
      {open && <Coloured key="open" html={open} />}
      {end < text.length && <span key="plain">{text.slice(end)}</span>}
    </code>
  )
}

export interface CodeBlockProps {
  /** What stands after the fence. */
  readonly name: string
  readonly text: string
  readonly isComplete?: boolean
  /** It appeared while its answer was being written. */
  readonly isLive?: boolean
  /** Tells that a long line goes on to the right. */
  readonly overflowCue?: boolean
}

export const CodeBlock = memo(function CodeBlock(props: CodeBlockProps) {
  const { name, text, isComplete = true, isLive = false, overflowCue = false } = props
  const language = codeLanguage(name)
  // useColouring keeps the language it first saw, so the key makes a new CodeText when the
  // language changes. Names that show the same language, such as js and javascript, share one.
  const code = <CodeText key={language} {...{ name, text, isComplete, isLive }} />
  return (
    <div className="vekko-code-block" data-language={language}>
      <div className="vekko-code-block-header">
        <span className="vekko-code-block-lang">{language !== PLAIN && language}</span>
        <CopyCodeButton language={language} />
      </div>
      {overflowCue ? (
        <CodeBlockScroll text={text}>{code}</CodeBlockScroll>
      ) : (
        <pre className="vekko-code-block-pre">{code}</pre>
      )}
    </div>
  )
})

/** The answer around it handles the press, so that a long one has one listener. */
function CopyCodeButton({ language }: { readonly language: string }) {
  // There is no handler here; the data-copy-code attribute marks the button for the listener
  // further out.
  const t = useTexts('chat')
  const label =
    language === PLAIN ? t('markdown.copyCode') : t('markdown.copyLanguageCode', { language })
  return (
    <button
      type="button"
      className="vekko-code-block-copy"
      data-copy-code=""
      aria-label={label}
      title={label}
    >
      <CopyFaces icon={<Icon of="copy" size={14} />} label={t('markdown.copy')} />
    </button>
  )
}

/** What a copying button shows at rest and once it is done. */
export function CopyFaces({ icon, label }: { readonly icon: ReactNode; readonly label: string }) {
  // Both icons are in the markup at once, and no state here chooses between them.
  return (
    <>
      <span className="vekko-code-block-copy-icon vekko-code-block-copy-icon--idle">{icon}</span>
      <span className="vekko-code-block-copy-icon vekko-code-block-copy-icon--done">
        <Icon of="check" size={14} />
      </span>
      <span className="vekko-code-block-copy-label">{label}</span>
    </>
  )
}

interface Reach {
  readonly wide: boolean
  readonly atEnd: boolean
}
/**
 * The state before the first measurement: neither the fade nor the note is shown.
 */
const FITS: Reach = { wide: false, atEnd: true }

/**
 * The one pixel of slack is for fractional scroll positions: with 900 of content in a view of 600,
 * a scrollLeft of 299.4 gives 899.4 and counts as the end.
 */
const reachOf = ({ scrollWidth, clientWidth, scrollLeft }: Element): Reach => ({
  wide: scrollWidth > clientWidth,
  atEnd: scrollLeft + clientWidth >= scrollWidth - 1,
})

function CodeBlockScroll({
  text,
  children,
}: {
  readonly text: string
  readonly children: ReactNode
}) {
  const t = useTexts('chat')
  const view = useRef<HTMLPreElement>(null)
  const [{ wide, atEnd }, setReach] = useState(FITS)
  useEffect(() => {
    const element = view.current
    if (!element) return undefined
    const measure = (): void => {
      const next = reachOf(element)
      // Returning the old object lets React skip the redraw, which matters as scrolling measures
      // again and again.
      setReach((now) => (now.wide === next.wide && now.atEnd === next.atEnd ? now : next))
    }
    // Neither listener can be relied on to report the state at the start, so it is measured once
    // by hand.
    measure()
    return endAll([
      onEvent(element, 'scroll', measure, { passive: true }),
      observeSize(element, measure),
    ])
  }, [text])
  return (
    <>
      <div className="vekko-code-block-scroll">
        <pre ref={view} className="vekko-code-block-pre">
          {children}
        </pre>
        {wide && !atEnd && <div className="vekko-code-block-fade" aria-hidden="true" />}
      </div>
      {wide && <p className="vekko-code-block-overflow-note">{t('markdown.scrollSideways')}</p>}
    </>
  )
}

/** A snippet shown as the source of something else. */
export const SourceCodeBlock = ({
  text,
  lang,
}: {
  /**
   * A single line end at the close is dropped: "a\n" becomes "a", but "a\n\n" keeps one.
   */
  readonly text: string
  readonly lang: string
}) => <CodeBlock name={lang} text={text.replace(/\n$/, '')} />
