import type { DocumentText } from './document-text'

/** The text of a PDF or an office file, or null for what is neither. Its reader is large, and loads alone. */
export async function readDocument(bytes: Buffer, most: number): Promise<DocumentText | null> {
  if (isPdf(bytes)) {
    const { readPdf } = await import('./pdf')
    return readPdf(bytes, most)
  }
  const { openPackage } = await import('./office')
  return openPackage(bytes)
}

export const isPdf = (bytes: Buffer) => bytes.subarray(0, 1024).includes('%PDF-')
