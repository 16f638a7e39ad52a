import {
  type CSSProperties,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { isOfInputMethod } from '../../../../shared/input-method'
import { useTexts } from '../../../lib/i18n'
import { nextPaint } from '../../../lib/page/frame-scheduler'
import { createStore, useStore } from '../../../lib/store'
import { tabStops } from '../../../ui'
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

/**
 * Whoever opens a panel by key goes on in it: all of the talk lies between its button and what it shows. By
 * mouse the focus stays where it was.
 */
function useWayIn(name: PanelName, panel: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const opener = document.activeElement
    if (!opener?.matches('button:focus-visible')) return
    void taskPanels[name].Panel.load()
      .then(nextPaint)
      .then(() => {
        const isWaiting = document.activeElement === opener
        const shown = isWaiting ? panel.current?.querySelector('section') : null
        if (shown)
          tabStops(shown)
            .find((stop) => !stop.closest('header'))
            ?.focus()
      })
  }, [name, panel])
}

/** Escape closes the panel wherever people are, unless something there has a use for the key. */
function useEscape(isActive: boolean, panel: RefObject<HTMLElement | null>, close: () => void) {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // Who holds the key down has meant it for what is gone by now.
    if (event.key !== 'Escape' || event.defaultPrevented || isOfInputMethod(event) || event.repeat)
      return
    const at = event.target instanceof Element ? event.target : null
    const isInTerminal = at?.closest('.code-panel[data-side=top]')
    if (at?.closest(OWN_ESCAPE) || isInTerminal || panel.current?.closest('[inert]')) return
    event.preventDefault()
    close()
  })
  useEffect(() => {
    if (!isActive) return undefined
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [isActive])
}

/** A search is emptied by the browser itself. */
const OWN_ESCAPE =
  '[role=dialog], [role=alertdialog], [role=menu], [role=listbox], [type=search]:not(:placeholder-shown)'

/** What stands beside the talk of a task, or below it. */
export function TaskPanel({ name, session }: TaskPanelProps) {
  const t = useTexts('code')
  const chosen = useStore(sizes)[name]
  const element = useWayBack(name)
  useWayIn(name, element)
  const panel = taskPanels[name]
  useEscape(panel?.edge?.side === 'left', element, () => closePanel(name))
  if (!panel) return null
  const { Panel, edge } = panel
  // Dialogs stand by themselves.
  if (!edge) return <Panel session={session} />
  const size = chosen ?? edge.size
  return (
    <>
      {edge.side === 'left' && (
        <div className="code-panel-scrim" aria-hidden="true" onClick={() => closePanel(name)} />
      )}
      {/* Each panel names itself. */}
      <aside
        role="presentation"
        ref={element}
        className="code-panel"
        data-side={edge.side}
        style={{ '--panel-size': `${size}px` } as CSSProperties}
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
