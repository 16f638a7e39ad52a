/** What people see of voice. It loads once there is a voice service for them. */
import { createPart } from '../../../lib/part'
import { useStore } from '../../../lib/store'
import { dictationOffered } from '../../state/voice/offer'
import type { DictationControlProps } from './DictationControl'

export type { DictationHandle } from './DictationControl'

const DictationControl = createPart(
  async () => (await import('./DictationControl')).DictationControl,
)

export const Dictation = (props: DictationControlProps) =>
  useStore(dictationOffered) ? <DictationControl {...props} /> : null
