/** What people are told of runs that could not start in time. On the desktop, that is when the app is closed. */
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'

const t = sharedTranslator('projects')

export const missedRunCopy = (cadence: string | undefined, isWeb = host.isWeb): string =>
  cadence === 'once'
    ? t(isWeb ? 'messages.scheduleCopy.missedOnceServer' : 'messages.scheduleCopy.missedOnceApp')
    : t(
        isWeb
          ? 'messages.scheduleCopy.missedRecurringServer'
          : 'messages.scheduleCopy.missedRecurringApp',
      )

export const missedRunLabel = (isWeb = host.isWeb): string =>
  t(isWeb ? 'messages.scheduleCopy.missedLabelServer' : 'messages.scheduleCopy.missedLabelApp')

export const missedOnceTitle = (isWeb = host.isWeb): string =>
  t(
    isWeb
      ? 'messages.scheduleCopy.missedOnceTitleServer'
      : 'messages.scheduleCopy.missedOnceTitleApp',
  )

/** @param when it was due */
export const lateRunText = (when: string, isWeb = host.isWeb): string =>
  t(isWeb ? 'messages.scheduleCopy.lateRunServer' : 'messages.scheduleCopy.lateRunApp', { when })
