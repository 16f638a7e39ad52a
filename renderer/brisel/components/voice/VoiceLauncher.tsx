import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon, IconButton, cx } from '../../../ui'
import { agentLabel } from '../../state/store/server'
import { startCall, voiceCall } from '../../state/voice/agent-call'
import { isCallBackDue } from '../../state/voice/call-state'
import { callsOffered } from '../../state/voice/offer'
import '../shell/sidebar/sidebar.css'
import './call.css'

interface Launcher {
  readonly label: string
  readonly isLive?: boolean
  readonly onClick: () => void
}

/** Null while there is nothing to begin: nobody is offered a call, or one goes on in its own panel. */
export function useVoiceLauncher(): Launcher | null {
  const t = useTexts('app')
  const { phase, lingering } = useStore(voiceCall.state)
  const isOffered = useStore(callsOffered)
  const isDue = useStore(isCallBackDue)
  const agent = useStore(agentLabel)
  if (lingering) {
    return { label: t('voiceCall.backToCall'), isLive: true, onClick: voiceCall.resume }
  }
  if (!isOffered || (phase !== 'idle' && phase !== 'ended')) return null
  const label = isDue ? t('voiceCall.callBackPending', { agent }) : t('voiceCall.call')
  return { label, onClick: startCall }
}

export function VoiceLauncher({ isFloating = false }: { readonly isFloating?: boolean }) {
  const launcher = useVoiceLauncher()
  if (!launcher) return null
  const { label, isLive = false, onClick } = launcher
  if (isFloating) {
    return (
      <IconButton
        of="voice"
        variant="default"
        iconSize={16}
        tooltipSide="left"
        className="call-launcher"
        data-twin="call"
        label={label}
        onClick={onClick}
      />
    )
  }
  return (
    <div className="nav launcher">
      <button type="button" className="nav-row" data-twin="call" onClick={onClick}>
        <Icon of="voice" />
        <span>{label}</span>
        {isLive && <span className="running" />}
      </button>
    </div>
  )
}

/** On a phone it stands in the bar above every screen. */
export function PhoneVoiceLauncher() {
  const launcher = useVoiceLauncher()
  if (!launcher) return null
  const { label, isLive = false, onClick } = launcher
  return (
    <IconButton
      of="voice"
      iconSize={20}
      tooltip={null}
      className={cx('phone-call', isLive && 'is-live')}
      data-twin="call"
      label={label}
      onClick={onClick}
    />
  )
}
