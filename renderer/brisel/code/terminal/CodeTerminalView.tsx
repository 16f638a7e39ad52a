/*
 * Connects an element on the page to one terminal of the server for as long as the component is
 * mounted.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { useTexts } from '../../../lib/i18n'
import { TerminalHome } from '../../components/terminal/TerminalHome'
import { connectTerminal, type TerminalListener } from './connection'

interface CodeTerminalViewProps extends TerminalListener {
  readonly sessionId: string
  readonly terminalId: string
}

/** A terminal of the server, as long as it is shown. It runs on without. */
export function CodeTerminalView({ sessionId, terminalId, ...listener }: CodeTerminalViewProps) {
  const t = useTexts('code')
  const home = useRef<HTMLElement>(null)
  // Effect events call the latest handlers without being dependencies. The panel passes a new
  // onState at each render, which would otherwise break the connection and make a new one.
  const onState = useEffectEvent(listener.onState)
  const onError = useEffectEvent(listener.onError)
  const isDisconnectExpected = useEffectEvent(listener.isDisconnectExpected)
  useEffect(() => {
    if (!home.current) return undefined
    // What this returns is the effect's cleanup, run on unmounting and before connecting to
    // another terminal.
    return connectTerminal(home.current, [sessionId, terminalId], {
      onState: (state) => onState(state),
      onError: (message) => onError(message),
      isDisconnectExpected: (id) => isDisconnectExpected(id),
    })
  }, [sessionId, terminalId])
  return <TerminalHome ref={home} label={t('terminal.output')} />
}
