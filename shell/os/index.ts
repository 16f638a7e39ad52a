import { applicationName } from '../application'
import type { OsServices } from '../types'
import { pickFolder, showError, showInformation } from './dialogs'
import { notify } from './notifications'
import { openExternal, openPath, showInFolder } from './open'
import { createPowerMonitor } from './power'
import { rootCertificates } from './root-certificates'
import { createSecretStore } from './secrets'

export function createOsServices(): OsServices {
  return {
    // Each build kind has a key of its own, as it has folders of its own.
    secrets: createSecretStore(() => `${applicationName()} safe storage`),
    power: createPowerMonitor(),
    openExternal,
    openPath,
    showInFolder,
    pickFolder,
    showError,
    showInformation,
    notify,
    rootCertificates: () => rootCertificates(),
  }
}
