import { endAll } from '../../../lib/end-all'
import { dictationOffered, watchVoice } from './offer'

/** The call is there as soon as there is a voice service, and stays. Gives back how to end it. */
export function watchCalls(): () => void {
  let end = () => {}
  let isOver = false
  const load = async () => {
    if (!dictationOffered.get()) return
    endWatch()
    const { watchCall } = await import('./agent-call')
    if (!isOver) end = watchCall()
  }
  const endWatch = dictationOffered.subscribe(() => void load())
  return endAll([
    watchVoice(),
    endWatch,
    () => {
      isOver = true
      end()
    },
  ])
}

export const callAgent = async (): Promise<void> => (await import('./agent-call')).startCall()
