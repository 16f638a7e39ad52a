import type { Keyboard } from '../window/keyboard'
import type { Session } from '../browser/pipe'
import type { ViewInput } from '../types'
import type { InnerView } from './inner-view'

/** In all, for one program's turn at the page. */
const PATIENCE_MS = 8_000

/** A key that the page never got is pressed again. A button of the mouse never is. */
const TRIES = 4

type Send = (method: string, params: object) => Promise<unknown>

/**
 * Gives programs input of their own, one at a time. What needs the focus borrows the keyboard; the rest goes
 * straight to the page.
 */
export function createInput(view: InnerView, session: Session, keyboard: () => Keyboard) {
  let isTaken = false
  let filesWanted = 0
  session.on('Page.fileChooserOpened', () => {
    filesWanted += 1
  })
  return async (): Promise<ViewInput | null> => {
    if (isTaken || view.isAppPage) return null
    isTaken = true
    const showApp = keyboard().hideFromApp()
    const patience = { leftMs: PATIENCE_MS, hasEnded: false }
    const send: Send = (method, params) =>
      session.send(method as 'Input.dispatchKeyEvent', params as never)
    const lend = (act: (timestamp: number) => Promise<unknown>, code?: string) =>
      keyboard().lend(view, patience, act, code)
    // A click on a file field would open the system's dialog, for a program that can't use it.
    session.tell('Page.setInterceptFileChooserDialog', { enabled: true })
    const wantedBefore = filesWanted
    return {
      async send(method, params) {
        if (patience.hasEnded) throw new Error('The input has ended')
        const { type = '', code } = params as { readonly type?: string; readonly code?: string }
        if (type === 'mousePressed')
          await lend((timestamp) =>
            // The browser keeps the order in which we ask.
            Promise.all([
              send(method, {
                ...params,
                type: 'mouseMoved',
                button: 'none',
                buttons: 0,
                clickCount: 0,
                timestamp,
              }),
              send(method, { ...params, timestamp }),
            ]),
          )
        // The page hears of moves once a frame. Whatever comes next comes behind them.
        else if (type === 'mouseMoved') send(method, params).catch(() => undefined)
        else if (method === 'Input.dispatchMouseEvent') await send(method, params)
        else {
          const press = () => lend((timestamp) => send(method, { ...params, timestamp }), code)
          for (let tries = 1; !(await press()) && tries < TRIES;) tries += 1
        }
      },
      get wantsFile() {
        return filesWanted > wantedBefore
      },
      async end() {
        if (patience.hasEnded) return
        patience.hasEnded = true
        isTaken = false
        showApp()
        session.tell('Page.setInterceptFileChooserDialog', { enabled: false })
      },
    }
  }
}
