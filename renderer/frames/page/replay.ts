/*
 * Brings a page back to a recorded view: replayView waits for the load, repeats the recorded keys
 * and clicks one after another, sets the hash and scrolls last. Before the scroll, settle follows
 * each of these steps, so that the next one meets the page as the last one left it. The waits are
 * limited, so a page that never comes to rest delays the answer but does not hold it up for good.
 * What is answered depends on whether the inputs came through and which heading is on top.
 */
import {
  clip,
  KEY_CODES,
  LIMITS,
  scrollOffset,
  type ViewInput,
  type ViewRecord,
} from '../../../shared/web-page/preview-view'
import { controlNamed, elementAt, hasHeading, topHeading } from './elements'

const LOADED_WITHIN_MS = 5000
const INPUTS_WITHIN_MS = 8000
const FRAMES_WITHIN_MS = 50
const SHORT_ANIMATION_MS = 1500
const ANIMATIONS_WITHIN_MS = 1000
const REST_MS = 30
const HELD_BACK = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click', 'keydown'] as const

const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms))
const nextFrame = (): Promise<number> => new Promise(requestAnimationFrame)
const soon = (work: Promise<unknown>, ms: number): Promise<unknown> =>
  Promise.race([work, pause(ms)])

async function settle(): Promise<void> {
  // A page out of sight may get no frames, so the wait for two of them ends after 50 ms.
  await soon(nextFrame().then(nextFrame), FRAMES_WITHIN_MS)
  // Endless animations have an infinite rest, and those without an effect NaN, so both drop out.
  // One that ends at 2000 and stands at 800 has 1200 left: it counts as short, but is waited for
  // no longer than 1000 ms.
  const running = document.getAnimations().filter(({ currentTime, effect }) => {
    const rest = Number(effect?.getComputedTiming().endTime) - Number(currentTime)
    return rest > 0 && rest <= SHORT_ANIMATION_MS
  })
  if (running.length > 0) {
    await soon(Promise.allSettled(running.map(({ finished }) => finished)), ANIMATIONS_WITHIN_MS)
  }
  await pause(REST_MS)
}

function pressKey(key: string, shiftKey: boolean): boolean {
  // The own-property check keeps a recorded key such as 'constructor' from finding something
  // inherited. An unknown key answers false, which ends the repeating.
  const keyCode = Object.hasOwn(KEY_CODES, key) ? KEY_CODES[key] : undefined
  if (keyCode === undefined) return false
  const code = key === ' ' ? 'Space' : key
  for (const type of ['keydown', 'keyup']) {
    const options = { key, code, shiftKey, bubbles: true, cancelable: true, composed: true }
    const event = new KeyboardEvent(type, options)
    // Old scripts read these, and nothing else sets them.
    for (const name of ['keyCode', 'which']) Object.defineProperty(event, name, { value: keyCode })
    ;(document.body ?? document.documentElement).dispatchEvent(event)
  }
  return true
}

function click(path: string, label: string): boolean {
  const target = elementAt(path) ?? controlNamed(clip(label, LIMITS.label))
  if (!target) return false
  const { left, top, width, height } = target.getBoundingClientRect()
  const options = {
    bubbles: true,
    cancelable: true,
    composed: true,
    clientX: left + width / 2,
    clientY: top + height / 2,
    button: 0,
  }
  for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']) {
    const event = type.startsWith('pointer')
      ? new PointerEvent(type, { ...options, pointerId: 1, isPrimary: true })
      : new MouseEvent(type, options)
    target.dispatchEvent(event)
  }
  return true
}

const repeat = (input: ViewInput): boolean =>
  input.type === 'key' ? pressKey(input.key, input.shiftKey) : click(input.path, input.label)

/** Meanwhile the reader's own hands would lead elsewhere, and a link out of the page. */
function holdBack(): () => void {
  const stop = (event: Event) => {
    const link =
      event.target instanceof Element ? event.target.closest('a[href], area[href]') : null
    // Events dispatched by pressKey and click are not trusted, which tells them from the reader's.
    // A repeated click on a link to '/a' still reaches the page's handlers but does not navigate;
    // one to '#a' does.
    if (event.isTrusted) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else if (event.type === 'click' && !link?.getAttribute('href')?.startsWith('#')) {
      if (link) event.preventDefault()
    }
  }
  for (const type of HELD_BACK) addEventListener(type, stop, true)
  return () => {
    for (const type of HELD_BACK) removeEventListener(type, stop, true)
  }
}

async function loaded(): Promise<void> {
  if (document.readyState === 'complete') return
  await soon(
    new Promise((resolve) => addEventListener('load', resolve, { once: true })),
    LOADED_WITHIN_MS,
  )
}

async function repeatAll(inputs: readonly ViewInput[]): Promise<boolean> {
  const end = performance.now() + INPUTS_WITHIN_MS
  for (const input of inputs.slice(0, LIMITS.inputs)) {
    // The time is checked before an input, not during it. If settle takes its full 1080 ms or so
    // each time, the eighth input still starts at about 7560, and a ninth does not.
    if (performance.now() > end || !repeat(input)) return false
    await settle()
  }
  return true
}

export function scrollBack({ container, scrollX: left, scrollY: top }: ViewRecord): void {
  const part = container && elementAt(container.path)
  part?.scrollTo({ left: scrollOffset(container?.left), top: scrollOffset(container?.top) })
  scrollTo({ left: scrollOffset(left), top: scrollOffset(top) })
}

/** Leads the page to where its reader was. Answers whether it looks as if it came there. */
export async function replayView(view: ViewRecord): Promise<'ok' | 'mismatch'> {
  const release = holdBack()
  try {
    await loaded()
    await settle()
    const inputs = Array.isArray(view.inputs) ? view.inputs : []
    const cameThrough = await repeatAll(inputs)
    const hash = String(view.hash ?? '').slice(0, LIMITS.hash)
    // Without a recorded hash the address stays as it is. Going to a hash scrolls by itself, so
    // this has to come before scrollBack.
    const isElsewhere = hash.startsWith('#') && hash !== location.hash
    if (isElsewhere) {
      location.hash = hash
      await settle()
    }
    scrollBack(view)
    const heading = clip(view.heading, LIMITS.heading)
    // If nothing was repeated and the hash fitted, the heading is not compared. Otherwise the
    // recorded heading on top means 'ok' even after a failed input. If all inputs came through, a
    // heading found nowhere is accepted too, but not one that is merely no longer on top.
    const hasMoved = inputs.length > 0 || isElsewhere || !cameThrough
    if (!heading || !hasMoved) return cameThrough ? 'ok' : 'mismatch'
    // The change itself may have written the heading anew.
    const isThere = topHeading() === heading || (cameThrough && !hasHeading(heading))
    return isThere ? 'ok' : 'mismatch'
  } catch {
    return 'mismatch'
  } finally {
    // Runs on failure too, or the reader's clicks and keys would stay blocked.
    release()
  }
}
