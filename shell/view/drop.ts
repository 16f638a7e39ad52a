import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/pipe'
import type { Point } from '../types'

const STEPS = ['dragEnter', 'dragOver', 'drop'] as const

/** Lets go of something over a page, as if the system had brought it there. */
export async function drop(
  session: Session,
  data: Protocol.Input.DragData,
  { x, y }: Point,
): Promise<void> {
  for (const type of STEPS) await session.send('Input.dispatchDragEvent', { type, x, y, data })
}
