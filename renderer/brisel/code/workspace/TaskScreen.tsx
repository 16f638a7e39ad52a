/*
 * Lays out one coding task: timeline and dock in the talk column, the open panels around it, and
 * the recovery dialog. Which panels are open comes from a store that outlives the task, so each is
 * checked against what this session can show. One recovery state is shared by timeline, dock and
 * dialog, which keeps them agreed on whether the task is reopening. On mount the focus moves once,
 * to the composer or to the agent's question.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { useStore } from '../../../lib/store'
import type { CodingSession } from '../../api/coding/records/session'
import { isCodeTaskActive } from '../../lib/code-tasks/status'
import { useMakingRoom } from '../../components/common/use-making-room'
import { focusComposer } from '../../state/store/composer'
import { CodeTaskDock } from '../composer/CodeTaskDock'
import { useCodeTaskActions } from '../data/task-actions'
import { useCodeAgentCatalog } from '../../state/data/agent-catalog'
import { deliveryErrors } from '../review/delivery/delivery-errors'
import { useLiveSession } from '../session/live/use-code-session-live'
import { CodeTimeline } from '../session/view/CodeTimeline'
import { canOpenPanel, openPanel, openPanels } from '../places/open-panels'
import { runClientCommand } from '../places/client-commands'
import { RecoveryDialog } from '../task-bar/RecoveryDialog'
import { TaskPanel } from './TaskPanel'
import { useRecovery } from '../task-bar/use-recovery'
import './task-screen.css'

/** One coding task: its talk, and what the person has opened around it. Draw it anew for each task. */
export function TaskScreen({ session }: { readonly session: CodingSession }) {
  const { error } = useCodeTaskActions()
  const live = useLiveSession(session.id)
  const stuck = useStore(deliveryErrors)[session.id]
  const { side, below, over } = useStore(openPanels)
  const { engines, enginesLoading } = useCodeAgentCatalog()
  const recovery = useRecovery(session)
  const talk = useArrival(session)
  // The review tells by itself what was refused.
  const isToldBeside = side?.name === 'review' && canOpenPanel(session, 'review')
  // An action's error goes before a delivery error. With the review beside the talk both are
  // blank, yet the dock still shows live.error.
  const refused = isToldBeside ? '' : error || stuck || ''
  // A panel that this session cannot open is skipped here but stays open in the store.
  const panels = [side, below, over].filter(
    (panel) => panel !== null && canOpenPanel(session, panel.name),
  )
  // Undefined when the side is empty or was filtered out, so useMakingRoom gets no name for a
  // panel that is not drawn.
  const beside = panels.find((panel) => panel === side)
  useMakingRoom(talk, beside?.name, session.id)
  return (
    <div className="code-task-screen">
      <div className="code-talk" ref={talk}>
        <CodeTimeline
          session={session}
          isReopening={recovery.isReopening}
          onOpenReview={canOpenPanel(session, 'review') ? openReview : undefined}
        />
        <CodeTaskDock
          session={session}
          engine={engines.find(({ id }) => id === session.engine_id)}
          areEnginesLoading={enginesLoading}
          error={live.error || refused}
          isReopening={recovery.isReopening}
          onReopen={recovery.begin}
          onChooseModel={
            canOpenPanel(session, 'controls') ? () => openPanel('controls') : undefined
          }
          onClientCommand={(command) => runClientCommand(session, command)}
        />
      </div>
      {panels.map(
        (panel) => panel && <TaskPanel key={panel.name} name={panel.name} session={session} />,
      )}
      <RecoveryDialog recovery={recovery} />
    </div>
  )
}

/** Who comes to a task comes to write. Where the agent is at work it may ask something, and then gets the keys. */
function useArrival({ status }: CodingSession) {
  const talk = useRef<HTMLDivElement>(null)
  // As an effect event it reads the status without depending on it: a later change of status does
  // not move the focus.
  const arrive = useEffectEvent(() => {
    const home = talk.current?.querySelector<HTMLElement>('[data-decision-home]')
    const { activeElement: now } = document
    // Whoever already is in the decision, a dialog or a field keeps the focus.
    if (home?.contains(now) || now?.closest('[role=dialog], input, textarea')) return
    // An active task without a decision home leaves the focus where it is.
    if (isCodeTaskActive(status)) home?.focus({ preventScroll: true })
    else focusComposer()
  })
  useEffect(() => arrive(), [])
  return talk
}

const openReview = (): void => openPanel('review')
