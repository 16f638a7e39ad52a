/** Which runs people want to hear of. */
import { diagnostic } from '../../../../shared/diagnostics'
import { isRecord } from '../../../../shared/json'
import { messageOf } from '../../../lib/message-of'
import { readStoredJson, removeStored } from '../../../lib/storage'
import { createStore, useStore } from '../../../lib/store'
import type { SettingsRecord } from '../../lib/settings/settings-model'
import { saveSettings, settings, settingsLoaded } from '../data/settings'
import { notify } from '../store/toasts'

export interface NotifyChoices {
  readonly failed: boolean
  readonly succeeded: boolean
}

/** What the person chose while the server has not kept it yet. */
const pending = createStore<Partial<NotifyChoices>>({})

const chosenIn = ({ scheduleNotifyFailed, scheduleNotifySucceeded }: SettingsRecord) => ({
  failed: scheduleNotifyFailed !== false,
  succeeded: scheduleNotifySucceeded === true,
})

/** Older servers keep neither. */
const areKept = (known: SettingsRecord): boolean =>
  known.scheduleNotifyFailed !== undefined && known.scheduleNotifySucceeded !== undefined

/** Null where they cannot be changed. */
export function useNotifyChoices(): NotifyChoices | null {
  const known = useStore(settings)
  const changed = useStore(pending)
  return areKept(known) ? { ...chosenIn(known), ...changed } : null
}

export async function changeNotifyChoices(change: Partial<NotifyChoices>): Promise<boolean> {
  pending.set({ ...pending.get(), ...change })
  const { failed, succeeded } = change
  try {
    await saveSettings({
      ...(failed === undefined ? {} : { scheduleNotifyFailed: failed }),
      ...(succeeded === undefined ? {} : { scheduleNotifySucceeded: succeeded }),
    })
    return true
  } catch (error) {
    const scope = 'renderer.brisel.hooks.useScheduleRunNotifications'
    diagnostic(scope, 'WARNING', 'schedule_notify_prefs_save_failed', error)
    notify({ type: 'danger', title: messageOf(error) })
    return false
  } finally {
    // What was chosen meanwhile waits for its own answer.
    const rest = Object.entries(pending.get()).filter(
      ([name, value]) => Reflect.get(change, name) !== value,
    )
    pending.set(Object.fromEntries(rest))
  }
}

/** Earlier versions kept the choices in the page. */
const LEGACY_KEY = 'scheduledRunNotifyPrefs.v1'

async function adoptLegacyChoices(): Promise<void> {
  const legacy = readStoredJson(LEGACY_KEY)
  if (!isRecord(legacy)) return
  const now = chosenIn(settings.get())
  const isUntouched = now.failed && !now.succeeded
  const change = {
    ...(legacy['failed'] === false ? { failed: false } : {}),
    ...(legacy['succeeded'] === true ? { succeeded: true } : {}),
  }
  const isNeeded = isUntouched && Object.keys(change).length > 0
  if (!isNeeded || (await changeNotifyChoices(change))) removeStored(LEGACY_KEY)
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchNotifyChoices(): () => void {
  removeStored('scheduledRunNotices.v1')
  const look = () => {
    if (!settingsLoaded.get() || !areKept(settings.get())) return
    endWatch()
    void adoptLegacyChoices()
  }
  const endWatch = settingsLoaded.subscribe(look)
  look()
  return endWatch
}
