/*
 * Shows the state of the Windows sandbox for a session and offers to set it up until it is ready.
 * The state is loaded first, and the answer to a setup request then replaces it. Failed requests
 * are turned into states of their own, so the row has words for them as well.
 */
import { useState } from 'react'
import { useTexts, type Translate } from '../../../lib/i18n'
import { Button } from '../../../ui'
import { codingApi } from '../../api/coding/client'
import { useLoad } from '../../components/common/use-load'
import { ControlRow } from './ControlRow'

/**
 * Each pair holds a state as it is reported and the last part of its text key; they differ where
 * the state has a space. The const assertion keeps the keys literal types instead of plain
 * strings.
 */
const STATES = [
  ['unknown', 'unknown'],
  ['unavailable', 'unavailable'],
  ['setup started', 'setupStarted'],
  ['setup failed', 'setupFailed'],
  ['ready', 'ready'],
] as const

/** Words for a state. One that is new to this page is taken apart: `notInstalled`. */
function stateText(t: Translate<'code'>, state: string): string {
  // A state not listed is split before each capital: NotReady becomes " Not Ready", then "not
  // ready" after trimming and lowering.
  const known = STATES.find(([name]) => name === state)
  if (known) return t(`runtimeControls.sandbox.${known[1]}`)
  return state
    .replaceAll(/[A-Z]/g, (letter) => ` ${letter}`)
    .trim()
    .toLowerCase()
}

interface SandboxControlProps {
  readonly sessionId: string
}

/** On Windows, what shuts in the commands of the agent has to be set up. */
export function SandboxControl({ sessionId }: SandboxControlProps) {
  const t = useTexts('code')
  // Undefined means still checking. An answer without the field counts as unknown, a failed
  // request as unavailable.
  const { value: state, replace } = useLoad(sessionId, '', () =>
    codingApi.platformStatus(sessionId).then(
      ({ windows_sandbox: found = 'unknown' }) => found,
      () => 'unavailable',
    ),
  )
  const [isSettingUp, setIsSettingUp] = useState(false)
  const setUp = async () => {
    setIsSettingUp(true)
    // A rejection becomes null here, so the lines below run in either case and the button is
    // released again.
    const answer = await codingApi.setupWindowsSandbox(sessionId).catch(() => null)
    // A state named in the answer wins. Without one, setup_started decides between "setup started"
    // and "unknown"; no answer at all means "setup failed".
    const otherwise = answer?.setup_started ? 'setup started' : 'unknown'
    replace(answer ? (answer.windows_sandbox ?? otherwise) : 'setup failed')
    setIsSettingUp(false)
  }
  return (
    <ControlRow
      title={t('runtimeControls.sandbox.title')}
      about={state === undefined ? t('runtimeControls.sandbox.checking') : stateText(t, state)}
    >
      {state !== undefined && state !== 'ready' && (
        <Button size="sm" disabled={isSettingUp} onClick={() => void setUp()}>
          {t('runtimeControls.sandbox.setUp')}
        </Button>
      )}
    </ControlRow>
  )
}
