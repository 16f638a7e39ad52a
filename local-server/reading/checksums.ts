import { crc32 } from 'node:zlib'
import { strFromU8 } from 'fflate'

const DIRECTORY_ENDS = 'PK\x05\x06'
const ENTRY = 0x02014b50
const IN_UTF_8 = 0x0800

/**
 * Tells of a file from an archive whether it is still as it was packed. The library that unpacks them doesn't look,
 * and one wrong byte can leave a letter that ends after its title, or other figures.
 */
export function openChecksums(archive: Uint8Array): (name: string, content: Uint8Array) => boolean {
  const bytes = Buffer.from(archive.buffer, archive.byteOffset, archive.byteLength)
  const sums = new Map<string, number>()
  const end = bytes.lastIndexOf(DIRECTORY_ENDS, undefined, 'latin1')
  let at = end < 0 ? 0 : bytes.readUInt32LE(end + 16)
  while (at + 46 <= end && bytes.readUInt32LE(at) === ENTRY) {
    const nameEnd = at + 46 + bytes.readUInt16LE(at + 28)
    const isInUtf8 = (bytes.readUInt16LE(at + 8) & IN_UTF_8) !== 0
    const name = strFromU8(bytes.subarray(at + 46, nameEnd), !isInUtf8)
    sums.set(name, bytes.readUInt32LE(at + 16))
    at = nameEnd + bytes.readUInt16LE(at + 30) + bytes.readUInt16LE(at + 32)
  }
  return (name, content) => {
    // Some programs leave it out.
    const sum = sums.get(name) || null
    return sum === null || sum === crc32(content)
  }
}
