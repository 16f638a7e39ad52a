/** A turn in a few lines: it thought, it worked, it wrapped up, and what it made on the way. */
import { textOf } from '../../../../shared/json'
import type { PlainTextKey } from '../../../lib/i18n'
import { sharedTranslator } from '../../../lib/i18n'
import type { ArtifactStep, TurnStep } from '../../lib/turn/types'
import { formatStepDuration } from '../scratchpad/durations'
import { isArtifactStep } from '../chat/artifact/artifact-steps'
import { isCell } from '../scratchpad/scratchpad'

export type Phase = 'thinking' | 'working' | 'reasoning'

export interface PhaseRow {
  readonly phase: Phase
  /** The same phase of the same conversation always gets the same phrase. */
  readonly key: string
  readonly isDone: boolean
  /** Said once it is done. */
  readonly label: string
  readonly detail?: string
  readonly time?: string | null
  /** What it is about. */
  readonly step?: TurnStep
}

export interface TurnOnScreen {
  readonly conversationId: string
  readonly steps: readonly TurnStep[]
  /** It still runs. */
  readonly isLive: boolean
  /** It failed or was stopped: nothing was wrapped up. */
  readonly isBrokenOff: boolean
  /** Its last step has only just ended: the next one may begin at once. */
  readonly isBetweenSteps?: boolean
}

/** Whether each step that was begun is done. */
export const isWorkOver = (steps: readonly TurnStep[]): boolean =>
  steps.filter(isCell).every(({ status }) => status === 'completed')

export function phaseRows(turn: TurnOnScreen): readonly PhaseRow[] {
  const { conversationId, steps, isLive, isBrokenOff, isBetweenSteps = false } = turn
  const work = steps.filter(isCell)
  const isWorkDone = isWorkOver(steps) && !isBetweenSteps
  const row = (phase: Phase, isDone: boolean): PhaseRow => {
    const key = `${conversationId}:${phase}`
    return { phase, key, isDone, label: phaseDoneLabel(phase, key) }
  }
  const rows = [row('thinking', work.length > 0 || !isLive)]
  const current = work.findLast(({ status }) => status === 'in_progress') ?? work.at(-1)
  if (current) {
    const working = { ...row('working', isWorkDone), step: current }
    rows.push(
      isWorkDone
        ? { ...working, time: timeOf(work) }
        : { ...working, detail: textOf(current.data?.['one_line_description']) || current.label },
    )
  }
  if (isLive ? current && isWorkDone : !isBrokenOff) rows.push(row('reasoning', !isLive))
  return [...rows, ...steps.filter(isArtifactStep).map(artifactRow)]
}

function artifactRow(step: ArtifactStep): PhaseRow {
  return {
    phase: 'working',
    key: `art-${step.id}`,
    isDone: true,
    label: sharedTranslator('chat')('phaseProgress.artifact'),
    detail: step.data.title || step.data.file_path || step.label,
    step,
  }
}

/** From the first start to the last end. */
function timeOf(work: readonly TurnStep[]): string | null {
  const starts = work.flatMap(({ startedAt }) => startedAt ?? [])
  const ends = work.flatMap(({ completedAt }) => completedAt ?? [])
  if (starts.length === 0 || ends.length === 0) return null
  return formatStepDuration(Math.max(...ends) - Math.min(...starts))
}

function hashOf(text: string): number {
  let hash = 5381
  for (let at = 0; at < text.length; at += 1) hash = (hash * 33 + text.charCodeAt(at)) | 0
  return Math.abs(hash)
}

const DONE_PHRASES = ['1', '2', '3', '4', '5'] as const
const LIVE_PHRASES = ['0', '1', '2', '3', '4', '5', '6', '7', '8', '9', '10', '11'] as const

function phaseDoneLabel(phase: Phase, key: string): string {
  const phrase = DONE_PHRASES[hashOf(key) % DONE_PHRASES.length] ?? '1'
  const text: PlainTextKey<'chat'> = `phaseProgress.${phase}.${phrase}`
  return sharedTranslator('chat')(text)
}

/** Said while a phase goes on. Each turn of it says the next one. */
export function phaseLiveLabel({ phase, key }: PhaseRow, turn: number): string {
  const phrase = LIVE_PHRASES[(hashOf(key) + turn) % LIVE_PHRASES.length] ?? '0'
  return sharedTranslator('projects')(`messages.witPhrases.${phase}.${phrase}`)
}
