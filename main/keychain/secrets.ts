import { applicationName } from '../../shell/application'
import { createSecretStore } from '../../shell/os/secrets'

/** The system's keychain. The session is read before the shell, and its services, have started. */
export const secrets = createSecretStore(() => `${applicationName()} safe storage`)
