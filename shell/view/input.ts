import { setTimeout as sleep } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type { Keyboard } from '../window/keyboard'
import type { Session } from '../browser/pipe'
import type { Point, ViewInput } from '../types'
import { createAdmission } from './admission'
import { drop } from './drop'
import type { Frames } from './frames'
import type { InnerView } from './inner-view'

/** In all, for one program's turn at the page. */
const PATIENCE_MS = 8_000

/**
 * How a frame tells a program's press of the mouse: it is pressed to the side, by less than anybody could. The event
 * itself must say so, since a page can move its frames between two.
 */
export const PRESS_MARK = 2 ** -20

/** A page answers sooner, unless it is busy. */
const ANSWER_MS = 400
const LATE = Symbol('late')

/** Let go there, a button does nothing. */
const NOWHERE: Point = { x: -1, y: -1 }

/** A key that the page never got is pressed again. A button of the mouse never is. */
const TRIES = 4

interface SentInput extends Partial<Point> {
  readonly type?: string
  readonly code?: string
  readonly buttons?: number
}

type Send = (method: string, params: object) => Promise<unknown>

/**
 * Gives programs input of their own, one at a time. What needs the focus borrows the keyboard; the rest goes
 * straight to the page.
 */
export function createInput(
  view: InnerView,
  session: Session,
  frames: Frames,
  keyboard: () => Keyboard,
) {
  let isTaken = false
  let filesWanted = 0
  let refused = 0
  view.onReport(({ kind }) => {
    if (kind === 'refused') refused += 1
  })
  session.on('Page.fileChooserOpened', () => {
    filesWanted += 1
  })
  /** What a program has begun to drag: the system's own dragging would follow the person's mouse. */
  let dragged: Protocol.Input.DragData | null = null
  /** Until its drag has ended, a page takes no mouse. */
  const breakOff = (data: Protocol.Input.DragData) =>
    session.tell('Input.dispatchDragEvent', { type: 'dragCancel', x: 0, y: 0, data })
  session.on('Input.dragIntercepted', ({ data }) => {
    if (isTaken) dragged = data
    else breakOff(data)
  })
  return async (): Promise<ViewInput | null> => {
    if (isTaken || view.isAppPage) return null
    isTaken = true
    const showApp = keyboard().hideFromApp()
    const patience = { leftMs: PATIENCE_MS, hasEnded: false }
    const send: Send = (method, params) =>
      session.send(method as 'Input.dispatchKeyEvent', params as never)
    const admission = createAdmission(view, frames)
    // A page that stands still must not keep the input taken.
    const isReady = admission.begin()
    const isMeant = async (since: number) => {
      const hasMet = await admission.hasMet(since)
      if (hasMet === false) refused += 1
      return hasMet === true
    }
    /** A frame that goes just then takes its answer along. What comes behind is answered, but never before it. */
    const sendMouse = async (params: SentInput) => {
      const answer = send('Input.dispatchMouseEvent', params)
      if ((await Promise.race([answer, sleep(ANSWER_MS, LATE)])) !== LATE) return
      const { x, y, buttons } = params
      const behind = { type: 'mouseMoved', x, y, buttons, tangentialPressure: PRESS_MARK }
      await Promise.race([answer, send('Input.dispatchMouseEvent', behind)])
    }
    /** A page that has just come may not have our script yet. It does nothing before a press is let go. */
    let isAstray = false
    /** The pointer has moved since with the button down. */
    let isPulling = false
    // A click on a file field would open the system's dialog, for a program that can't use it.
    session.tell('Page.setInterceptFileChooserDialog', { enabled: true })
    session.tell('Input.setInterceptDrags', { enabled: true })
    dragged = null
    const wantedBefore = filesWanted
    const refusedBefore = refused
    return {
      admit: (frameId) => admission.add(frameId),
      async send(method, params) {
        if (patience.hasEnded) throw new Error('The input has ended')
        const input = params as SentInput
        const { type = '', code = '', x = 0, y = 0, buttons = 0 } = input
        if (dragged && type.startsWith('mouse') && type !== 'mouseReleased') return
        const marked = { ...input, tangentialPressure: PRESS_MARK }
        if (type !== 'mouseMoved') await isReady
        if (type === 'mousePressed') {
          isPulling = false
          const since = Date.now()
          await keyboard().lend(view, patience, () => sendMouse(marked))
          isAstray = !(await isMeant(since))
        }
        // The page hears of moves once a frame. Whatever comes next comes behind them.
        else if (type === 'mouseMoved') {
          isPulling ||= buttons !== 0
          send(method, params).catch(() => undefined)
        } else if (type === 'mouseReleased') {
          await sendMouse(isAstray ? { ...marked, ...NOWHERE } : marked)
          // Word of a drag goes another way than this answer, and is here before the next one.
          if (isPulling)
            await session.send('Runtime.evaluate', { expression: '0' }).catch(() => undefined)
        } else if (method === 'Input.dispatchMouseEvent') await sendMouse(input)
        else {
          const act = (timestamp: number) => send(method, { ...params, timestamp })
          const key = { code, isDown: type !== 'keyUp' }
          const press = () => keyboard().lend(view, patience, act, key)
          for (let tries = 1; !(await press()) && tries < TRIES;) tries += 1
        }
        // A busy page begins to drag only now.
        if (dragged && type === 'mouseReleased') {
          await drop(session, dragged, { x, y }, isMeant)
          dragged = null
        }
      },
      get wantsFile() {
        return filesWanted > wantedBefore
      },
      get wasRefused() {
        return refused > refusedBefore
      },
      async end() {
        if (patience.hasEnded) return
        patience.hasEnded = true
        isTaken = false
        if (dragged) breakOff(dragged)
        showApp()
        admission.end()
        session.tell('Page.setInterceptFileChooserDialog', { enabled: false })
        session.tell('Input.setInterceptDrags', { enabled: false })
      },
    }
  }
}
