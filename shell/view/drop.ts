import type { Protocol } from 'devtools-protocol'
import type { Session } from '../browser/pipe'
import type { Point } from '../types'

/**
 * Lets go of something over a page, as if the system had brought it there.
 * @param isMeant whether what it is held over is what it was meant for
 */
export async function drop(
  session: Session,
  data: Protocol.Input.DragData,
  { x, y }: Point,
  isMeant: (since: number) => Promise<boolean> = async () => true,
): Promise<void> {
  const send = (type: Protocol.Input.DispatchDragEventRequest['type']) =>
    session.send('Input.dispatchDragEvent', { type, x, y, data })
  const since = Date.now()
  await send('dragEnter')
  await send('dragOver')
  await send((await isMeant(since)) ? 'drop' : 'dragCancel')
}
