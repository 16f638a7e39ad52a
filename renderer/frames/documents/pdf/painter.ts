import type { PreviewHost } from '../connection'
import type { PagePicture } from './page-picture'

/** While pages rush by, small pictures are enough. */
const RESTS_AFTER_MS = 120

/**
 * Draws pages one at a time, always the one that is missed most: what is in view, then what comes
 * next, then small pictures of all the others.
 */
export class Painter {
  readonly #pages: readonly PagePicture[]
  readonly #ground: HTMLElement
  readonly #host: PreviewHost
  #wake: () => void = () => {}
  #scrolledAt = -RESTS_AFTER_MS

  constructor(ground: HTMLElement, pages: readonly PagePicture[], host: PreviewHost) {
    this.#ground = ground
    this.#pages = pages
    this.#host = host
    ground.addEventListener('scroll', () => {
      this.#scrolledAt = performance.now()
      this.#wake()
      setTimeout(() => this.#wake(), RESTS_AFTER_MS)
    })
    new ResizeObserver(() => {
      this.#scrolledAt = performance.now()
      setTimeout(() => this.#wake(), RESTS_AFTER_MS)
    }).observe(ground)
  }

  /** Runs as long as the frame. */
  async run(): Promise<never> {
    for (;;) {
      const job = this.#nextJob()
      if (job) await this.#host.draw(job)
      else await new Promise<void>((resolve) => (this.#wake = resolve))
    }
  }

  /** How far a page is from the middle of what is seen, in heights of the window. */
  #distance({ paper }: PagePicture): number {
    const { scrollTop, clientHeight } = this.#ground
    const middle = paper.offsetTop + paper.offsetHeight / 2
    const reach = Math.max(
      0,
      Math.abs(middle - scrollTop - clientHeight / 2) - paper.offsetHeight / 2,
    )
    return reach / clientHeight
  }

  #nextJob(): (() => Promise<void>) | null {
    const near = this.#pages
      .filter(({ isBroken }) => !isBroken)
      .map((page) => ({ page, distance: this.#distance(page) }))
      .toSorted((a, b) => a.distance - b.distance)
    const isResting = performance.now() - this.#scrolledAt >= RESTS_AFTER_MS
    const { limits } = this.#host
    const alive = near.slice(0, limits.maxPdfCanvasesAlive)
    const inView = alive.filter(({ distance }) => distance < 0.5)
    const unseen = near.find(({ page, distance }) => distance < 0.5 && !page.sketch && !page.canvas)
    if (unseen && !isResting) return this.#try(unseen.page, () => unseen.page.draft(limits))
    const blurred = isResting ? (inView.find(({ page }) => !page.isSharp) ?? null) : null
    if (blurred) return this.#sharpen(blurred.page, alive)
    const incomplete = near.find(({ page }) => !page.isComplete)
    if (incomplete) return this.#try(incomplete.page, () => incomplete.page.complete())
    const missing = near.find(({ page }) => !page.sketch)
    if (missing) return this.#try(missing.page, () => missing.page.draft(limits))
    const next = isResting && alive.find(({ page, distance }) => distance < 1.5 && !page.isSharp)
    return next ? this.#sharpen(next.page, alive) : null
  }

  #sharpen(page: PagePicture, alive: readonly { readonly page: PagePicture }[]) {
    return this.#try(page, async () => {
      for (const other of this.#pages) {
        if (other.canvas && !alive.some(({ page: kept }) => kept === other)) await other.forget()
      }
      await page.sharpen(this.#host.limits)
    })
  }

  #try(page: PagePicture, draw: () => Promise<void>): () => Promise<void> {
    return async () => {
      try {
        await draw()
      } catch {
        // One damaged page does not take the others along.
        page.isBroken = true
      }
    }
  }
}
