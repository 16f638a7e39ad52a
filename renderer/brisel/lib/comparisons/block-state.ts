/** Why no follow-up can be sent now, and to whom one would go. */
import { sharedTranslator } from '../../../lib/i18n'
import { canShowActions } from '../turn/agent-errors'
import { SIDE_LABELS, type BySide, type SideLabel } from './comparison'

export type SendTarget = SideLabel | 'both'

export interface SideState {
  readonly continued: boolean
  readonly busy: boolean
}

export type Starting = 'loadFailed' | 'loading' | 'checkFailed' | 'sending' | 'firstFailed'

export interface BlockState {
  readonly message: string
  /** Another target would be open. */
  readonly canSwitch: boolean
  readonly action?: 'recheck' | 'addFunds'
}

const isFree = ({ continued, busy }: SideState): boolean => !continued && !busy

export const sendTargets = (target: SendTarget, states: BySide<SideState>): readonly SideLabel[] =>
  SIDE_LABELS.filter((side) => (target === 'both' || target === side) && isFree(states[side]))

interface Blocking {
  readonly outOfCredits?: readonly SideLabel[]
  readonly starting?: Starting | null
}

/** Null where the box is open. */
export function comparisonBlockState(
  target: SendTarget,
  states: BySide<SideState>,
  names: BySide<string>,
  { outOfCredits = [], starting = null }: Blocking = {},
): BlockState | null {
  const t = sharedTranslator('projects')
  const closed = (message: string): BlockState => ({ message, canSwitch: false })
  if (starting) {
    const state = closed(t(`messages.compare.block.${starting}`))
    return starting === 'checkFailed' ? { ...state, action: 'recheck' } : state
  }
  const [broke] = outOfCredits
  if (broke) {
    if (!canShowActions()) return closed(t('messages.compare.status.stopped'))
    const message =
      outOfCredits.length === 2
        ? t('messages.compare.block.outOfCreditsBoth')
        : t('messages.compare.block.outOfCreditsOne', { name: names[broke] })
    return { ...closed(message), action: 'addFunds' }
  }
  const blocked = SIDE_LABELS.filter(
    (side) => (target === 'both' || target === side) && !isFree(states[side]),
  )
  const [first] = blocked
  if (!first) return null
  const free = SIDE_LABELS.find((side) => isFree(states[side]))
  if (free) {
    const told = { name: names[first], other: names[free] }
    const message = states[first].continued
      ? t('messages.compare.block.sideContinued', told)
      : t('messages.compare.block.sideWorking', told)
    return { message, canSwitch: true }
  }
  const working = SIDE_LABELS.filter((side) => !states[side].continued)
  const [one] = working
  if (!one) return closed(t('messages.compare.block.bothContinued'))
  return closed(
    working.length === 2
      ? t('messages.compare.block.bothWorking')
      : t('messages.compare.block.oneWorking', { name: names[one] }),
  )
}
