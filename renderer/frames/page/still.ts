const PAUSED = '*, ::before, ::after { animation-play-state: paused !important }'

/** Ends what moves by itself: the page is only looked at, among other things. */
export function standStill(): void {
  const style = document.createElement('style')
  style.textContent = PAUSED
  document.head.append(style)
  for (const media of document.querySelectorAll<HTMLMediaElement>('audio, video')) media.pause()
  // Their numbers count up, for each kind by itself.
  const lastTimer = window.setTimeout(() => {})
  for (let id = 1; id <= lastTimer; id += 1) clearTimeout(id)
  const lastFrame = requestAnimationFrame(() => {})
  for (let id = 1; id <= lastFrame; id += 1) cancelAnimationFrame(id)
}
