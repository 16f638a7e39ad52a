/*
 * Opens a PDF and lays a paper for its pages, up to the limit, in the size of the first page, so
 * that the preview has its length at once. The first page is sharpened before the result is
 * returned. Measuring the other sizes and painting then go on without being awaited.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { servePreview } from '../connection'
import { layGround, layPaper, resizePaper } from '../papers'
import { openPdf } from './document'
import { PagePicture, PIXELS_A_POINT } from './page-picture'
import { Painter } from './painter'
import css from './pdf.css?inline'

servePreview('pdf', async (file, host) => {
  const pdf = await openPdf(file, host)
  const ground = layGround(css)
  const units = Math.min(pdf.numPages, host.limits.maxPdfPages)
  const first = await sizeOf(pdf, 1)
  // Most files have pages of one size. The others get theirs a moment later.
  const pages = Array.from({ length: units }, (_, index) => {
    const paper = layPaper(index + 1, first.width, first.height)
    return new PagePicture(paper, index + 1, pdf)
  })
  ground.append(...pages.map(({ paper }) => paper))
  await pages[0]?.sharpen(host.limits)
  void host.draw(() => measure(pages, pdf))
  void new Painter(ground, pages, host).run()
  return { units, truncated: units < pdf.numPages }
})

async function sizeOf(pdf: PDFDocumentProxy, number: number) {
  const { width, height } = (await pdf.getPage(number)).getViewport({ scale: PIXELS_A_POINT })
  return { width, height }
}

async function measure(pages: readonly PagePicture[], pdf: PDFDocumentProxy): Promise<void> {
  // Pages are measured one after another. One that cannot be read is marked as broken, and the
  // loop goes on with the next.
  for (const page of pages) {
    try {
      const { width, height } = await sizeOf(pdf, page.number)
      resizePaper(page.paper, width, height)
    } catch {
      page.isBroken = true
    }
  }
}
