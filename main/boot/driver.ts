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
  const call = ({ method, params }: ProtocolCall): Promise<unknown> => {
    if (method === 'Window.setBounds') return window.setBounds(params as Bounds)
    return method === 'Window.close' ? window.close() : session.send(method, params)
  }
  const onMessage = (message: unknown) => {
    if (!isProtocolCall(message)) return
    // The window may be gone by then, and nobody listens any more.
    const tell = (answered: object) => process.connected && answer({ id: message.id, ...answered })
    call(message).then(
      (result) => tell({ result }),
      (error: unknown) => tell({ error: String(error) }),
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
