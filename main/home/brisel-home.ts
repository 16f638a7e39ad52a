import { chmodSync, existsSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute, join, normalize } from 'node:path'
import { type BuildKind, CHANNELS, normalizeBuildKind } from '../../shared/updates/channels'
import { diagnostic } from '../../shared/diagnostics'
import { isPackaged, resourcesPath } from '../../shell/application'
import { readTextOf } from '../../node/files'
import { errorCode } from '../../node/fs-retry'
import { replaceFileSync, updateFileAtomic } from '../../node/write-file-atomic'
import { accountDataHome, readActiveAccount } from './account-data'
import { makePrivateFolder } from './claims'

/** Which build this is, where its home folder lies, and where the account's own files are in it. */
const LOG = 'main.brisel-home'

/** What tells the build kind and the home. */
interface Signals {
  readonly env: Readonly<Record<string, string | undefined>>
  readonly isPackaged: boolean
  readonly resources: string
}
const here: Signals = { env: process.env, isPackaged, resources: resourcesPath }

// --- Build kind ------------------------------------------------------------------------------

let settledKind: BuildKind | undefined

/** Throws for a broken or unknown signal: a mistake must never open the production home. */
export function buildKind(): BuildKind {
  settledKind ??= resolveBuildKind(here)
  return settledKind
}

export function resolveBuildKind(signals: Signals): BuildKind {
  const override = signals.env['BRISEL_BUILD_KIND']
  if (override?.trim()) return normalizeBuildKind(override, 'BRISEL_BUILD_KIND')
  if (!signals.isPackaged) return 'dev'
  // A release without the file is one from before build kinds existed.
  return normalizeBuildKind(readBuildConfigKind(signals.resources) ?? '', 'build-config.json')
}

/** Null for every doubt. For what must never run in a build that was packaged wrongly. */
export function buildKindStrict(signals = here): BuildKind | null {
  try {
    const isNamed = signals.env['BRISEL_BUILD_KIND']?.trim() || !signals.isPackaged
    return isNamed || readBuildConfigKind(signals.resources) !== null
      ? resolveBuildKind(signals)
      : null
  } catch {
    return null
  }
}

/** The kind that a release build wrote down, or null where it wrote nothing. */
export function readBuildConfigKind(resources = resourcesPath): string | null {
  const refuse = (fault: string) =>
    new Error(
      `[brisel-home] build-config.json is present but ${fault}; refusing to fall back to prod.`,
    )
  let text: string
  try {
    text = readFileSync(join(resources, 'build-config.json'), 'utf8')
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null
    throw refuse(`unreadable (${errorCode(error) ?? 'unknown'})`)
  }
  let config: { readonly buildKind?: string | null } | null
  try {
    config = JSON.parse(text)
  } catch {
    throw refuse('not valid JSON')
  }
  const kind = String(config?.buildKind ?? '')
  if (!kind.trim()) throw refuse('declares no buildKind')
  return kind
}

// --- Folders and files -----------------------------------------------------------------------

export function briselHome(signals = here): string {
  // A stray variable must never move the credentials of an installed build.
  const chosen = signals.isPackaged ? '' : signals.env['BRISEL_DEV_HOME']?.trim()
  if (!chosen) return join(homedir(), CHANNELS[buildKind()].homeDirName)
  if (!isAbsolute(chosen)) {
    throw new Error('[brisel-home] BRISEL_DEV_HOME must be an absolute path.')
  }
  return normalize(chosen)
}

/** Where the signed-in account's data lies now. A sign-in moves it, so it is never kept. */
export function accountDataRoot(): string {
  const home = briselHome()
  return accountDataHome(home, readActiveAccount(home))
}

/** Whoever writes an account's file calls this first: a second account's root may not exist yet. */
export function ensureAccountDataRoot(): string {
  const root = accountDataRoot()
  makePrivateFolder(root)
  // The home itself keeps the mode that its person gave it.
  if (root !== briselHome()) {
    try {
      chmodSync(root, 0o700)
    } catch (error) {
      diagnostic(LOG, 'WARNING', 'brisel_home_could_not_restrict_the_account_data_root', error)
    }
  }
  return root
}

export const briselEnvPathIn = (accountRoot: string): string => join(accountRoot, '.env')
export const briselStatePathIn = (accountRoot: string): string => join(accountRoot, 'state.json')
export const briselEnvPath = (): string => briselEnvPathIn(accountDataRoot())
export const briselStatePath = (): string => briselStatePathIn(accountDataRoot())

// --- The account's dotenv --------------------------------------------------------------------

export type Dotenv = ReadonlyMap<string, string>

export const readEnvFile = (): Dotenv => readEnvFileAt(briselEnvPath())

export function readEnvFileAt(path: string): Dotenv {
  return parseEnv(readTextOf(path) ?? '')
}

/** Keys and values as they stand: the server reads quotes and "export" in its own way. */
function parseEnv(text: string): Dotenv {
  const entries = text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => !line.startsWith('#') && line.indexOf('=') > 0)
    .map((line) => {
      const equals = line.indexOf('=')
      return [line.slice(0, equals), line.slice(equals + 1)] as const
    })
  return new Map(entries)
}

const TERMS_KEY = 'VEKKO_TERMS_CONSENT'

/** Somebody who starts afresh has accepted the terms minutes ago. Nothing else goes with them. */
export function termsConsentToCarry(disclaimed: Dotenv, destination: Dotenv): Dotenv {
  const isDue = !destination.get(TERMS_KEY) && disclaimed.get(TERMS_KEY) === 'true'
  return new Map(isDue ? [[TERMS_KEY, 'true']] : [])
}

export async function carryTermsConsentToFreshRoot(disclaimedHome: string): Promise<void> {
  try {
    const disclaimed = readEnvFileAt(briselEnvPathIn(disclaimedHome))
    await updateFileAtomic(briselEnvPathIn(ensureAccountDataRoot()), (current) => {
      const text = current ?? ''
      const carried = [...termsConsentToCarry(disclaimed, parseEnv(text))]
      if (carried.length === 0) return null
      const start = text === '' || text.endsWith('\n') ? text : `${text}\n`
      return start + carried.map(([key, value]) => `${key}=${value}\n`).join('')
    })
  } catch (error) {
    const event = 'brisel_home_could_not_carry_the_terms_answer_onto_the_fresh_root'
    diagnostic(LOG, 'WARNING', event, error)
  }
}

// --- The agent's older home ------------------------------------------------------------------

/** Takes over the settings of a time before this app had a home. Never in the way of a start. */
export function migrateLegacyHome(): void {
  try {
    migrateLegacyHomeInto(buildKind(), briselHome(), join(homedir(), '.vekko'))
  } catch {
    // The person is asked again for what could not be copied.
  }
}

export function migrateLegacyHomeInto(kind: BuildKind, home: string, legacyHome: string): void {
  makePrivateFolder(home)
  // Production credentials must not seed the home of another kind.
  if (kind !== 'prod') return
  copyIfMissing(join(legacyHome, '.env'), briselEnvPathIn(home))
  copyIfMissing(join(legacyHome, 'brisel', 'state.json'), briselStatePathIn(home))
}

function copyIfMissing(from: string, to: string): void {
  if (!existsSync(to) && existsSync(from)) replaceFileSync(to, readFileSync(from))
}
