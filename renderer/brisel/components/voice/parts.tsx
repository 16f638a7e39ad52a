/** What people see of voice. It loads once there is a voice service for them. */
import { createPart } from '../../../lib/part'
import { useStore } from '../../../lib/store'
import { callState } from '../../state/voice/call-state'
import { dictationOffered } from '../../state/voice/offer'
import type { DictationControlProps } from './DictationControl'
import { useCallPlace, type CallPlace } from './use-call-place'
import type { VoiceCallOrbProps } from './VoiceCallOrb'

export type { DictationHandle } from './DictationControl'

const DictationControl = createPart(
  async () => (await import('./DictationControl')).DictationControl,
)
const Call = createPart(async () => (await import('./Call')).Call)
const InPhoneBar = createPart(async () => (await import('./VoiceLauncher')).PhoneVoiceLauncher)
const Orb = createPart(async () => (await import('./VoiceCallOrb')).VoiceCallOrb)

export const Dictation = (props: DictationControlProps) =>
  useStore(dictationOffered) ? <DictationControl {...props} /> : null

/** A call goes on while the service says no to new ones, and can always be ended. */
const useCalls = (): boolean => {
  const { phase } = useStore(callState)
  return useStore(dictationOffered) || phase !== 'idle'
}

/** Each place has one, and the call is drawn in one of them. */
export function CallIn({ place }: { readonly place: CallPlace }) {
  const isHere = useCallPlace() === place
  return useCalls() && isHere ? <Call place={place} /> : null
}

export const CallOrb = (props: VoiceCallOrbProps) => (useCalls() ? <Orb {...props} /> : null)

export const PhoneCallButton = () => (useCalls() ? <InPhoneBar /> : null)
