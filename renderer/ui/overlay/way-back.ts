import { useEffect, useEffectEvent } from 'react'

/**
 * With a phone's way back, people close what lies above the page before they go to another one. The browser
 * knows only the entries of its history, so whatever is open has one, at the page's own address.
 */
const covers: (() => void)[] = []
let isOn = false
/** The entry of something that was closed otherwise is being left. */
let isLeaving = false
let timer: ReturnType<typeof setTimeout> | undefined

/** How many of the last entries belong to what is open. */
function entries(): number {
  const state: unknown = history.state
  return typeof state === 'object' && state && 'covers' in state ? Number(state.covers) : 0
}

function settle(): void {
  if (isLeaving) return
  const extra = entries() - covers.length
  isLeaving = extra > 0
  if (isLeaving) history.go(-extra)
  for (let count = entries() + 1; count <= covers.length; count += 1)
    history.pushState({ covers: count }, '')
}

/** Later, since a choice often closes what it was made in and leads to another page. */
function settleSoon(): void {
  clearTimeout(timer)
  if (isOn) timer = setTimeout(settle)
}

function onPopState(event: PopStateEvent): void {
  const extra = entries() - covers.length
  // Back at a page, and nothing above it: whoever shows pages goes on from here.
  if (extra === 0 && !isLeaving) return
  event.stopImmediatePropagation()
  if (isLeaving) isLeaving = false
  else if (extra < 0) covers.at(-1)?.()
  // What was open here has led to the page that people come back from. They mean the one below it.
  else return history.go(-extra)
  settleSoon()
}

/** From now on the way back closes what is open. Gives back how to end that. */
export function letWayBackClose(): () => void {
  isOn = true
  window.addEventListener('popstate', onPopState, true)
  if (entries() > 0) history.replaceState(null, '')
  settleSoon()
  return () => {
    isOn = false
    window.removeEventListener('popstate', onPopState, true)
  }
}

/** Hears of the way back while `active`. What opened last hears of it first. */
export function useWayBack(active: boolean, onBack: () => void): void {
  const back = useEffectEvent(onBack)
  useEffect(() => {
    if (!active) return
    const cover = () => back()
    covers.push(cover)
    settleSoon()
    return () => {
      covers.splice(covers.indexOf(cover), 1)
      settleSoon()
    }
  }, [active])
}
