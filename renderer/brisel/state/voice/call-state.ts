/** What can be seen of a call with the agent. Who makes it loads with the first one. */
import { createStore, type Readable } from '../../../lib/store'

export interface CallState {
  readonly phase: 'idle' | 'starting' | 'live' | 'ending' | 'ended'
  /** Why the last call ended, or could not start. */
  readonly notice: string
  /** What the person asked for is being seen to. */
  readonly working: boolean
  readonly micOn: boolean
  /** The line has broken off, and may come back: nobody hears anybody. */
  readonly interrupted: boolean
  readonly meters: {
    readonly agent: AnalyserNode | null
    readonly user: AnalyserNode | null
  }
  /** It is about to end by itself. */
  readonly closing: boolean
  /** Only a sample of a voice. */
  readonly previewing: boolean
  /** Nobody has spoken for long: it hangs up in a moment. */
  readonly lingering: boolean
  /** The agent calls, and speaks first. */
  readonly analyzing: boolean
}

export const NO_METERS: CallState['meters'] = { agent: null, user: null }

export const NO_CALL: CallState = {
  phase: 'idle',
  notice: '',
  working: false,
  micOn: false,
  interrupted: false,
  meters: NO_METERS,
  closing: false,
  previewing: false,
  lingering: false,
  analyzing: false,
}

export const callState = createStore(NO_CALL)

const isFreeIn = ({ phase }: CallState): boolean => phase === 'idle' || phase === 'ended'

/** Nobody is on the line. */
export const isLineFree: Readable<boolean> = {
  get: () => isFreeIn(callState.get()),
  subscribe: callState.subscribe,
}

/** Somebody is listened to. A sample of a voice hears nobody. */
export const isTalking: Readable<boolean> = {
  get: () => !isLineFree.get() && !callState.get().previewing,
  subscribe: callState.subscribe,
}

/** The agent hung up while it worked, and calls when it is done. */
export const isCallBackDue = createStore(false)
