import { createElement, type ComponentType } from 'react'
import { useStore } from '../../lib/store'
import { FailureBoundary } from '../components/shell/FailureBoundary'
import { beside, closeBeside, type Beside } from '../state/beside'
import { selection } from '../state/store/selection'
import { besidePanes } from './beside-panes'
import { screens } from './screens'
import { ScreenFailed } from '../components/shell/screen-states'
import { createPart } from '../../lib/part'
import { useRailPlace, useRailSubject } from '../state/rail'
import './screen.css'

const RailPart = createPart(async () => (await import('../components/rail/Rail')).Rail)
export const loadRail = RailPart.load

/** The screen that the route names, and what is open beside it. */
export function Screen() {
  const { route, activeTaskId } = useStore(selection)
  const open = useStore(beside)
  const screen = screens[route] ?? screens.home
  const [railPlace, railSubject] = [useRailPlace(), useRailSubject()]
  const hasRail = !open && railPlace !== 'away' && railSubject !== null
  return (
    <div
      className="screen"
      data-beside={open?.kind}
      data-rail={hasRail && railPlace === 'column' ? '' : undefined}
    >
      <div className="screen-main">
        <FailureBoundary
          of={`${route} ${activeTaskId}`}
          fallback={(retry) => <ScreenFailed onRetry={retry} />}
        >
          {screen && <screen.Part key={route} />}
        </FailureBoundary>
      </div>
      {open && (
        <FailureBoundary of={open.kind} fallback={(retry) => <ScreenFailed onRetry={retry} />}>
          <BesidePane key={open.kind} open={open} />
        </FailureBoundary>
      )}
      {hasRail && (
        <FailureBoundary of="rail" fallback={(retry) => <ScreenFailed onRetry={retry} />}>
          <RailPart place={railPlace} subject={railSubject} />
        </FailureBoundary>
      )}
    </div>
  )
}

function BesidePane({ open }: { readonly open: Beside }) {
  const { kind, ...props } = open
  // Which props go with which pane, the table holds.
  const Pane = besidePanes[kind] as ComponentType<typeof props & { readonly onClose: () => void }>
  return createElement(Pane, { ...props, onClose: closeBeside })
}
