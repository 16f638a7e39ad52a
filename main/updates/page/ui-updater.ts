import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { basename, join, relative } from 'node:path'
import { promisify } from 'node:util'
import { diagnostic } from '../../../shared/diagnostics'
import { RELEASE_FEED_URL } from '../../../shared/updates/release-feed'
import { parseCalVer } from '../../../shared/updates/version'
import { getAppDisplayVersion } from '../../home/app-version'
import { type HttpAnswer, httpsGet } from '../../system/http-get'
import { parseUiManifest, type UIManifest, uiUpdateIsNewer } from '../update-logic'
import { verifyBundleFolder } from './bundle-folder'
import {
  activateStaged,
  currentSlotVersion,
  folderRefusalEvent,
  getCacheDir,
  INDEX,
  isQuarantined,
  LOG,
  openCompatGate,
  otaEnabled,
  slotPath,
  trustedKeys,
} from './ui-cache'
import { serverCompatSkip } from './server-compat'
import { type LatestRefusal, type SignedRelease, verifyLatestSignature } from './ui-signature'

/** Finds a newer build of the page, and puts it into the cache. Only what is signed decides anything. */
interface UiRelease extends SignedRelease {
  /** Not signed: what lies there must have the signed digest. */
  readonly url: string
}

export interface UiCheckResult {
  readonly updateAvailable: boolean
  /** A check changes nothing. */
  readonly applied: false
  /** Nobody could tell. */
  readonly error?: true
  readonly newVersion?: string
  /** Why a newer build waits for another server. */
  readonly skippedReason?: string
}

const PROBE_TIMEOUT_MS = 5000
const UI_DOWNLOAD_INACTIVITY_MS = 60_000
/** A download that trickles in must not hold up a start for ever. */
const UI_DOWNLOAD_DEADLINE_MS = 300_000
const TAR_EXTRACT_TIMEOUT_MS = 60_000

const log = (level: 'INFO' | 'WARNING' | 'ERROR', event: string, value?: unknown) =>
  diagnostic(LOG, level, `ui_updater_${event}`, value)

// --- What is offered -------------------------------------------------------------------------

/** Another release host, for trying updates. The keys that are trusted stay the same. */
const manifestUrl = (): string => process.env['BRISEL_OTA_MANIFEST_URL']?.trim() || RELEASE_FEED_URL

export const hasInternet = (): Promise<boolean> =>
  httpsGet(manifestUrl(), PROBE_TIMEOUT_MS).then(
    ({ statusCode }) => statusCode === 200,
    () => false,
  )

/** As it was published: nothing of it is verified. */
export async function fetchManifest(): Promise<UIManifest | null> {
  try {
    const { statusCode, body } = await httpsGet(manifestUrl())
    return statusCode === 200 ? parseUiManifest(body.toString('utf8')) : null
  } catch {
    return null
  }
}

const LATEST_REFUSAL_EVENT = {
  unsigned: 'unsigned',
  'malformed-signature': 'malformed_signature',
  'bad-signature': 'bad_signature',
  'malformed-document': 'malformed_signed_fields',
  'wrong-kind': 'wrong_kind',
  'unknown-schema': 'unknown_schema',
} as const satisfies Record<LatestRefusal, string>

async function fetchVerifiedRelease(): Promise<UiRelease | 'unreachable' | 'refused'> {
  const manifest = await fetchManifest()
  if (manifest === null) return 'unreachable'
  const verified = verifyLatestSignature(manifest, trustedKeys())
  if (verified.ok) return { ...verified.latest, url: manifest.url }
  log('WARNING', `latest_json_${LATEST_REFUSAL_EVENT[verified.reason]}_no_update`)
  return 'refused'
}

const isNewer = ({ version }: UiRelease): boolean =>
  uiUpdateIsNewer(version, getAppDisplayVersion(), currentSlotVersion())

async function compatSkip({ minServerVersion }: UiRelease): Promise<string | null> {
  const reason = await serverCompatSkip(minServerVersion)
  if (reason !== null) log('INFO', 'withholding_ui')
  return reason
}

let isVersionChecked = false
/** An app without a proper version would fetch every build and never show one. */
function warnIfBundledVersionNotCalVer(): void {
  if (isVersionChecked) return
  isVersionChecked = true
  if (parseCalVer(getAppDisplayVersion()) !== null) return
  log(
    'WARNING',
    'ota_is_enabled_but_the_bundled_app_version_is_not_calver_major_yy_m_d_seq_the_freshness_g',
  )
}

const NOTHING: UiCheckResult = { updateAvailable: false, applied: false }

