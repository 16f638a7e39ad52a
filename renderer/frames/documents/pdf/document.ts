import { getDocument, InvalidPDFException, type PDFDocumentProxy } from 'pdfjs-dist'
// The frame has no workers: the library finds this one where it looks first.
import 'pdfjs-dist/build/pdf.worker.mjs'
import type { PreviewHost } from '../connection'
import { Refusal } from '../refusal'
import './missing-methods'

/** Opens a file without any means of the library's own to fetch something. */
export async function openPdf(
  data: Uint8Array<ArrayBuffer>,
  host: PreviewHost,
): Promise<PDFDocumentProxy> {
  class HostDataFactory {
    async fetch({ filename }: { readonly filename: string }) {
      const bytes = await host.asset(filename)
      if (!bytes) throw new Error(`There is no ${filename}`)
      return bytes
    }
  }
  const { maxPicturePixels, maxPdfCanvasPixels } = host.limits
  const task = getDocument({
    data,
    BinaryDataFactory: HostDataFactory,
    useWasm: false,
    useWorkerFetch: false,
    isEvalSupported: false,
    maxImageSize: maxPicturePixels,
    canvasMaxAreaInBytes: maxPdfCanvasPixels * 4,
    verbosity: 0,
  })
  task.onProgress = () => host.progress(0, null)
  try {
    return await task.promise
  } catch (error) {
    if (error instanceof InvalidPDFException) {
      throw new Refusal('parse-failed', undefined, error.message)
    }
    const isLocked = error instanceof Error && error.name === 'PasswordException'
    throw isLocked ? new Refusal('protected') : error
  }
}
