import type { Keyboard } from '../window/keyboard'
import { pressOf, PROGRAM_KEYS } from '../window/keyboard'
import type { Session } from '../browser/pipe'
import type { ViewInput } from '../types'
import type { InnerView } from './inner-view'

/** In all, for one program's turn at the page. */
const PATIENCE_MS = 8_000

type Send = (method: string, params: object) => Promise<unknown>

/**
 * Gives programs input of their own, one at a time. What needs the focus borrows the keyboard; the rest goes
 * straight to the page.
 */
export function createInput(view: InnerView, session: Session, keyboard: () => Keyboard) {
  let isTaken = false
  return async (): Promise<ViewInput | null> => {
    if (isTaken || view.isAppPage) return null
    isTaken = true
    let hasEnded = false
    const showApp = keyboard().hideFromApp()
    const patience = { leftMs: PATIENCE_MS }
    const send: Send = (method, params) =>
      session.send(method as 'Input.dispatchKeyEvent', params as never)
    const lend = async (act: () => Promise<unknown>) => {
      await keyboard().lend(view, patience, async () => {
        if (hasEnded) throw new Error('The input has ended')
        await act()
      })
    }
    // A click on a file field would open the system's dialog, for a program that can't use it.
    session.tell('Page.setInterceptFileChooserDialog', { enabled: true })
    return {
      async send(method, params) {
        if (hasEnded) throw new Error('The input has ended')
        const { type = '', ...rest } = params as { readonly type?: string }
        const timestamp = Date.now() / 1000
        const timed = { type, ...rest, timestamp }
        const announce = () =>
          send('Input.dispatchKeyEvent', pressOf(PROGRAM_KEYS.announces, timestamp))
        // The browser keeps the order in which we ask.
        if (method === 'Input.dispatchKeyEvent' && type !== 'keyUp')
          await lend(() => Promise.all([announce(), send(method, timed)]))
        else if (method === 'Input.insertText')
          await lend(() => Promise.all([announce(), send(method, params)]))
        else if (method === 'Input.dispatchKeyEvent') await lend(() => send(method, params))
        else if (type === 'mousePressed')
          await lend(() =>
            Promise.all([
              send(method, {
                ...timed,
                type: 'mouseMoved',
                button: 'none',
                buttons: 0,
                clickCount: 0,
              }),
              send(method, timed),
            ]),
          )
        else await send(method, params)
      },
      async end() {
        if (hasEnded) return
        hasEnded = true
        isTaken = false
        showApp()
        session.tell('Page.setInterceptFileChooserDialog', { enabled: false })
      },
    }
  }
}
