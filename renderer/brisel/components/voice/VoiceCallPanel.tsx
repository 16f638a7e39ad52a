import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { cx, IconButton, Select, Spinner } from '../../../ui'
import {
  updateVoicePreference,
  useVoicePreference,
  voiceLabel,
  VOICES,
} from '../../lib/settings/voice-preference'
import { agentLabel } from '../../state/store/server'
import { voiceCall } from '../../state/voice/agent-call'
import type { CallState } from '../../state/voice/call-state'
import { AudioWave } from './AudioWave'
import type { CallPlace } from './use-call-place'
import './call.css'

/** The call that goes on, or why it ended. */
export function VoiceCallPanel({ place }: { readonly place: CallPlace }) {
  const t = useTexts('chat')
  const call = useStore(voiceCall.state)
  const agent = useStore(agentLabel)
  const { phase, working, meters, lingering, closing } = call
  const isHeard = call.micOn && !call.interrupted
  const status = useStatus(call)
  if (phase === 'idle') return null
  const isStarting = phase === 'starting' && !call.previewing
  const hasEnded = phase === 'ended'
  // Above everything else there is room for one line.
  const isBrief = place === 'top'
  return (
    <dialog
      open
      className={cx(
        'call',
        place === 'page' && 'is-floating',
        isBrief && 'is-brief',
        isStarting && 'is-starting',
        hasEnded && 'is-ended',
        (lingering || closing) && 'is-leaving',
      )}
      aria-label={t('voiceCall.dialogLabel')}
      aria-hidden={lingering || undefined}
      inert={lingering}
      data-in-reach
      // What is live stays in a screen reader's reach while a dialog is open.
      aria-live={isBrief ? 'polite' : undefined}
    >
      {isStarting ? (
        <output>
          <Spinner />
          {status}
        </output>
      ) : (
        <>
          {!hasEnded && !isBrief && (
            <AudioWave meters={meters} active={phase === 'live'} working={working} />
          )}
          <div className="call-who">
            {phase === 'live' && <span className="running" />}
            <b>{agent}</b>
            <output>{status}</output>
          </div>
        </>
      )}
      {!isStarting && !hasEnded && !isBrief && (
        <>
          <VoicePicker />
          <IconButton
            of={isHeard ? 'microphone' : 'microphoneOff'}
            size="sm"
            iconSize={16}
            tooltipSide="top"
            label={t('voiceCall.muteAndEnd')}
            disabled={phase !== 'live' || !isHeard}
            onClick={voiceCall.signOff}
          />
        </>
      )}
      <IconButton
        of={hasEnded ? 'close' : 'hangUp'}
        size="sm"
        iconSize={16}
        tooltipSide="top"
        className={cx(!hasEnded && 'call-end')}
        data-twin="call"
        label={t(hasEnded ? 'voiceCall.close' : 'voiceCall.endCall')}
        onClick={hasEnded ? voiceCall.dismiss : voiceCall.hangUp}
      />
    </dialog>
  )
}

/** Of several things that could be said, the last counts. */
function useStatus(call: CallState): string {
  const t = useTexts('chat')
  const voice = voiceLabel(useVoicePreference().voice)
  const { phase, notice, previewing, analyzing, working, micOn, interrupted } = call
  if (phase === 'ended') return notice || t('voiceCall.ended')
  if (phase === 'ending') return t('voiceCall.ending')
  if (interrupted) return t('voiceCall.connecting')
  if (previewing) return t('voiceCall.trying', { voice })
  if (analyzing) return t('voiceCall.analyzing')
  if (phase === 'starting') return t('voiceCall.connectingVoice')
  if (working) return t('voiceCall.working')
  return t(micOn ? 'voiceCall.listening' : 'voiceCall.talkSoon')
}

function VoicePicker() {
  const t = useTexts('chat')
  const accents = useTexts('settings')
  const { voice } = useVoicePreference()
  return (
    <Select
      variant="quiet"
      menuMinWidth={220}
      menuLabel={t('voiceCall.voice')}
      ariaLabel={t('voiceCall.voiceAriaLabel', { voice: voiceLabel(voice) })}
      title={t('voiceCall.changeVoice')}
      value={voice}
      options={VOICES.map(({ id, label, accent }) => ({
        value: id,
        label,
        description: accents(`voice.accents.${accent}`),
      }))}
      onValueChange={(next) => updateVoicePreference({ voice: next })}
    />
  )
}
