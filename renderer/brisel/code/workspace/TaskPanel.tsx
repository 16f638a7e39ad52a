import { useLayoutEffect, useRef, type CSSProperties, type KeyboardEvent } from 'react'
import { useTexts } from '../../../lib/i18n'
import { createStore, useStore } from '../../../lib/store'
import type { CodingSession } from '../../api/coding/records/session'
import { PanelEdge } from '../../components/common/PanelEdge'
import { FailureBoundary } from '../../components/shell/FailureBoundary'
import { ScreenFailed } from '../../components/shell/screen-states'
import { closePanel, type PanelName } from '../places/open-panels'
import { taskPanels } from './parts'
import './task-screen.css'

/** As large as people have made them, for as long as the window lives. */
const sizes = createStore<Readonly<Partial<Record<PanelName, number>>>>({})

interface TaskPanelProps {
  readonly name: PanelName
  readonly session: CodingSession
}

/** Whoever closes a panel from within goes on at the button that has opened it. */
function useWayBack(name: PanelName) {
  const panel = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    const element = panel.current
    return () => {
      if (!element?.contains(document.activeElement)) return
      document.querySelector<HTMLElement>(`[data-twin='code-${name}']`)?.focus()
    }
  }, [name])
  return panel
}

/** What stands beside the talk of a task, or below it. */
export function TaskPanel({ name, session }: TaskPanelProps) {
  const t = useTexts('code')
  const chosen = useStore(sizes)[name]
  const element = useWayBack(name)
  const panel = taskPanels[name]
  if (!panel) return null
  const { Panel, edge } = panel
  // Dialogs stand by themselves.
  if (!edge) return <Panel session={session} />
  const size = chosen ?? edge.size
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || edge.side === 'top') return
    event.preventDefault()
    closePanel(name)
  }
  return (
    <>
      {edge.side === 'left' && (
        <div className="code-panel-scrim" aria-hidden="true" onClick={() => closePanel(name)} />
      )}
      {/* Keys come from the controls in it, and each panel names itself. */}
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions */}
      <aside
        role="presentation"
        ref={element}
        className="code-panel"
        data-side={edge.side}
        style={{ '--panel-size': `${size}px` } as CSSProperties}
        onKeyDown={onKeyDown}
      >
        <PanelEdge
          label={t(edge.label)}
          side={edge.side}
          size={size}
          range={edge.range}
          onResize={(next) => sizes.set({ ...sizes.get(), [name]: next })}
        />
        <FailureBoundary of={name} fallback={(retry) => <ScreenFailed onRetry={retry} />}>
          <Panel session={session} />
        </FailureBoundary>
      </aside>
    </>
  )
}
