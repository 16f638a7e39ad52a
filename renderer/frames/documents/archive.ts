import type { PreviewLimits } from '../../../shared/document-preview'
import { Refusal } from './refusal'

/** The files of an office document, by their paths. */
export type Parts = ReadonlyMap<string, Uint8Array<ArrayBuffer>>

type Limits = Pick<PreviewLimits, 'maxInflatedBytes' | 'maxZipEntryInflatedBytes' | 'maxZipEntries'>

interface Entry {
  readonly name: string
  readonly isPacked: boolean
  /** Of its content. Some programs leave it out, as 0. */
  readonly checksum: number
  readonly bytes: Uint8Array<ArrayBuffer>
}

const DIRECTORY_END = 0x06054b50
const DIRECTORY_ENTRY = 0x02014b50
const FILE_HEADER = 0x04034b50
const LONGEST_COMMENT = 0xffff
/** Documents of old formats, and those of any that are protected by a password. */
const COMPOUND_FILE = 0xe011cfd0
/** What a protected document lies in, in letters of two bytes. */
const PROTECTED = 'EncryptedPackage'.replaceAll(/\B/g, '\0')
const UNKNOWN_32 = 0xffffffff
/** So little is unpacked at once that even the densest archive is stopped in time. */
const PIECE = 16 * 1024

const broken = (detail: string) => new Refusal('parse-failed', undefined, detail)

function findDirectory(view: DataView): { readonly start: number; readonly shift: number } {
  const first = Math.max(0, view.byteLength - 22 - LONGEST_COMMENT)
  for (let at = view.byteLength - 22; at >= first; at -= 1) {
    if (view.getUint32(at, true) !== DIRECTORY_END) continue
    const size = view.getUint32(at + 12, true)
    const offset = view.getUint32(at + 16, true)
    // Something may stand before the archive: its own offsets don't count that.
    const start = offset === UNKNOWN_32 ? offset : at - size
    if (start >= offset && start < view.byteLength) return { start, shift: start - offset }
  }
  throw broken('no archive')
}

/** Archives that were written in one go keep sizes and offsets in a field for long numbers. */
function longNumbers(view: DataView, from: number, to: number): readonly number[] {
  for (let at = from; at + 4 <= to; at += 4 + view.getUint16(at + 2, true)) {
    if (view.getUint16(at, true) !== 1) continue
    const count = Math.floor(view.getUint16(at + 2, true) / 8)
    return Array.from({ length: count }, (_, index) =>
      Number(view.getBigUint64(at + 4 + index * 8, true)),
    )
  }
  return []
}

function* readDirectory(file: Uint8Array<ArrayBuffer>): Generator<Entry> {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength)
  const text = new TextDecoder()
  const { start, shift } = findDirectory(view)
  let at = start
  while (at + 46 <= view.byteLength && view.getUint32(at, true) === DIRECTORY_ENTRY) {
    const method = view.getUint16(at + 10, true)
    const nameEnd = at + 46 + view.getUint16(at + 28, true)
    const extraEnd = nameEnd + view.getUint16(at + 30, true)
    const long = [...longNumbers(view, nameEnd, extraEnd)]
    const [, packed = 0, offset = 0] = [24, 20, 42].map((field) => {
      const value = view.getUint32(at + field, true)
      return value === UNKNOWN_32 ? (long.shift() ?? value) : value
    })
    if (view.getUint16(at + 8, true) & 1) throw new Refusal('protected')
    if (method !== 0 && method !== 8) throw new Refusal('unsupported', undefined, 'packing')
    const header = offset + shift
    if (view.getUint32(header, true) !== FILE_HEADER) throw broken('no file header')
    const data = header + 30 + view.getUint16(header + 26, true) + view.getUint16(header + 28, true)
    yield {
      name: text
        .decode(file.subarray(at + 46, nameEnd))
        .replaceAll('\\', '/')
        .replace(/^\/+/, ''),
      isPacked: method === 8,
      checksum: view.getUint32(at + 16, true),
      bytes: file.subarray(data, data + packed),
    }
    at = extraEnd + view.getUint16(at + 32, true)
  }
}

