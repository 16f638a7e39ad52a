/** The hosted service's models may come long after the page: they are asked for until they are there. */
import { textOf } from '../../../../shared/json'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { createStore } from '../../../lib/store'
import { isWindowVisible, onWindowVisibilityChange } from '../../../lib/page/window-visibility'
import { host } from '../../../platform/host'
import { isOrgMode } from '../../lib/feature-flags'
import { toUiProviderId } from '../../lib/settings/settings-model'
import { health } from '../store/server'
import {
  planningModels,
  planningProviderType,
  refreshModels,
  settings,
  settingsLoaded,
} from './settings'

/** How it stands with them. After some attempts people are told, while it goes on. */
export const hostedModels = createStore<'there' | 'awaited' | 'unavailable'>('there')

const DELAYS_MS = [2000, 5000, 10_000, 20_000, 30_000] as const
const TOLD_AFTER = 4
const JUST_ASKED_MS = 2000

function areAwaited(): boolean {
  const known = settings.get()
  if (!settingsLoaded.get() || planningProviderType(known) !== HOSTED_PROVIDER) return false
  const { config_ready: isReady, provider } = health.get()
  const isHosted = isReady === true && toUiProviderId(textOf(provider)) === HOSTED_PROVIDER
  const areExpected = isHosted || (host.isWeb && isOrgMode())
  return areExpected && (planningModels(known).length === 0 || known.quorlCatalog === 'stored')
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchMissingModels(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let attempts = 0
  let askedAt = Number.NEGATIVE_INFINITY
  const stop = () => {
    clearTimeout(timer)
    timer = undefined
  }
  const schedule = () => {
    if (timer !== undefined || !isWindowVisible()) return
    timer = setTimeout(ask, DELAYS_MS[attempts] ?? DELAYS_MS.at(-1))
  }
  const ask = () => {
    stop()
    attempts += 1
    askedAt = Date.now()
    if (attempts >= TOLD_AFTER) hostedModels.set('unavailable')
    void refreshModels('quorl')
    schedule()
  }
  const follow = () => {
    if (!areAwaited()) {
      stop()
      attempts = 0
      hostedModels.set('there')
    } else if (hostedModels.get() === 'there') {
      hostedModels.set('awaited')
      schedule()
    }
  }
  const onReturn = () => {
    if (hostedModels.get() === 'there') return
    if (!isWindowVisible()) stop()
    else if (Date.now() - askedAt < JUST_ASKED_MS) schedule()
    else ask()
  }
  const ends = [settings, settingsLoaded, health].map((store) => store.subscribe(follow))
  follow()
  return endAll([
    stop,
    ...ends,
    onWindowVisibilityChange(onReturn),
    onEvent(window, 'focus', onReturn),
  ])
}
