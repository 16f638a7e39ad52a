import { TextLayer, type PDFDocumentProxy, type PDFPageProxy } from 'pdfjs-dist'
import type { PreviewLimits } from '../../../../shared/document-preview'

/** The library's unit is a point, the browser's a pixel. */
export const PIXELS_A_POINT = 96 / 72
const SKETCH_WIDTH = 480
const SKETCH_QUALITY = 0.7

type Limits = Pick<PreviewLimits, 'maxPdfCanvasPixels' | 'maxPdfCanvasSide'>

/** One page of the file on its paper. */
export class PagePicture {
  canvas: HTMLCanvasElement | null = null
  /** A small picture that shows until the sharp one is there, and again when that is gone. */
  sketch: HTMLImageElement | null = null
  /** Where it could not be drawn, nobody tries again and again. */
  isBroken = false
  #text: HTMLElement | null = null

  constructor(
    readonly paper: HTMLElement,
    readonly number: number,
    readonly file: PDFDocumentProxy,
  ) {}

  /** Whether it is drawn as large as it is shown. */
  get isSharp(): boolean {
    return this.canvas?.dataset['width'] === String(this.paper.clientWidth)
  }

  async #render(page: PDFPageProxy, width: number, limits: Limits): Promise<HTMLCanvasElement> {
    const whole = page.getViewport({ scale: 1 })
    const scale = Math.min(
      width / whole.width,
      Math.sqrt(limits.maxPdfCanvasPixels / (whole.width * whole.height)),
      limits.maxPdfCanvasSide / Math.max(whole.width, whole.height),
    )
    const viewport = page.getViewport({ scale })
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.floor(viewport.width))
    canvas.height = Math.max(1, Math.floor(viewport.height))
    await page.render({ canvas, viewport }).promise
    return canvas
  }

  /** Whether what is on the page can be selected. */
  get isComplete(): boolean {
    return !this.canvas || this.#text !== null
  }

  async sharpen(limits: Limits): Promise<void> {
    const page = await this.file.getPage(this.number)
    const width = this.paper.clientWidth
    const canvas = await this.#render(page, width * devicePixelRatio, limits)
    canvas.dataset['width'] = String(width)
    this.canvas?.remove()
    this.canvas = canvas
    this.paper.append(canvas)
    this.#text?.remove()
    this.#text = null
  }

  async complete(): Promise<void> {
    const page = await this.file.getPage(this.number)
    await this.#writeText(page, this.paper.clientWidth)
    if (!this.sketch && this.canvas) await this.#keepSketch(this.canvas)
  }

  /** Draws it small alone, for pages that come into view faster than they can be drawn. */
  async draft(limits: Limits): Promise<void> {
    const page = await this.file.getPage(this.number)
    await this.#keepSketch(await this.#render(page, SKETCH_WIDTH, limits))
    if (!this.canvas) page.cleanup()
  }

  async #keepSketch(drawn: HTMLCanvasElement): Promise<void> {
    const small = new OffscreenCanvas(
      SKETCH_WIDTH,
      Math.max(1, Math.round((drawn.height / drawn.width) * SKETCH_WIDTH)),
    )
    small.getContext('2d')?.drawImage(drawn, 0, 0, small.width, small.height)
    const blob = await small.convertToBlob({ type: 'image/jpeg', quality: SKETCH_QUALITY })
    const sketch = new Image()
    sketch.alt = ''
    sketch.src = URL.createObjectURL(blob)
    await sketch.decode()
    this.sketch = sketch
    this.paper.prepend(sketch)
  }

  /** Lies over the picture unseen, so that people can select and copy what they read. */
  async #writeText(page: PDFPageProxy, width: number): Promise<void> {
    const text = document.createElement('div')
    text.className = 'text'
    const viewport = page.getViewport({ scale: width / page.getViewport({ scale: 1 }).width })
    text.style.setProperty('--total-scale-factor', String(viewport.scale))
    this.#text = text
    this.paper.append(text)
    await new TextLayer({
      textContentSource: page.streamTextContent(),
      container: text,
      viewport,
    }).render()
  }

  /** Gives the memory of the large picture back. */
  async forget(): Promise<void> {
    this.canvas?.remove()
    this.canvas = null
    this.#text?.remove()
    this.#text = null
    ;(await this.file.getPage(this.number)).cleanup()
  }
}
