/*
 * Gathers a response body chunk by chunk and gives up as soon as it grows past the cap, so the
 * declared length is not relied on.
 */
import { PreviewError } from './preview-error'

/** Reads an answer up to a size, whatever it says of itself. */
export async function readBodyCapped(
  { body }: Response,
  maxBytes: number,
  signal: AbortSignal,
): Promise<ArrayBuffer> {
  if (!body) return new ArrayBuffer(0)
  const reader = body.getReader()
  const chunks: Uint8Array<ArrayBuffer>[] = []
  let length = 0
  try {
    for (;;) {
      signal.throwIfAborted()
      const { value, done } = await reader.read()
      // The signal may have fired during the wait.
      signal.throwIfAborted()
      if (done) return await new Blob(chunks).arrayBuffer()
      chunks.push(value)
      length += value.length
      // Exactly maxBytes still passes.
      if (length > maxBytes) {
        const message = `The file is larger than ${maxBytes} bytes.`
        throw new PreviewError('too-large', message, { limit: 'maxBytes' })
      }
    }
  } catch (error) {
    // A failing cancel must not hide the first error.
    reader.cancel().catch(() => {})
    throw error
  }
}
