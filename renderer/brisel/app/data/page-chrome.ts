/** What stands around the App in its page: the title and the background. */
import { brandProductName } from '../../../lib/display-styles'
import { navTitleOr } from '../../../lib/look/brand-look'
import { look, pageBackground, setMemberBrand } from '../../../lib/look/look'
import { workspace } from '../store/frame'
import { selection } from '../store/selection'
import { settings } from './settings'

/** In frames a second. Beside work the background hardly moves. */
const FRAME_RATES = { home: 4, quiet: 1 } as const

function drawTitle(): void {
  const { navTitleColor } = look.get()
  document.title = navTitleOr(look.get(), brandProductName())
  const { style } = document.body
  if (navTitleColor) style.setProperty('--nav-title-color', navTitleColor)
  else style.removeProperty('--nav-title-color')
}

function drawBackground(): void {
  const isShown = settings.get()['showDots'] === true
  const isQuiet = selection.get().route !== 'home' || workspace.get() === 'code'
  document.body.classList.toggle('app-dots-off', !isShown)
  document.body.classList.toggle('app-quiet', isQuiet)
  const { setActive, setFrameRate } = pageBackground()
  setFrameRate?.(FRAME_RATES[isQuiet ? 'quiet' : 'home'])
  setActive?.(isShown)
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchPageChrome(): () => void {
  const takeSettings = () => {
    setMemberBrand(settings.get())
    drawBackground()
  }
  takeSettings()
  drawTitle()
  const ends = [
    settings.subscribe(takeSettings),
    look.subscribe(drawTitle),
    selection.subscribe(drawBackground),
    workspace.subscribe(drawBackground),
  ]
  return () => {
    for (const end of ends) end()
  }
}
