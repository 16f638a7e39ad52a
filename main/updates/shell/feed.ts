/*
 * Reads the feed's YAML manifest and picks the one installer that suits a platform and processor.
 * Entries without a text url and sha512 are dropped, the rest are narrowed by file ending and then
 * by 'arm64' in the name. A bad status, a missing version or no suitable file throws.
 */
import { basename } from 'node:path'
import { asList, isRecord, isText } from '../../../shared/json'
import { httpsGet } from '../../system/http-get'
import { updaterError } from './update-settings'

/** The newest shell, as the feed's manifest names it. */
export interface FeedRelease {
  readonly version: string
  readonly url: string
  /** In base64. */
  readonly sha512: string
  readonly fileName: string
}

const ENDINGS: Readonly<Partial<Record<NodeJS.Platform, string>>> = {
  win32: '.exe',
  darwin: '.zip',
}

export async function fetchFeed(
  manifestUrl: string,
  platform: NodeJS.Platform,
  arch: string,
): Promise<FeedRelease> {
  const { statusCode, body } = await httpsGet(manifestUrl)
  if (statusCode !== 200) throw new Error(`The shell's feed answered ${statusCode}`)
  const { parse } = await import('yaml')
  return readFeed(parse(body.toString('utf8')), manifestUrl, platform, arch)
}

function readFeed(
  manifest: unknown,
  manifestUrl: string,
  platform: NodeJS.Platform,
  arch: string,
): FeedRelease {
  const version = isRecord(manifest) ? manifest['version'] : null
  if (!isRecord(manifest) || !isText(version)) throw new Error('The shell’s feed names no version')
  const listed = asList(manifest['files'])
  const files = listed.flatMap((file) => {
    if (!isRecord(file) || !isText(file['url']) || !isText(file['sha512'])) return []
    // A relative entry is resolved against the manifest, so a bare 'brisel-2.exe' is looked for
    // beside it.
    const url = new URL(file['url'], manifestUrl)
    const fileName = basename(decodeURIComponent(url.pathname))
    return [{ version, url: url.href, sha512: file['sha512'], fileName }]
  })
  // A platform without an ending here tests for an empty one, which every name has, so nothing is
  // filtered out.
  const fitting = files.filter(({ fileName }) => fileName.endsWith(ENDINGS[platform] ?? ''))
  const isForArm = ({ fileName }: FeedRelease) => fileName.includes('arm64')
  const forAll = fitting.find((file) => !isForArm(file))
  // An arm64 machine falls back to the general file; other processors are not given an arm64 one.
  const found = arch === 'arm64' ? (fitting.find(isForArm) ?? forAll) : forAll
  if (!found) {
    throw updaterError(
      'ERR_UPDATER_INVALID_CHANNEL',
      'The shell’s feed has nothing for this system',
    )
  }
  return found
}
