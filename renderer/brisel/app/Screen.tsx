/*
 * Draws the screen of the current route together with its side panes. useBesideLayout sorts the
 * panes: one may stand beside the screen, as column or drawer, and those in `over` lie within the
 * main area.
 */
import { useRef } from 'react'
import { useStore } from '../../lib/store'
import { useMakingRoom } from '../components/common/use-making-room'
import { FailureBoundary } from '../components/shell/FailureBoundary'
import { ScreenFailed } from '../components/shell/screen-states'
import { shownPlace } from '../state/beside'
import { selection } from '../state/store/selection'
import { besidePanes, useBesideLayout, type BesideKind } from './beside-panes'
import { screens } from './screens'
import './screen.css'

/** The screen that the route names, and what stands beside it. */
export function Screen() {
  const { route, activeTaskId } = useStore(selection)
  const { column, drawer, over } = useBesideLayout()
  // A route without a screen falls back to home.
  const screen = screens[route] ?? screens.home
  const aside = column ?? drawer
  const main = useRef<HTMLDivElement>(null)
  const comes = useMakingRoom(main, column, shownPlace())
  // The Part is keyed by route alone, so its key stays the same from one task to the next, while
  // the boundary's `of` changes with the task too. Panes stand outside that boundary.
  return (
    <div className="screen" data-beside={column} data-comes={comes || undefined}>
      <div ref={main} className="screen-main">
        <FailureBoundary
          of={`${route} ${activeTaskId}`}
          fallback={(retry) => <ScreenFailed onRetry={retry} />}
        >
          {screen && <screen.Part key={route} />}
        </FailureBoundary>
        {over.map((kind) => (
          <BesidePane key={kind} kind={kind} />
        ))}
      </div>
      {aside && <BesidePane key={aside} kind={aside} />}
    </div>
  )
}

/**
 * With a boundary of its own, a failing pane leaves the screen standing.
 */
function BesidePane({ kind }: { readonly kind: BesideKind }) {
  const { Pane } = besidePanes[kind]
  return (
    <FailureBoundary of={kind} fallback={(retry) => <ScreenFailed onRetry={retry} />}>
      <Pane />
    </FailureBoundary>
  )
}
