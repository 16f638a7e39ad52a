import { useEffect, useState, useSyncExternalStore } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useDelayedFlag } from '../../../lib/use-delayed-flag'
import { cx, Icon } from '../../../ui'
import { isFailure } from '../../lib/turn/history'
import type { DisplayMessage, TurnStep } from '../../lib/turn/types'
import { knownArtifact } from '../../state/data/artifacts'
import { findTask, tasks } from '../../state/store/tasks'
import { openBest, openTarget } from '../artifact/open-best'
import { artifactCardFromStep } from '../chat/artifact/artifact-card'
import { isArtifactStep } from '../chat/artifact/artifact-steps'
import { useStepViewer } from '../scratchpad/use-step-viewer'
import { isWorkOver, phaseLiveLabel, phaseRows, type PhaseRow } from './phase-rows'
import { RailCard } from './RailCard'
import './rail.css'

/** The turn that runs, else the last one in which the agent did something. */
function useTurnOnScreen(taskId: string) {
  const find = (): DisplayMessage | undefined =>
    findTask(taskId)?.messages.findLast(
      ({ role, steps }) => role === '_streaming' || Boolean(steps?.length),
    )
  const hasBrokenOff = (): boolean => {
    const turn = find()
    const messages = findTask(taskId)?.messages ?? []
    const next = turn && messages[messages.indexOf(turn) + 1]
    return Boolean(turn?.incompleteReason) || isFailure(turn) || isFailure(next)
  }
  // Words come many times a second. Only steps are news here.
  const steps = useSyncExternalStore(tasks.subscribe, () => find()?.steps ?? NO_STEPS)
  const isLive = useSyncExternalStore(tasks.subscribe, () => find()?.role === '_streaming')
  const isBrokenOff = useSyncExternalStore(tasks.subscribe, hasBrokenOff)
  return { steps, isLive, isBrokenOff }
}
const NO_STEPS: readonly TurnStep[] = []

interface ProgressRailCardProps {
  readonly taskId: string
  readonly projectPath: string
}

/** Between two steps the work seems done for a moment. */
const PHASE_SHOWS_AFTER_MS = 800

/** How far the agent is. */
export function ProgressRailCard({ taskId, projectPath }: ProgressRailCardProps) {
  const t = useTexts('shell')
  const chat = useTexts('chat')
  const { steps, isLive, isBrokenOff } = useTurnOnScreen(taskId)
  const { openStep, viewer } = useStepViewer(steps)
  const isPausing = isLive && isWorkOver(steps)
  const isBetweenSteps = !useDelayedFlag(isPausing, PHASE_SHOWS_AFTER_MS) && isPausing
  const rows = phaseRows({ conversationId: taskId, steps, isLive, isBrokenOff, isBetweenSteps })
  const open = (step: TurnStep) => {
    const made =
      isArtifactStep(step) && knownArtifact(artifactCardFromStep(step, projectPath).record)
    if (made && openTarget(made)) openBest(made, 'rail')
    else openStep(step.id)
  }
  return (
    <RailCard title={t('rail.progress.title')}>
      {steps.length === 0 && !isLive ? (
        <p className="rail-note">{chat('phaseProgress.empty')}</p>
      ) : (
        <ol>
          {rows.map((row) => (
            <Row key={row.key} row={row} onOpen={open} />
          ))}
        </ol>
      )}
      {viewer}
    </RailCard>
  )
}

interface RowProps {
  readonly row: PhaseRow
  readonly onOpen: (step: TurnStep) => void
}

function Row({ row, onOpen }: RowProps) {
  const { isDone, detail, time, step } = row
  const turn = useTurns(!isDone)
  const label = isDone ? row.label : phaseLiveLabel(row, turn)
  const words = (
    <>
      <span className="phase-line">
        <span className="cut">{label}</span>
        {time && <span className="rail-when">{time}</span>}
      </span>
      {detail && <span className="phase-detail cut">{detail}</span>}
    </>
  )
  return (
    <li className={cx('phase', !isDone && 'is-now')} title={detail || label}>
      <Icon of={isDone ? 'done' : 'circle'} size={14} />
      {step ? (
        <button type="button" onClick={() => onOpen(step)}>
          {words}
        </button>
      ) : (
        <div>{words}</div>
      )}
    </li>
  )
}

const TURN_MS = 13_000

function useTurns(isRunning: boolean): number {
  const [turn, setTurn] = useState(0)
  useEffect(() => {
    if (!isRunning) return undefined
    const timer = setInterval(() => setTurn((before) => before + 1), TURN_MS)
    return () => clearInterval(timer)
  }, [isRunning])
  return turn
}
