import { isPackaged } from '../../shell/application'
import type { AppWindow, Bounds } from '../../shell/types'

interface ProtocolCall {
  readonly id: number
  readonly method: string
  readonly params?: object
}

/**
 * Lets the program that started a development run watch the page and press its keys. It speaks over
 * the channel that Node opens between parent and child alone, so nobody else can reach it.
 */
export function acceptDriver(window: AppWindow): void {
  const answer = process.send?.bind(process)
  if (isPackaged || !answer) return
  const session = window.main.protocol()
  const onMessage = (message: unknown) => {
    if (!isProtocolCall(message)) return
    const done =
      message.method === 'Window.setBounds'
        ? window.setBounds(message.params as Bounds)
        : session.send(message.method, message.params)
    done.then(
      (result) => answer({ id: message.id, result }),
      (error: unknown) => answer({ id: message.id, error: String(error) }),
    )
  }
  process.on('message', onMessage)
  window.onClosed(() => {
    process.off('message', onMessage)
    process.disconnect?.()
  })
  answer({ ready: true })
}

function isProtocolCall(message: unknown): message is ProtocolCall {
  return typeof message === 'object' && message !== null && 'id' in message && 'method' in message
}
