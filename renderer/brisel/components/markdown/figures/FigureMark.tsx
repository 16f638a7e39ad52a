import { useContext, type ReactNode } from 'react'
import { FigureContext } from './figure-context'
import { FigureSourceButton } from './FigureSourceButton'
import './figures.css'

interface FigureMarkProps {
  readonly 'data-figure'?: string | number
  /** What follows at once and stays on its line. */
  readonly 'data-signs'?: string
  readonly children?: ReactNode
}

/** A figure of the answer that tells where it came from, as far as that is known. */
export function FigureMark({
  'data-figure': index,
  'data-signs': signs,
  children,
}: FigureMarkProps) {
  const { figures, onOpenStep, onViewFile } = useContext(FigureContext)
  const figure = figures?.[Number(index)]
  const mark = figure ? (
    <FigureSourceButton {...{ figure, onOpenStep, onViewFile }}>{children}</FigureSourceButton>
  ) : (
    children
  )
  return signs ? (
    <span className="figure-with-signs">
      {mark}
      {signs}
    </span>
  ) : (
    mark
  )
}
