/*
 * Draws one cell of what the agent ran. showCell turns the raw cell into plain facts, and the
 * parts below only lay these out: times, title, a switch for the source, and the content. The
 * person's use of the switch and the short-lived mark are the only state. A cell with errors
 * starts with everything open, any other with its output alone.
 */
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Switch, usePrefersReducedMotion } from '../../../ui'
import { formatDurationMs } from './durations'
import { CodeHighlight } from '../markdown/code/CodeHighlight'
import { showCell, type Cell, type ShownCell } from './scratchpad'
import './scratchpad.css'

interface ScratchpadCellProps {
  readonly cell: Cell
  /** From one. */
  readonly index: number
  /**
   * The viewer passes the number of cells in the tab, not in the whole turn.
   */
  readonly total: number
  readonly focused: boolean
}

/** One thing that the agent ran: what it was for, what came of it, and the code behind it. */
export function ScratchpadCell({ cell, index, total, focused }: ScratchpadCellProps) {
  const t = useTexts('chat')
  const shown = showCell(cell)
  // Null until the switch is used. Up to then the view follows the errors, so a running cell opens
  // by itself when one turns up; after that the person's choice stands.
  const [choice, setChoice] = useState<boolean | null>(null)
  const isSourceShown = choice ?? shown.errors !== ''
  const section = useRef<HTMLElement>(null)
  // A cell that is alone in its tab needs no pointing out, so it is neither scrolled to nor
  // marked.
  const isMarked = useFocusMark(focused && total > 1, section)
  return (
    <section ref={section} className="cell" data-marked={isMarked || undefined}>
      <p className="cell-facts">
        <span>{t('scratchpad.stepOf', { index, total })}</span>
        <Times {...shown} />
      </p>
      <header className="cell-head">
        <h3>{shown.title}</h3>
        {shown.source && (
          <SourceSwitch
            checked={isSourceShown}
            onChange={setChoice}
            isToolCall={shown.isToolCall}
          />
        )}
      </header>
      <Content {...shown} isWhole={isSourceShown} />
    </section>
  )
}

const MARKED_FOR_MS = 1600

/** Brings the cell that was asked for into view, and marks it for a moment. */
function useFocusMark(focused: boolean, section: { readonly current: HTMLElement | null }) {
  // Starting from `focused` puts the mark into the first render already, instead of adding it a
  // moment later.
  const [isMarked, setIsMarked] = useState(focused)
  const isStill = usePrefersReducedMotion()
  useEffect(() => {
    if (!focused) return undefined
    // Waits for the next frame, so the scroll isn't started in the middle of the commit. People
    // who prefer less motion get a jump in place of a smooth scroll.
    const frame = requestAnimationFrame(() =>
      section.current?.scrollIntoView({ block: 'start', behavior: isStill ? 'auto' : 'smooth' }),
    )
    const timer = setTimeout(() => setIsMarked(false), MARKED_FOR_MS)
    // Without this, a cell that is unmounted early would leave its frame and its timer running.
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
  }, [focused, section, isStill])
  return isMarked
}

function Times({ isToolCall, reasoningMs, runMs }: ShownCell) {
  const t = useTexts('chat')
  // A tool call has a single time, which is left out while there is none to show. A code cell
  // keeps both labels and puts a dash where a time is missing.
  if (isToolCall) {
    const time = formatDurationMs(runMs)
    return time && <span>{`${t('scratchpad.duration')} ${time}`}</span>
  }
  return (
    <>
      <span>{`${t('scratchpad.reason')} ${formatDurationMs(reasoningMs) ?? '—'}`}</span>
      <span>{`${t('scratchpad.exec')} ${formatDurationMs(runMs) ?? '—'}`}</span>
    </>
  )
}

interface SourceSwitchProps {
  readonly checked: boolean
  readonly onChange: (checked: boolean) => void
  readonly isToolCall: boolean
}

/**
 * Each pair is picked from by the switch's state: the first name is for when it is off and offers
 * to show, the second for when it is on and offers to hide.
 */
const SWITCH_NAMES = {
  code: ['scratchpad.showCode', 'scratchpad.hideCode'],
  args: ['scratchpad.showArgs', 'scratchpad.hideArgs'],
} as const

function SourceSwitch({ checked, onChange, isToolCall }: SourceSwitchProps) {
  const t = useTexts('chat')
  const what = isToolCall ? 'args' : 'code'
  return (
    <label className="cell-switch">
      {t(`scratchpad.${what}`)}
      <Switch
        checked={checked}
        onCheckedChange={onChange}
        aria-label={t(SWITCH_NAMES[what][checked ? 1 : 0])}
      />
    </label>
  )
}

/** High enough for what people read, and not for a whole file. */
const MOST_HEIGHT = 520

function Content({ isWhole, ...shown }: ShownCell & { readonly isWhole: boolean }) {
  const t = useTexts('chat')
  // Made once for both views. With an empty output this is the empty string, which React draws as
  // nothing.
  const output = shown.output && <Output text={shown.output} language={shown.outputLanguage} />
  // The short view leaves the errors out too, which is why a cell that has some starts in the
  // whole view. Without output there isn't even a frame.
  if (!isWhole) return output && <div className="cell-frame">{output}</div>
  return (
    <div className="cell-frame">
      {shown.source && (
        <Part
          title={t(shown.isToolCall ? 'scratchpad.arguments' : 'scratchpad.code')}
          note={shown.packages && `${t('scratchpad.packages')} ${shown.packages}`}
        >
          <CodeHighlight
            code={shown.source}
            language={shown.isToolCall ? 'json' : 'python'}
            maxHeight={MOST_HEIGHT}
          />
        </Part>
      )}
      {output && <Part title={t('scratchpad.output')}>{output}</Part>}
      {shown.errors && (
        <Part title={t('scratchpad.stderr')} isFailure>
          <Output text={shown.errors} language={null} />
        </Part>
      )}
    </div>
  )
}

interface PartProps {
  readonly title: string
  readonly note?: string
  readonly isFailure?: boolean
  readonly children: ReactNode
}

/**
 * React writes `false` into a data attribute as text, so a style that asks only whether the
 * attribute is present would match. `undefined` leaves it out. The cell's own mark does the same.
 */
const Part = ({ title, note, isFailure = false, children }: PartProps) => (
  <section className="cell-part" data-failure={isFailure || undefined}>
    <h4 className="cell-part-head">
      {title}
      {note && <span className="cell-packages">{note}</span>}
    </h4>
    {children}
  </section>
)

interface OutputProps {
  readonly text: string
  readonly language: 'json' | null
}

/**
 * Text without a language, which includes all errors, is shown as it is, without highlighting.
 * Both forms have the same limit on their height.
 */
const Output = ({ text, language }: OutputProps) =>
  language ? (
    <CodeHighlight code={text} language={language} maxHeight={MOST_HEIGHT} />
  ) : (
    <pre className="cell-output" style={{ maxHeight: MOST_HEIGHT }}>
      {text}
    </pre>
  )
