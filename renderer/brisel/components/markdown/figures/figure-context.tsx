import { createContext, useLayoutEffect, useMemo, useRef, type ReactNode } from 'react'
import type { FigureSource } from '../../../lib/turn/figure-sources'
import type { FigureTable } from './figure-marks'

export interface FigureActions {
  readonly onOpenStep?: ((stepId: string) => void) | null
  readonly onViewFile?: ((source: FigureSource) => void) | null
}

export interface FigureSurroundings extends FigureActions {
  /** Null where no figure can be shown. */
  readonly figures: FigureTable | null
}

export const FigureContext = createContext<FigureSurroundings>({ figures: null })

interface FigureProviderProps extends FigureSurroundings {
  readonly children: ReactNode
}

/** New callbacks with every drawing of the caller redraw no figure. */
export function FigureProvider({ children, figures, ...actions }: FigureProviderProps) {
  const latest = useRef<FigureActions>(actions)
  useLayoutEffect(() => {
    latest.current = actions
  })
  const opensSteps = Boolean(actions.onOpenStep)
  const viewsFiles = Boolean(actions.onViewFile)
  const value = useMemo<FigureSurroundings>(
    () => ({
      figures,
      onOpenStep: opensSteps ? (id) => latest.current.onOpenStep?.(id) : null,
      onViewFile: viewsFiles ? (source) => latest.current.onViewFile?.(source) : null,
    }),
    [figures, opensSteps, viewsFiles],
  )
  return <FigureContext value={value}>{children}</FigureContext>
}
