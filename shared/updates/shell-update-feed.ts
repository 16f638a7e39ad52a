import { BUILD_HOSTED_DOMAIN } from '../build-channel.gen'
import type { BuildKind } from './channels'

/** Where new shells come from. The app and whatever packs its installers must agree on all of it. */
export interface ShellUpdateFeed {
  readonly channel: 'prod' | 'stable'
  readonly platform: 'darwin' | 'win32'
  readonly url: string
}

const UPDATE_ROOT = `https://releases.${BUILD_HOSTED_DOMAIN}/brisel/updates`

/** Names the feed's manifest. The release streams lie at addresses of their own, so it is the same for all. */
const SHELL_UPDATE_CHANNEL = 'latest'

/**
 * The full name in the maker's certificate, with its comma. A part of it would let in anybody whose
 * certificate has that part for a name.
 */
const WINDOWS_PUBLISHER_CN = 'Tasmery, Inc.'

/** Null for builds that get no new shells. */
export function resolveShellUpdateFeed(
  kind: BuildKind | null,
  platform: string,
): ShellUpdateFeed | null {
  if (kind !== 'prod' && kind !== 'stable') return null
  if (platform !== 'darwin' && platform !== 'win32') return null
  const folder = platform === 'darwin' ? 'mac' : 'windows'
  return { channel: kind, platform, url: `${UPDATE_ROOT}/${kind}/${folder}` }
}

/** All builds of a person share one cache: with one name, the one would throw away what the other has fetched. */
export const shellUpdaterCacheDirName = (channel: string): string => `vekko-updater-${channel}`

/** Sets the channel in a package's update settings, and leaves the other lines as they are. */
export function withAppUpdateChannel(settings: string, channel = SHELL_UPDATE_CHANNEL): string {
  const line = `channel: ${channel}`
  if (/^channel:/m.test(settings)) return settings.replace(/^channel:.*/m, () => line)
  const end = settings === '' || settings.endsWith('\n') ? '' : '\n'
  return `${settings}${end}${line}\n`
}

/** Without a publisher nobody would look who signed an installer, so there is always one. */
export const resolveWindowsPublisherNames = (override?: string): readonly string[] => [
  override?.trim() || WINDOWS_PUBLISHER_CN,
]

/** What the packaging step writes into the app for its updater. */
export function appUpdateSettings(
  { channel, platform, url }: ShellUpdateFeed,
  publisher?: string,
): string {
  const lines = [
    'provider: generic',
    `url: ${url}`,
    `updaterCacheDirName: ${shellUpdaterCacheDirName(channel)}`,
  ]
  if (platform === 'win32') {
    const names = resolveWindowsPublisherNames(publisher)
    lines.push('publisherName:', ...names.map((name) => `  - ${JSON.stringify(name)}`))
  }
  return withAppUpdateChannel(`${lines.join('\n')}\n`)
}
