import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { asList, isRecord, isText } from '../../../shared/json'
import { resourcesPath } from '../../../shell/application'

/** What the packaging step wrote into the app for its updater. */
export interface UpdateSettings {
  /** Of the feed's manifest. */
  readonly manifestUrl: string
  /** Keeps what was downloaded until it is installed. */
  readonly cache: string
  /** Who may have signed an installer for Windows. */
  readonly publishers: readonly string[]
}

/** A fault that the person's retries won't mend, by the code that says so. */
export const updaterError = (code: string, message: string): Error =>
  Object.assign(new Error(message), { code })

export async function readUpdateSettings(
  platform: NodeJS.Platform = process.platform,
  file = join(resourcesPath, 'app-update.yml'),
): Promise<UpdateSettings> {
  const invalid = (fault: string) =>
    updaterError('ERR_UPDATER_INVALID_PROVIDER_CONFIGURATION', `app-update.yml ${fault}`)
  // Only a release for Windows or macOS needs it.
  const { parse } = await import('yaml')
  let settings: unknown
  try {
    settings = parse(readFileSync(file, 'utf8'))
  } catch {
    throw invalid('cannot be read')
  }
  if (!isRecord(settings)) throw invalid('holds no settings')
  const { url, channel, updaterCacheDirName: folder, publisherName } = settings
  if (!isText(url) || !isText(channel) || !isText(folder)) throw invalid('is not complete')
  const publishers = asList(publisherName).filter(isText)
  // Without one, anybody's installer would do.
  if (platform === 'win32' && publishers.length === 0) throw invalid('names no publisher')
  const manifest = `${channel}${platform === 'darwin' ? '-mac' : ''}.yml`
  return {
    manifestUrl: `${url.replace(/\/$/, '')}/${manifest}`,
    cache: join(cacheRoot(platform), folder),
    publishers,
  }
}

function cacheRoot(platform: NodeJS.Platform): string {
  const { LOCALAPPDATA, XDG_CACHE_HOME } = process.env
  if (platform === 'win32') return LOCALAPPDATA || join(homedir(), 'AppData', 'Local')
  if (platform === 'darwin') return join(homedir(), 'Library', 'Caches')
  return XDG_CACHE_HOME || join(homedir(), '.cache')
}
