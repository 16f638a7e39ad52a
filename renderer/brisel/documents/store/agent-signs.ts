/*
 * Keeps two signs of the agent's writing and hands each change to `show`. The active flag has one
 * timer, which every note starts anew, while each note also plans a fade of its own for the
 * touched blocks.
 */
import { asRecord } from '../../../../shared/json'

const ACTIVE_MS = 4000
const FLASH_MS = 1800
/**
 * Shorter than the wait for a fade, so a block is old enough when its own fade comes.
 */
const STILL_FRESH_MS = 1750

export interface AgentSigns {
  /** The agent has just written in the document. */
  readonly agentActive: boolean
  /** The blocks that it touched, with the time. */
  readonly flash: ReadonlyMap<string, number>
}

export const NO_SIGNS: AgentSigns = { agentActive: false, flash: new Map() }

/** Shows for a while where the agent wrote. */
export function createAgentSigns(show: (signs: Partial<AgentSigns>) => void) {
  let flash: ReadonlyMap<string, number> = NO_SIGNS.flash
  let calm: ReturnType<typeof setTimeout> | undefined

  const fade = () => {
    const now = Date.now()
    // A block touched at 0 and again at 1000 ms is 800 ms old at the first fade and stays; the one
    // at 2800 takes it.
    const left = [...flash].filter(([, at]) => now - at < STILL_FRESH_MS)
    if (left.length === flash.size) return
    flash = new Map(left)
    show({ flash })
  }
  return {
    note(touched: unknown): void {
      clearTimeout(calm)
      calm = setTimeout(() => show({ agentActive: false }), ACTIVE_MS)
      const ids = Object.values(asRecord(touched)).flat()
      const now = Date.now()
      const fresh = ids.flatMap((id) => (typeof id === 'string' ? [[id, now] as const] : []))
      flash = new Map([...flash, ...fresh])
      show({ agentActive: true, flash })
      setTimeout(fade, FLASH_MS)
    },
    stop: () => clearTimeout(calm),
  }
}
