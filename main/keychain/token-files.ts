import { chmodSync, existsSync, readFileSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { diagnostic } from '../../shared/diagnostics'
import { appVersion } from '../../shell/application'
import type { SecretStore } from '../../shell/types'
import { defer } from '../system/defer'
import { isMissing, retryOnTransientLock } from '../../node/fs-retry'
import { createFileSync, putInPlace, replaceFileSync } from '../../node/write-file-atomic'
import { makePrivateFolder } from '../home/claims'
import { openSealedText, sealText } from './sealed-text'

/**
 * The refresh token on the disk. It stands in one of two files: encrypted by the keychain, or, where
 * that is missing or refused, sealed by ourselves. Every write removes the other file, so that an
 * older token can never come back.
 */
type Kind = 'secure' | 'fallback'

export interface TokenPlaces {
  readonly userData: string
  readonly home: string
  readonly platform: NodeJS.Platform
}

export interface TokenFiles {
  /** The token of the last run, or null. Writes wait until this has ended. */
  readonly load: () => Promise<string | null>
  readonly save: (token: string) => void
  /** Removes everything at once. What waits to be written stays unwritten. */
  readonly clear: () => void
  /** Resolves when nothing waits to be written. */
  readonly flush: () => Promise<void>
}

const SEED = 'brisel-session.'
/** Few and short: a folder that is never writable must not use up the time that a quit has. */
const LOCK_RETRIES = { attempts: 4, baseDelayMs: 60 }

const warn = (event: string, ...values: readonly unknown[]) =>
  diagnostic('main.token-store', 'WARNING', event, ...values)

export function openTokenFiles(
  { userData, home, platform }: TokenPlaces,
  secrets: Pick<SecretStore, 'available' | 'encrypt' | 'decrypt'>,
): TokenFiles {
  const files = {
    secure: join(userData, 'verdile-refresh.bin'),
    fallback: join(home, 'refresh-token.dat'),
  }
  const otherOf = (kind: Kind): Kind => (kind === 'secure' ? 'fallback' : 'secure')
  const refusal = createRefusal(userData, platform)

  let generation = 0
  /** What the disk holds already: a token that did not change is not encrypted again. */
  let persisted: { readonly token: string; readonly kind: Kind } | null = null
  let hasWarned = false
  let loading: Promise<string | null> | null = null
  const firstRead = defer()
  let writes = firstRead.settled

  async function usableKind(): Promise<Kind> {
    if (refusal.isRecorded()) return 'fallback'
    try {
      if (await secrets.available()) return 'secure'
      refusal.record('availability_false', null)
    } catch (error) {
      // It says nothing about what the person chose.
      warn('token_store_async_encryption_check_failed', error)
    }
    return 'fallback'
  }

  // --- Reading -------------------------------------------------------------------------------

  async function read(): Promise<string | null> {
    const started = generation
    for (const file of Object.values(files)) remove(`${file}.tmp`)
    const written = { secure: modifiedAt(files.secure), fallback: modifiedAt(files.fallback) }
    if (written.secure === null && written.fallback === null) return null
    const newest: Kind = (written.secure ?? -1) >= (written.fallback ?? -1) ? 'secure' : 'fallback'
    const target = await usableKind()
    if (newest === 'secure' && target === 'fallback') {
      warn('token_store_secure_store_unavailable_at_startup')
      // Nothing is touched: the next start may have its keychain again.
      const token = written.secure === written.fallback ? readFallback() : null
      return started === generation ? token : null
    }
    const found = (newest === 'secure' ? await readSecure() : null) ?? foundIn(readFallback())
    if (!found || started !== generation) return null
    if (found.kind === 'secure') restrictMode(files.secure, platform)
    if (found.kind === target && !existsSync(files[otherOf(target)])) persisted = found
    else queueWrite(found.token)
    return found.token
  }

  const foundIn = (token: string | null) => (token ? { token, kind: 'fallback' as const } : null)

  async function readSecure() {
    try {
      const token = await secrets.decrypt(readFileSync(files.secure))
      return token ? { token, kind: 'secure' as const } : null
    } catch (error) {
      if (!isMissing(error)) warn('token_store_secure_file_unreadable', error)
      return null
    }
  }

  function readFallback(): string | null {
    try {
      return openSealedText(readFileSync(files.fallback), SEED) || null
    } catch (error) {
      if (!isMissing(error)) warn('token_store_fallback_file_unreadable', error)
      return null
    }
  }

  // --- Writing -------------------------------------------------------------------------------

  function queueWrite(token: string): void {
    const wanted = generation
    const isStale = () => wanted !== generation
    writes = writes
      .then(() => write(token, isStale))
      .catch((error: unknown) => warn('token_store_failed_to_persist_refresh_token', error))
  }

  async function write(token: string, isStale: () => boolean): Promise<void> {
    if (isStale()) return
    const kind = await usableKind()
    if (persisted?.token === token && persisted.kind === kind) return
    const encrypted = kind === 'secure' ? await encrypt(token) : null
    if (encrypted) {
      try {
        return await replace('secure', encrypted, token, isStale)
      } catch (error) {
        warn('token_store_secure_file_write_failed', error)
      }
    } else warnOfFallback()
    await replace('fallback', sealText(token, SEED), token, isStale)
  }

  /** Once, where the person refused the keychain for good. */
  function warnOfFallback(): void {
    if (!hasWarned) warn('token_store_os_encryption_unavailable_using_the_encrypted_fallback_file')
    hasWarned = refusal.isRecorded()
  }

  async function encrypt(token: string): Promise<Buffer | null> {
    try {
      return await secrets.encrypt(token)
    } catch (error) {
      warn('token_store_encryption_failed', error)
      refusal.record('encrypt_failed', error)
      return null
    }
  }

  /** One attempt is one step, so a sign-out comes before it or after it, never between. */
  async function replace(kind: Kind, data: Buffer, token: string, isStale: () => boolean) {
    const file = files[kind]
    const temporary = `${file}.tmp`
    try {
      await retryOnTransientLock(() => {
        if (isStale()) return
        makePrivateFolder(dirname(file))
        rmSync(temporary, { force: true })
        createFileSync(temporary, data)
        putInPlace(temporary, file)
        rmSync(files[otherOf(kind)], { force: true })
        persisted = { token, kind }
      }, LOCK_RETRIES)
    } finally {
      remove(temporary)
    }
  }

  return {
    load: () => (loading ??= read().finally(firstRead.settle)),
    save(token) {
      generation += 1
      queueWrite(token)
    },
    clear() {
      generation += 1
      persisted = null
      for (const file of Object.values(files)) {
        remove(file)
        remove(`${file}.tmp`)
      }
    },
    async flush() {
      if (!loading) return
      for (let last: Promise<void> | null = null; last !== writes;) {
        last = writes
        await last
      }
    },
  }
}

function remove(file: string): void {
  try {
    rmSync(file, { force: true })
  } catch (error) {
    warn('token_store_could_not_remove_stale_token_store', error)
  }
}

function modifiedAt(file: string): number | null {
  return statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? null
}

/** Older builds did not set it. */
function restrictMode(file: string, platform: NodeJS.Platform): void {
  if (platform === 'win32') return
  try {
    chmodSync(file, 0o600)
  } catch (error) {
    if (isMissing(error)) return
    warn('token_store_could_not_restrict_secure_file_mode', error)
  }
}

/**
 * Whether the person refused the keychain. macOS asks them at every try, so one refusal counts until
 * they delete the file; other systems never ask, or have no keychain only for now.
 */
function createRefusal(userData: string, platform: NodeJS.Platform) {
  const marker = join(userData, 'keychain-unavailable')
  const isAsked = platform === 'darwin'
  return {
    isRecorded: () => isAsked && existsSync(marker),
    record(reason: 'availability_false' | 'encrypt_failed', error: unknown) {
      if (!isAsked) return
      const text = error instanceof Error ? error.message : null
      const record = { reason, error: text, at: new Date().toISOString(), appVersion }
      try {
        makePrivateFolder(userData)
        replaceFileSync(marker, `${JSON.stringify(record)}\n`)
        warn('token_store_keychain_unavailable_marker_written')
      } catch (failure) {
        warn('token_store_could_not_write_keychain_unavailable_marker', failure)
      }
    },
  }
}
