import type { View } from '../../../shell/types'
import { texts } from '../../system/language'

/** For a window on a slow disk, too. */
const LOAD_CEILING_MS = 15_000
const LOOK_AGAIN_MS = 200
/** Whoever waits longer than this is told what happens next. */
const NOTE_AFTER_MS = 1500
const ABORTED = -3

const HAS_DRAWN = `document.getElementById('root')?.hasChildNodes() === true`
/** The page hides the words as soon as it draws. Its cover may still lie there if its scripts fail. */
const tellOfWait = (text: string) => `{
  document.getElementById('boot-veil')?.remove()
  document.getElementById('boot-note')?.append(${JSON.stringify(text)})
}`

/**
 * Whether the page that is about to load comes to life. A document whose scripts fail loads like any
 * other and shows nothing, so the page counts once it has drawn something. To be called before the load.
 */
export async function pageStarts(
  view: Pick<View, 'onLoaded' | 'onFailed' | 'evaluate'>,
): Promise<boolean> {
  return (await loads(view)) && draws(view)
}

function loads(view: Pick<View, 'onLoaded' | 'onFailed'>): Promise<boolean> {
  return new Promise((resolve) => {
    const settle = (hasLoaded: boolean) => {
      clearTimeout(timer)
      for (const off of offs) off()
      resolve(hasLoaded)
    }
    // A page that hangs while it is parsed tells neither success nor failure.
    const timer = setTimeout(settle, LOAD_CEILING_MS, false)
    const offs = [
      view.onLoaded(() => settle(true)),
      view.onFailed(({ isMainFrame, code }) => {
        if (isMainFrame && code !== ABORTED) settle(false)
      }),
    ]
  })
}

function draws(view: Pick<View, 'evaluate'>): Promise<boolean> {
  return new Promise((resolve) => {
    const settle = (hasDrawn: boolean) => {
      clearInterval(looking)
      clearTimeout(noting)
      clearTimeout(timer)
      resolve(hasDrawn)
    }
    const look = () =>
      view.evaluate<boolean>(HAS_DRAWN).then(
        (hasDrawn) => hasDrawn && settle(true),
        // It is being replaced.
        () => {},
      )
    const looking = setInterval(look, LOOK_AGAIN_MS)
    const note = () => view.evaluate(tellOfWait(texts()('newPage.slow'))).catch(() => {})
    const noting = setTimeout(note, NOTE_AFTER_MS)
    const timer = setTimeout(settle, LOAD_CEILING_MS, false)
    void look()
  })
}
