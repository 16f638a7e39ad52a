import { diagnostic } from '../../../../shared/diagnostics'
import type { StageBounds } from '../../../../shared/ipc-records'
import { haveSameFields } from '../../../lib/same-fields'
import { host } from '../../../platform/host'

/** A call to the desktop. What fails changes nothing here: the next state tells how things are. */
export const tellPane = async <Answer>(call: Promise<Answer>): Promise<Answer | undefined> => {
  try {
    return await call
  } catch (error) {
    diagnostic('renderer.browser-pane', 'WARNING', 'browser_pane_call_failed', error)
    return undefined
  }
}

/** Where no page fits: it steps aside and lives on. */
const NOWHERE: StageBounds = { x: 0, y: 0, width: 0, height: 0 }

function boundsOf(stage: Element): StageBounds {
  const { left, top, width, height } = stage.getBoundingClientRect()
  const whole = (length: number) => Math.max(0, Math.round(length))
  return { x: whole(left), y: whole(top), width: whole(width), height: whole(height) }
}

interface Placement {
  readonly stage: Element
  readonly sessionId: string
  /** There is no such browser. */
  readonly onMissing: () => void
  /** Whether the stage is too small for a page. */
  readonly onSqueezed: (isSqueezed: boolean) => void
}

type Pane = Pick<typeof host.inAppBrowser, 'show' | 'setBounds' | 'hide'>

/** Keeps a browser's page on its stage, which lies below it. */
export function placePage(
  { stage, sessionId, onMissing, onSqueezed }: Placement,
  pane: Pane = host.inAppBrowser,
) {
  let sent: StageBounds | null = null
  let hasEnded = false

  const send = async (bounds: StageBounds) => {
    const isFirst = sent === null
    sent = bounds
    if (bounds === NOWHERE) onSqueezed(false)
    const answer = await tellPane(isFirst ? pane.show(sessionId, bounds) : pane.setBounds(bounds))
    if (hasEnded || !answer) return
    if ('exists' in answer && answer.exists === false) onMissing()
    else if (sent === bounds && bounds !== NOWHERE) onSqueezed(!answer.drawn)
  }
  return {
    /** @param canDraw whether the stage is free */
    update(canDraw: boolean) {
      const bounds = canDraw ? boundsOf(stage) : NOWHERE
      if (!sent || !haveSameFields(sent, bounds)) void send(bounds)
    },
    end() {
      hasEnded = true
      void tellPane(pane.hide())
    },
  }
}
