import { BUILD_HOSTED_DOMAIN } from '../../../shared/build-channel.gen'
import { buildKind } from '../../home/brisel-home'
import { httpsGet } from '../../system/http-get'
import { type ReleaseFile, selectLatestPypiVersion } from './versions'

const PYPI_TIMEOUT_MS = 5000

const indexHost = (): string =>
  process.env['BRISEL_PACKAGE_INDEX'] || `https://packages.${BUILD_HOSTED_DOMAIN}`

/**
 * Lets `uv` look for the server where we do. What the server needs comes from the usual index, so ours
 * goes before that one and not in its place. A source that a setting names is installed as it stands.
 */
export function packageIndexEnvironment(): Readonly<Record<string, string>> {
  const { BRISEL_SERVER_PACKAGE, UV_INDEX } = process.env
  if (BRISEL_SERVER_PACKAGE) return {}
  const ours = `${indexHost().replace(/\/+$/, '')}/simple`
  return { UV_INDEX: UV_INDEX ? `${ours} ${UV_INDEX}` : ours }
}

interface IndexDocument {
  readonly info?: { readonly version?: string | null }
  readonly releases?: Readonly<Record<string, readonly ReleaseFile[] | null>>
}

/** The staging builds follow the release candidates; a build of unknown kind does not. */
function followsCandidates(): boolean {
  try {
    return ['preview', 'stable'].includes(buildKind())
  } catch {
    return false
  }
}

/** The newest server release for this build, or null when the index can't be read. */
export async function resolvePypiInstallTarget(): Promise<{ readonly version: string } | null> {
  try {
    const { statusCode, body } = await httpsGet(
      `${indexHost()}/pypi/brisel-server/json`,
      PYPI_TIMEOUT_MS,
    )
    if (statusCode !== 200) return null
    const { info, releases } = JSON.parse(body.toString('utf8')) as IndexDocument
    const version = selectLatestPypiVersion({
      infoVersion: info?.version ?? null,
      releases: releases ?? null,
      includePrereleases: followsCandidates(),
    })
    return version === null ? null : { version }
  } catch {
    return null
  }
}
