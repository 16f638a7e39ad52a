import { useId, useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useTexts, type Translate } from '../../../../lib/i18n'
import { cx, OutsideDismissLayer, Popover, TooltipPopup } from '../../../../ui'
import { figureSourceLabel, type SourcedFigure } from '../../../lib/turn/figure-sources'
import type { FigureActions } from './figure-context'
import { useFigureRovingFocus } from './figure-focus'
import { FigureSourceItem } from './FigureSourceItem'
import { useHoverHint } from './hover-hint'
import './figures.css'

const POPOVER_LAYER = 90

/** What a screen reader says after the figure. */
export function figureStateText({ origin, sources }: SourcedFigure, t: Translate<'chat'>): string {
  if (origin === 'none') return t('figure.states.none')
  if (origin === 'earlier_answer') return t('figure.states.earlierAnswer')
  return t(`figure.states.${sources[0]?.kind ?? 'step'}`)
}

const asSentence = (text: string): string => (/[.!?。！？]$/.test(text) ? text : `${text}.`)

interface FigureSourceButtonProps extends FigureActions {
  readonly figure: SourcedFigure
  readonly children?: ReactNode
}

/** A figure within the text. Pointing at it tells in a line where it came from, a press in full. */
export function FigureSourceButton(props: FigureSourceButtonProps) {
  const { figure, onOpenStep, onViewFile, children } = props
  const t = useTexts('chat')
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  const [open, setOpen] = useState(false)
  const hint = useHoverHint()
  const roving = useFigureRovingFocus(button)
  const descriptionId = useId()

  const summary = figureSourceLabel(figure)
  const description = roving.hintsArrowKeys
    ? `${asSentence(summary)} ${t('figure.tableHint')}`
    : summary
  const close = (): void => setOpen(false)
  return (
    <>
      <button
        ref={setButton}
        type="button"
        className={cx('vekko-figure', figure.origin === 'none' && 'vekko-figure--unsourced')}
        aria-label={t('figure.ariaLabel', {
          figure: figure.text,
          state: figureStateText(figure, t),
        })}
        aria-describedby={descriptionId}
        aria-haspopup="dialog"
        aria-expanded={open}
        data-popup-open={open ? '' : undefined}
        tabIndex={roving.tabIndex}
        {...hint.triggerProps}
        onClick={() => {
          setOpen(!open)
          hint.hide()
        }}
        onFocus={(event) => {
          hint.triggerProps.onFocus(event)
          roving.onFocus(event)
        }}
        onKeyDown={(event) => {
          if (event.key === 'Escape' && hint.open) {
            event.stopPropagation()
            hint.hide()
          } else {
            roving.onKeyDown(event)
          }
        }}
      >
        {children}
      </button>
      <span id={descriptionId} hidden>
        {description}
      </span>
      {hint.open && !open && (
        <TooltipPopup anchor={button} side="top" sideOffset={6} {...hint.bubbleProps}>
          {hint.openedBy === 'keyboard' ? description : summary}
        </TooltipPopup>
      )}
      {open && (
        <>
          {createPortal(
            <OutsideDismissLayer
              data-testid="figure-sources-outside-dismiss"
              zIndex={POPOVER_LAYER - 1}
              onPress={close}
            />,
            document.body,
          )}
          <Popover
            open
            onOpenChange={setOpen}
            anchor={button}
            collisionPadding={12}
            zIndex={POPOVER_LAYER}
            finalFocus={() => button}
            className="figure-sources"
            title={t('figure.popoverTitle', { figure: figure.text })}
          >
            <FigureSources
              figure={figure}
              summary={summary}
              onOpenStep={onOpenStep && ((id) => (close(), onOpenStep(id)))}
              onViewFile={onViewFile && ((source) => (close(), onViewFile(source)))}
            />
          </Popover>
        </>
      )}
    </>
  )
}

interface FigureSourcesProps extends FigureActions {
  readonly figure: SourcedFigure
  readonly summary: string
}

function FigureSources({ figure, summary, ...actions }: FigureSourcesProps) {
  if (figure.origin === 'none' || figure.origin === 'earlier_answer') return <p>{summary}</p>
  return (
    <ul>
      {figure.sources.map((source, index) => (
        <FigureSourceItem key={`${source.tool_use_id} ${index}`} source={source} {...actions} />
      ))}
    </ul>
  )
}
