/** Whether there is a voice service for this person, and whether they want its calls. */
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { endAll } from '../../../lib/end-all'
import { createLatest } from '../../../lib/latest'
import { pause } from '../../../lib/pause'
import { createStore, type Readable } from '../../../lib/store'
import { onVerdileCredentialChanged } from '../../../platform/host'
import { fetchVoiceStatus } from '../../api/voice'
import { readVoicePreference, subscribeVoicePreference } from '../../lib/settings/voice-preference'
import { planningProviderType, settings } from '../data/settings'
import { health } from '../store/server'

const TRIES = 4
const RETRY_MS = 15_000

const isAvailable = createStore(false)

const latest = createLatest()

export async function checkVoice(wait = pause): Promise<void> {
  const isLatest = latest()
  for (let tries = 1; tries <= TRIES; tries += 1) {
    const { available, failed } = await fetchVoiceStatus()
    if (!isLatest()) return
    if (!failed) return isAvailable.set(available)
    if (tries < TRIES) await wait(RETRY_MS * tries)
    if (!isLatest()) return
  }
}

/** With a model of one's own there is no voice, and nobody is asked about it. */
export const isHosted = (): boolean => planningProviderType(settings.get()) === HOSTED_PROVIDER

export const dictationOffered: Readable<boolean> = {
  get: () => isAvailable.get() && isHosted(),
  subscribe: (changed) => endAll([isAvailable.subscribe(changed), settings.subscribe(changed)]),
}

export const callsOffered: Readable<boolean> = {
  get: () => dictationOffered.get() && readVoicePreference().enabled,
  subscribe: (changed) =>
    endAll([dictationOffered.subscribe(changed), subscribeVoicePreference(changed)]),
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchVoice(): () => void {
  let asked = ''
  const ask = () => {
    const reasons = `${isHosted()} ${health.get().status}`
    if (reasons === asked) return
    asked = reasons
    if (isHosted() && health.get().status === 'ok') void checkVoice()
  }
  ask()
  return endAll([
    health.subscribe(ask),
    settings.subscribe(ask),
    onVerdileCredentialChanged(() => void checkVoice()),
    latest,
  ])
}
