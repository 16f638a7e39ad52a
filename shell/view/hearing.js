// Runs hidden from the page in every frame, ahead of its scripts.

/** @type {[string, (event: any) => void][]} */
const first = []

/**
 * Hears of an event before the page does.
 * @template {keyof WindowEventMap} Type
 * @param {Type} type @param {(event: WindowEventMap[Type]) => void} listener
 */
export function hearFirst(type, listener) {
  first.push([type, listener])
  addEventListener(type, listener, true)
}

/** A page that writes its document anew (`document.open`) ends all listeners there are, also those that it can't see. */
export function hearAlsoWhatIsWritten() {
  new MutationObserver(() => {
    for (const [type, listener] of first) addEventListener(type, listener, true)
  }).observe(document, { childList: true })
}
