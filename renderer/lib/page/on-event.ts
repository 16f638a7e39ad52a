type Options = boolean | AddEventListenerOptions

/** Hears an event until the function that it answers is called. */
export function onEvent<Kind extends keyof WindowEventMap>(
  target: Window,
  kind: Kind,
  hear: (event: WindowEventMap[Kind]) => void,
  options?: Options,
): () => void
export function onEvent<Kind extends keyof DocumentEventMap>(
  target: Document,
  kind: Kind,
  hear: (event: DocumentEventMap[Kind]) => void,
  options?: Options,
): () => void
export function onEvent<Kind extends keyof HTMLElementEventMap>(
  target: HTMLElement,
  kind: Kind,
  hear: (event: HTMLElementEventMap[Kind]) => void,
  options?: Options,
): () => void
/** Events of the app's own, and of what is no element. */
export function onEvent(
  target: EventTarget,
  kind: string,
  hear: (event: Event) => void,
  options?: Options,
): () => void
export function onEvent(
  target: EventTarget,
  kind: string,
  hear: (event: never) => void,
  options?: Options,
): () => void {
  target.addEventListener(kind, hear as EventListener, options)
  return () => target.removeEventListener(kind, hear as EventListener, options)
}
