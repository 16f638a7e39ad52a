import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { EntryOptions } from '@napi-rs/keyring'
import type { SecretStore } from '../types'

/**
 * Without this, a Linux machine that has no secret service would get the kernel's key ring, which
 * forgets everything at the next start.
 */
const lasting: EntryOptions = { linux: { store: 'secret-service' } }

/**
 * Windows keeps 2,560 bytes, and text takes two of them a letter. What is longer goes in as bytes, one a
 * letter. Nothing else does, and never an odd number of them: Windows' secrets are listed as text, and one
 * that can't be text would spoil the whole list. So a blank may follow, which such secrets don't have.
 */
const mostLetters = 1280

export const bytesForWindows = (secret: string): Buffer | null =>
  secret.length > mostLetters && /^[!-~]+$/.test(secret)
    ? Buffer.from(secret.length % 2 === 0 ? secret : `${secret} `)
    : null

/** Text has a zero byte in each plain letter. */
export function secretOfWindows(kept: Buffer): string {
  const letters = kept.toString('latin1')
  const wentInAsBytes = kept.length > mostLetters && /^[!-~]+ ?$/.test(letters)
  return wentInAsBytes ? letters.trimEnd() : kept.toString('utf16le')
}

const keyAccount = 'encryption key'
const layout = { version: 1, ivBytes: 12, tagBytes: 16 }
const headBytes = 1 + layout.ivBytes + layout.tagBytes

const isWindows = process.platform === 'win32'

/** A trial of the app may have to leave the person's keychain alone. */
function openKeychain() {
  if (process.env.BRISEL_WITHOUT_KEYCHAIN) throw new Error('This trial does without a keychain.')
  return import('@napi-rs/keyring')
}

/** `keyService` names the entry of the keychain that holds the key for `encrypt` and `decrypt`. */
export function createSecretStore(keyService: () => string): SecretStore {
  // The native module is loaded on first use: a machine that cannot load it still starts the app.
  const entry = async (service: string, account: string) => {
    const { AsyncEntry } = await openKeychain()
    return new AsyncEntry(service, account, lasting)
  }
  let key: Promise<Buffer> | null = null
  /** The key of `encrypt` and `decrypt`, made when there is none. Only an answer is remembered. */
  const ensureKey = (): Promise<Buffer> => {
    key ??= (async () => {
      const place = await entry(keyService(), keyAccount)
      const stored = await place.getPassword()
      if (stored !== null) return Buffer.from(stored, 'base64')
      const made = randomBytes(32)
      await place.setPassword(made.toString('base64'))
      return made
    })().catch((error: unknown) => {
      key = null
      throw error
    })
    return key
  }

  return {
    // A keychain may answer every question and yet keep nothing, so only a stored key counts.
    available: () =>
      ensureKey().then(
        () => true,
        () => false,
      ),
    async get(service, account) {
      const place = await entry(service, account)
      if (!isWindows) return place.getPassword()
      const kept = await place.getSecret()
      return kept && secretOfWindows(Buffer.from(kept))
    },
    async set(service, account, secret) {
      const place = await entry(service, account)
      const bytes = isWindows ? bytesForWindows(secret) : null
      await (bytes ? place.setSecret(bytes) : place.setPassword(secret))
    },
    remove: async (service, account) => (await entry(service, account)).deleteCredential(),
    async list(service) {
      const { findCredentialsAsync } = await openKeychain()
      const found = await findCredentialsAsync(service)
      return found.map(({ account, password }) => ({
        account,
        secret: isWindows ? secretOfWindows(Buffer.from(password, 'utf16le')) : password,
      }))
    },
    encrypt: async (text) => seal(text, await ensureKey()),
    decrypt: async (data) => unseal(data, await ensureKey()),
  }
}

/** One byte of version, the vector, the tag, then the text: AES-256-GCM. */
function seal(text: string, key: Buffer): Buffer {
  const iv = randomBytes(layout.ivBytes)
  const cipher = createCipheriv('aes-256-gcm', key, iv)
  const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
  return Buffer.concat([Buffer.of(layout.version), iv, cipher.getAuthTag(), sealed])
}

function unseal(data: Buffer, key: Buffer): string {
  if (data[0] !== layout.version || data.length < headBytes)
    throw new Error('This is not data that the keychain encrypted.')
  const decipher = createDecipheriv('aes-256-gcm', key, data.subarray(1, 1 + layout.ivBytes), {
    authTagLength: layout.tagBytes,
  })
  decipher.setAuthTag(data.subarray(1 + layout.ivBytes, headBytes))
  return Buffer.concat([decipher.update(data.subarray(headBytes)), decipher.final()]).toString()
}