const CHECKSUMS = Int32Array.from({ length: 256 }, (_, byte) => {
  let sum = byte
  for (let bit = 0; bit < 8; bit += 1) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0)
  return sum
})

function checksumOf(bytes: Uint8Array): number {
  let sum = -1
  // An iterator takes ten times as long.
  for (let at = 0; at < bytes.length; at += 1) {
    sum = (sum >>> 8) ^ (CHECKSUMS[(sum ^ (bytes[at] ?? 0)) & 0xff] ?? 0)
  }
  return ~sum >>> 0
}

function inPieces(bytes: Uint8Array<ArrayBuffer>): ReadableStream<Uint8Array<ArrayBuffer>> {
  let at = 0
  return new ReadableStream({
    pull(controller) {
      controller.enqueue(bytes.subarray(at, at + PIECE))
      at += PIECE
      if (at >= bytes.length) controller.close()
    },
  })
}

async function inflate(
  packed: Uint8Array<ArrayBuffer>,
  count: (length: number, total: number) => void,
): Promise<Uint8Array<ArrayBuffer>> {
  const chunks: Uint8Array[] = []
  let total = 0
  const reader = inPieces(packed).pipeThrough(new DecompressionStream('deflate-raw')).getReader()
  for (let read = await reader.read(); !read.done; read = await reader.read()) {
    total += read.value.length
    count(read.value.length, total)
    chunks.push(read.value)
  }
  const bytes = new Uint8Array(total)
  let at = 0
  for (const chunk of chunks) {
    bytes.set(chunk, at)
    at += chunk.length
  }
  return bytes
}

/**
 * Unpacks a document and counts what really comes out, whatever the archive says of itself.
 * @param progress is called with the bytes unpacked so far
 */
export async function unpack(
  file: Uint8Array<ArrayBuffer>,
  limits: Limits,
  progress: (unpacked: number) => void = () => {},
): Promise<Parts> {
  if (
    file.length >= 22 &&
    new DataView(file.buffer, file.byteOffset).getUint32(0, true) === COMPOUND_FILE
  ) {
    const isProtected = new TextDecoder('latin1').decode(file).includes(PROTECTED)
    throw isProtected
      ? new Refusal('protected')
      : new Refusal('unsupported', undefined, 'an old format')
  }
  const parts = new Map<string, Uint8Array<ArrayBuffer>>()
  let unpacked = 0
  const count = (length: number, ofEntry: number) => {
    unpacked += length
    if (ofEntry > limits.maxZipEntryInflatedBytes) {
      throw new Refusal('zip-limit', 'maxZipEntryInflatedBytes')
    }
    if (unpacked > limits.maxInflatedBytes) throw new Refusal('zip-limit', 'maxInflatedBytes')
  }
  let entries = 0
  try {
    for (const { name, isPacked, checksum, bytes } of readDirectory(file)) {
      entries += 1
      if (entries > limits.maxZipEntries) throw new Refusal('zip-limit', 'maxZipEntries')
      if (!isPacked) count(bytes.length, bytes.length)
      const content = isPacked ? await inflate(bytes, count) : bytes
      // One wrong byte can leave a letter that ends after its title. A picture shows its damage.
      if (checksum !== 0 && /\.(?:xml|rels)$/.test(name) && checksumOf(content) !== checksum) {
        throw broken(`${name} is damaged`)
      }
      parts.set(name, content)
      progress(unpacked)
    }
  } catch (error) {
    // A damaged archive shows in offsets that lead nowhere and data that cannot be unpacked.
    throw error instanceof Refusal ? error : broken(String(error))
  }
  if (parts.size === 0) throw broken('an empty archive')
  return parts
}
