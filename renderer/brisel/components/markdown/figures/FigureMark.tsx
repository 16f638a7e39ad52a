import { useContext, type ReactNode } from 'react'
import { FigureContext } from './figure-context'
import { FigureSourceButton } from './FigureSourceButton'

interface FigureMarkProps {
  readonly 'data-figure'?: string | number
  readonly children?: ReactNode
}

/** A figure of the answer that tells where it came from, as far as that is known. */
export function FigureMark({ 'data-figure': index, children }: FigureMarkProps) {
  const { figures, onOpenStep, onViewFile } = useContext(FigureContext)
  const figure = figures?.[Number(index)]
  if (!figure) return <>{children}</>
  return <FigureSourceButton {...{ figure, onOpenStep, onViewFile }}>{children}</FigureSourceButton>
}