export async function checkForUIUpdate(): Promise<UiCheckResult> {
  if (!otaEnabled()) {
    log('INFO', 'ota_ui_disabled_for_this_build_channel')
    return NOTHING
  }
  warnIfBundledVersionNotCalVer()
  const release = await fetchVerifiedRelease()
  if (release === 'unreachable') return { ...NOTHING, error: true }
  if (release === 'refused') return NOTHING
  if (isQuarantined(release.version)) {
    log('INFO', 'skipping_quarantined_after_a_failed_activation')
    return NOTHING
  }
  if (!isNewer(release)) return NOTHING
  const skippedReason = await compatSkip(release)
  return skippedReason === null
    ? { updateAvailable: true, applied: false, newVersion: release.version }
    : { ...NOTHING, skippedReason }
}

// --- Fetching it -----------------------------------------------------------------------------

let applying: Promise<boolean> | null = null
let attempted: string | null = null

/** The version that the last apply began to download, or null where it did not get that far. */
export const lastUiApplyAttempt = (): string | null => attempted

/** Whoever asks while one is under way gets its outcome: two would unpack into the same folder. */
export function applyUIUpdate(): Promise<boolean> {
  applying ??= applyNewest().finally(() => {
    applying = null
  })
  return applying
}

/** Asks the release host anew: what was published since the check is what is wanted now. */
async function applyNewest(): Promise<boolean> {
  attempted = null
  if (!otaEnabled()) return false
  warnIfBundledVersionNotCalVer()
  const release = await fetchVerifiedRelease()
  if (typeof release === 'string' || isQuarantined(release.version) || !isNewer(release))
    return false
  if ((await compatSkip(release)) !== null) return false
  attempted = release.version
  if (!(await downloadAndStage(release))) return false
  try {
    await activateStaged()
  } catch (error) {
    log('ERROR', 'activation_failed_kept_the_existing_ui_slot', error)
    return false
  }
  openCompatGate(release.version)
  return true
}

async function downloadAndStage(release: UiRelease): Promise<boolean> {
  log('INFO', 'downloading_ui')
  const archive = await download(release)
  if (archive === null) return false
  const staging = slotPath('staging')
  const fault = await unpackAndVerify(archive, staging, release)
  if (fault === null) return true
  diagnostic(LOG, 'ERROR', fault.event, fault.error)
  await rm(staging, { recursive: true, force: true }).catch(() => {})
  return false
}

/** The archive, once its bytes are those that were signed. */
async function download({ url, sha256 }: UiRelease): Promise<Buffer | null> {
  let answer: HttpAnswer
  try {
    answer = await httpsGet(url, UI_DOWNLOAD_INACTIVITY_MS, UI_DOWNLOAD_DEADLINE_MS)
  } catch (error) {
    log('ERROR', 'download_failed_http', error)
    return null
  }
  const { statusCode, body } = answer
  if (statusCode !== 200) {
    log('ERROR', 'download_failed_http', { status: statusCode })
    return null
  }
  if (createHash('sha256').update(body).digest('hex') === sha256) return body
  log('ERROR', 'sha_256_mismatch_expected_got')
  return null
}

interface Fault {
  readonly event: string
  readonly error?: unknown
}

async function unpackAndVerify(
  archive: Buffer,
  staging: string,
  { version, minServerVersion }: UiRelease,
): Promise<Fault | null> {
  try {
    await rm(staging, { recursive: true, force: true })
    await extractTarGz(archive, staging)
  } catch (error) {
    return { event: 'ui_updater_extraction_failed', error }
  }
  const bundle = verifyBundleFolder(staging, trustedKeys())
  if (!bundle.ok) return { event: folderRefusalEvent('downloaded', bundle.reason) }
  const { manifest } = bundle
  if (manifest.version !== version || manifest.minServerVersion !== minServerVersion)
    return { event: 'ui_updater_downloaded_ui_refused_manifest_differs_from_signed_release' }
  return manifest.files.has(INDEX)
    ? null
    : { event: 'ui_updater_extracted_bundle_missing_index_html' }
}

async function extractTarGz(archive: Buffer, target: string): Promise<void> {
  const folder = getCacheDir()
  const file = join(folder, 'download.tar.gz')
  await mkdir(target, { recursive: true })
  try {
    await writeFile(file, archive)
    // Some take what stands before a colon for another machine, also in "C:".
    await promisify(execFile)('tar', ['xzf', basename(file), '-C', relative(folder, target)], {
      cwd: folder,
      timeout: TAR_EXTRACT_TIMEOUT_MS,
      killSignal: 'SIGKILL',
    })
  } finally {
    await rm(file, { force: true }).catch(() => {})
  }
}
