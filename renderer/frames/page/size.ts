import type { Tell } from './tell'

function measure() {
  const { documentElement: page, body } = document
  // What the content needs is not what the frame happens to give it.
  const bottom = body.getBoundingClientRect().bottom + scrollY
  const locked = [page, body].some((element) => {
    const { overflowY, height } = getComputedStyle(element)
    return overflowY === 'hidden' && Number.parseFloat(height) <= innerHeight
  })
  return { height: innerHeight, content: Math.ceil(Math.max(bottom, body.scrollHeight)), locked }
}

/** Tells how high the page is, whenever that changes. */
export function reportSize(tell: Tell): void {
  let last = ''
  const look = () => {
    if (!document.body) return
    const size = measure()
    const text = JSON.stringify(size)
    if (text === last) return
    last = text
    tell('size', size)
  }
  addEventListener('DOMContentLoaded', () => {
    new ResizeObserver(look).observe(document.body)
    look()
  })
  addEventListener('load', look)
  addEventListener('resize', look)
}
