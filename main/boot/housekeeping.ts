import { chmodSync, mkdirSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { checkChannelConsistency } from '../../shared/updates/channels'
import { diagnostic } from '../../shared/diagnostics'
import { folderPath } from '../../shell/application'
import type { Partition } from '../../shell/types'
import { ACCOUNTS_DIR, knownAccountRoots } from '../home/account-data'
import { getAppDisplayVersion } from '../home/app-version'
import { briselHome, buildKind, migrateLegacyHome } from '../home/brisel-home'
import { accountIdFromToken } from '../account/jwt'
import {
  claimForRecordedIncumbent,
  observePreExistingData,
  sweepStaleQuarantineRoots,
} from '../home/ownership'
import { listOrgSegments, ORGS_DIR } from '../home/org-stores'
import { QUORL_API_HOST } from '../home/quorl-urls'
import { getRefreshToken } from '../account/token-store'
import { applyChannelUvIsolation } from '../server/uv-paths'
import { updateFileAtomic } from '../../node/write-file-atomic'

const info = (event: string) => diagnostic('main.app', 'INFO', event)

/** A full disk or a folder that cannot be written must not keep the window from opening. */
function attempt(event: string, step: () => void): void {
  info(event)
  try {
    step()
  } catch (error) {
    diagnostic('main.app', 'WARNING', `${event}_failed`, error)
  }
}

/** Settles where this launch keeps its data, before anything signs in, starts or installs. */
export function prepareHome(): void {
  attempt('boot_migrate_legacy_home', migrateLegacyHome)
  attempt('boot_account_data_root', () => {
    const token = getRefreshToken()
    observePreExistingData(briselHome(), token === null ? null : accountIdFromToken(token))
    claimForRecordedIncumbent(briselHome())
    sweepStaleQuarantineRoots(briselHome())
  })
  attempt('boot_private_files', () => restrictPrivateFiles(briselHome()))
  attempt('boot_uv_isolation', applyChannelUvIsolation)
  attempt('boot_channel_consistency', noteChannelConsistency)
}

/** What holds keys, or all that was said. */
const PRIVATE = ['.env', 'keychain-fallback.json', 'refresh-token.dat', 'server']

/** Many backups keep no rights: everybody on the machine could read what they brought back. */
function restrictPrivateFiles(home: string): void {
  if (process.platform === 'win32') return
  const accounts = knownAccountRoots(home).map((name) => join(home, ACCOUNTS_DIR, name))
  const roots = [home, ...accounts].flatMap((root) => [
    root,
    ...listOrgSegments(root).map((name) => join(root, ORGS_DIR, name)),
  ])
  for (const path of roots.flatMap((root) => PRIVATE.map((name) => join(root, name)))) {
    const mode = statSync(path, { throwIfNoEntry: false })?.mode ?? 0
    // One that belongs to somebody else must not leave the others open.
    if ((mode & 0o077) !== 0) attempt('boot_private_file', () => chmodSync(path, mode & 0o700))
  }
}

function noteChannelConsistency(): void {
  if (checkChannelConsistency(buildKind(), QUORL_API_HOST).ok) {
    return info('channels_build_kind_consistent')
  }
  diagnostic(
    'main.app',
    'WARNING',
    'channels_build_env_mismatch_build_kind_expects_the_backend_but_this_build_points_at_check_the_ci_min',
  )
}

/** Tasks that name no project work in this one. */
export function ensureDefaultProject(): void {
  attempt('boot_default_project', () => {
    mkdirSync(join(folderPath('userData'), 'projects', 'default', '.vekko'), { recursive: true })
  })
}

/** A new version must not meet files that an older one left in the browser's cache. */
export async function purgeHttpCacheOnUpgrade(partition: Partition): Promise<void> {
  const record = join(folderPath('userData'), 'cache-purge.json')
  const version = getAppDisplayVersion()
  try {
    if ((await purgedVersion(record)) === version) return
    await partition.clear(['cache'])
    await updateFileAtomic(record, () => `${JSON.stringify({ version })}\n`)
    info('cache_purged_http_cache_on_upgrade')
  } catch (error) {
    diagnostic('main.app', 'WARNING', 'cache_http_cache_purge_failed_non_fatal', error)
  }
}

async function purgedVersion(record: string): Promise<unknown> {
  try {
    return (JSON.parse(await readFile(record, 'utf8')) as { readonly version?: unknown }).version
  } catch {
    return null
  }
}
