import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'

const AWAY_AFTER_MS = 20_000
const SIGNS = ['focus', 'pointermove', 'keydown', 'wheel'] as const

/**
 * Tells the stylesheets whether anybody is there. A covered window still draws its frames, and an
 * ornament that turns for nobody would keep the whole machine awake.
 */
export function watchPresence(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const leave = () => {
    clearTimeout(timer)
    document.body.toggleAttribute('data-away', true)
  }
  const come = () => {
    clearTimeout(timer)
    timer = setTimeout(leave, AWAY_AFTER_MS)
    document.body.toggleAttribute('data-away', false)
  }
  come()
  return endAll([
    () => clearTimeout(timer),
    ...SIGNS.map((sign) => onEvent(window, sign, come, { passive: true })),
    onEvent(window, 'blur', leave),
  ])
}
