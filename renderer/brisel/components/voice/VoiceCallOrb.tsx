import { useEffect, useRef } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { IconButton, Tooltip, usePrefersReducedMotion } from '../../../ui'
import { agentLabel } from '../../state/store/server'
import { startCall, voiceCall } from '../../state/voice/agent-call'
import { useVoiceLauncher } from './VoiceLauncher'
import { loudnessOf } from './wave'
import './call.css'

export interface VoiceCallOrbProps {
  /** Brings the call's own panel. */
  readonly onShow: () => void
}

/** Stands for a call where its panel has no room, or begins one. */
export function VoiceCallOrb({ onShow }: VoiceCallOrbProps) {
  const t = useTexts('chat')
  const { phase, working } = useStore(voiceCall.state)
  const agent = useStore(agentLabel)
  const canBegin = useVoiceLauncher() !== null
  const orb = useOrbLevel()
  if (phase === 'idle' || phase === 'ended') {
    const label = t('browser.talkTo', { agent })
    return canBegin && <IconButton of="voice" label={label} tooltip={null} onClick={startCall} />
  }
  const state = phase === 'starting' ? 'starting' : working ? 'working' : 'other'
  return (
    <Tooltip content={t('voiceCall.orbLabel', { state })}>
      <button
        ref={orb}
        type="button"
        className="call-orb"
        aria-label={t('voiceCall.orbShow', { state })}
        onClick={onShow}
      >
        <span />
      </button>
    </Tooltip>
  )
}

const LOUD = 0.08

function useOrbLevel() {
  const orb = useRef<HTMLButtonElement>(null)
  const isStill = usePrefersReducedMotion()
  useEffect(() => {
    let frame = 0
    let shown = 0
    const next = () => {
      const { agent, user } = voiceCall.state.get().meters
      const level = Math.max(loudnessOf(agent), loudnessOf(user) / 2)
      shown += (level - shown) * 0.25
      const still = level > LOUD ? '0.6' : '0.15'
      orb.current?.style.setProperty('--orb-level', isStill ? still : shown.toFixed(3))
      frame = requestAnimationFrame(next)
    }
    frame = requestAnimationFrame(next)
    return () => cancelAnimationFrame(frame)
  }, [isStill])
  return orb
}
