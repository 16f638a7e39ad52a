import { BUILD_APP_VERSION } from '../../shared/build-channel.gen'
import { appVersion } from '../../shell/application'

/** The version that people see. */
export const getAppDisplayVersion = (): string => BUILD_APP_VERSION || appVersion
