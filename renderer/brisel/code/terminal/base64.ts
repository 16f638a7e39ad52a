/** More arguments at once than a call can take. */
const PIECE = 32_768

/** What browsers do themselves since 2025, many times faster. */
interface NativeBytes {
  readonly toBase64?: () => string
}
type NativeBytesType = typeof Uint8Array & {
  readonly fromBase64?: (base64: string) => Uint8Array
}

/** A text as UTF-8. */
export function toBase64(text: string): string {
  const bytes: Uint8Array & NativeBytes = new TextEncoder().encode(text)
  if (bytes.toBase64) return bytes.toBase64()
  const pieces: string[] = []
  for (let at = 0; at < bytes.length; at += PIECE) {
    pieces.push(String.fromCharCode(...bytes.subarray(at, at + PIECE)))
  }
  return btoa(pieces.join(''))
}

export function bytesFrom(base64: string): Uint8Array {
  const type: NativeBytesType = Uint8Array
  if (type.fromBase64) return type.fromBase64(base64)
  const letters = atob(base64)
  const bytes = new Uint8Array(letters.length)
  for (let at = 0; at < letters.length; at += 1) bytes[at] = letters.charCodeAt(at)
  return bytes
}
