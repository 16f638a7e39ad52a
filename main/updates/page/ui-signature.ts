import { createPublicKey, type KeyObject, verify } from 'node:crypto'
import { isRecord, isText, type JsonRecord, parseJson } from '../../../shared/json'
import { RELEASE_UI_PUBLIC_KEY } from './ui-release-public-key'

/**
 * Who may replace the page: whoever signs with a trusted key, and nobody else. Nothing of a document is
 * read before its signature holds.
 */
export type SignatureRefusal =
  | 'malformed-signature'
  | 'bad-signature'
  | 'malformed-document'
  | 'wrong-kind'
  | 'unknown-schema'

export interface Refused<Reason extends string> {
  readonly ok: false
  readonly reason: Reason
  /** The file or folder of the bundle that it is about. */
  readonly entry?: string
}
export const refused = <Reason extends string>(reason: Reason, entry?: string): Refused<Reason> =>
  entry === undefined ? { ok: false, reason } : { ok: false, reason, entry }

/** What the release host's `latest.json` says, as far as it is signed. */
export interface SignedRelease {
  readonly version: string
  /** Of the bundle's archive. */
  readonly sha256: string
  /** The oldest local server with which the bundle works. */
  readonly minServerVersion: string | null
}

/** What a bundle says of itself. */
export interface BundleManifest {
  readonly version: string
  readonly minServerVersion: string | null
  /** The SHA-256 of each file, by its path in the bundle. */
  readonly files: ReadonlyMap<string, string>
}

// --- Keys ------------------------------------------------------------------------------------

const SIGNATURE_BYTES = 64
const STRICT_BASE64 = /^(?:[A-Za-z0-9+/]{4})*(?:[A-Za-z0-9+/]{2}==|[A-Za-z0-9+/]{3}=)?$/

/** Null for all that strays from the standard form, which the runtime's own decoder would let pass. */
const fromBase64 = (text: string): Buffer | null =>
  STRICT_BASE64.test(text) ? Buffer.from(text, 'base64') : null

export function parseUiPublicKey(text: string): KeyObject | null {
  const der = fromBase64(text.trim())
  if (!der?.length) return null
  try {
    const key = createPublicKey({ key: der, format: 'der', type: 'spki' })
    return key.asymmetricKeyType === 'ed25519' ? key : null
  } catch {
    return null
  }
}

/** A key for trying updates counts in a development run alone. */
export function trustedUiPublicKeys(run: {
  readonly isPackaged: boolean
  readonly testPublicKey: string | undefined
}): readonly KeyObject[] {
  const texts = [RELEASE_UI_PUBLIC_KEY, run.isPackaged ? '' : (run.testPublicKey ?? '')]
  return texts.flatMap((text) => parseUiPublicKey(text) ?? [])
}

function isSigned(bytes: Buffer, signature: Buffer, keys: readonly KeyObject[]): boolean {
  return keys.some((key) => {
    try {
      return verify(null, bytes, key, signature)
    } catch {
      return false
    }
  })
}

// --- Signed documents ------------------------------------------------------------------------

/** The object that these bytes hold, once their signature and their kind are as they should be. */
function openDocument(
  kind: string,
  bytes: Buffer,
  signatureText: string,
  keys: readonly KeyObject[],
): { readonly ok: true; readonly document: JsonRecord } | Refused<SignatureRefusal> {
  const signature = fromBase64(signatureText)
  if (signature?.length !== SIGNATURE_BYTES) return refused('malformed-signature')
  if (!isSigned(bytes, signature, keys)) return refused('bad-signature')
  const document = parseUtf8(bytes)
  if (!isRecord(document)) return refused('malformed-document')
  if (document['kind'] !== kind) return refused('wrong-kind')
  if (document['schema'] !== 1) return refused('unknown-schema')
  return { ok: true, document }
}

function parseUtf8(bytes: Buffer): unknown {
  try {
    return parseJson(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
  } catch {
    return undefined
  }
}

const isSha256 = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f]{64}$/.test(value)

/** Whoever means no floor says so: one that was forgotten must not read as none. */
const isServerFloor = (value: unknown): value is string | null => value === null || isText(value)

/** What the release host answers, before anything of it is trusted. */
interface Signed {
  readonly signed?: string
  readonly signature?: string
}

export type LatestRefusal = SignatureRefusal | 'unsigned'

export function verifyLatestSignature(
  { signed, signature }: Signed,
  keys: readonly KeyObject[],
): { readonly ok: true; readonly latest: SignedRelease } | Refused<LatestRefusal> {
  if (!signed || !signature) return refused('unsigned')
  const bytes = fromBase64(signed)
  if (!bytes) return refused('malformed-signature')
  const opened = openDocument('brisel-ui-latest', bytes, signature, keys)
  if (!opened.ok) return opened
  const { version, sha256, minServerVersion } = opened.document
  if (!isText(version) || !isSha256(sha256) || !isServerFloor(minServerVersion))
    return refused('malformed-document')
  return { ok: true, latest: { version, sha256, minServerVersion } }
}

export function verifyManifest(
  bytes: Buffer,
  signature: string,
  keys: readonly KeyObject[],
): { readonly ok: true; readonly manifest: BundleManifest } | Refused<SignatureRefusal> {
  const text = signature.replace(/^[\t\n\f\r ]+|[\t\n\f\r ]+$/g, '')
  const opened = openDocument('brisel-ui-bundle', bytes, text, keys)
  if (!opened.ok) return opened
  const { version, minServerVersion, files } = opened.document
  if (!isText(version) || !isServerFloor(minServerVersion) || !isRecord(files))
    return refused('malformed-document')
  const table = new Map<string, string>()
  for (const [path, sha256] of Object.entries(files)) {
    if (!isSafeBundlePath(path) || !isSha256(sha256)) return refused('malformed-document')
    table.set(path, sha256)
  }
  return { ok: true, manifest: { version, minServerVersion, files: table } }
}

/** Whether a path leads to somewhere within the bundle, on every system. */
export const isSafeBundlePath = (path: string): boolean =>
  !/[\\\0]/.test(path) && path.split('/').every((part) => !['', '.', '..'].includes(part))
