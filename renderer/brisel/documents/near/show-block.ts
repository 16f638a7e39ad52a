import { drawnElement } from './near-parts'

/** The element of a block, drawn, wherever the window is. */
export const drawnBlock = (id: string): HTMLElement | null =>
  drawnElement(() =>
    document.querySelector<HTMLElement>(`.doc-page [data-block-id="${CSS.escape(id)}"]`),
  )

const STEADY_FRAMES = 3
const MOST_FRAMES = 60

/**
 * Leads the window to a block. It glides to a near one. A far one has its place for sure only once all
 * around it is drawn, so the window jumps, and follows until it rests.
 */
export function showBlock(id: string, block: 'center' | 'nearest' = 'center'): void {
  const target = drawnBlock(id)
  const view = target?.closest('.doc-scroll')
  if (!target || !view) return
  const way = target.getBoundingClientRect().top - view.getBoundingClientRect().top
  if (Math.abs(way) < view.clientHeight * 2) {
    target.scrollIntoView({ block, behavior: 'smooth' })
    return
  }
  let steady = 0
  let frames = 0
  const follow = () => {
    const before = view.scrollTop
    drawnBlock(id)?.scrollIntoView({ block })
    steady = Math.abs(view.scrollTop - before) < 1 ? steady + 1 : 0
    frames += 1
    if (steady < STEADY_FRAMES && frames < MOST_FRAMES) requestAnimationFrame(follow)
  }
  follow()
}
