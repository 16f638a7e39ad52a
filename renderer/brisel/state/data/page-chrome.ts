/** What stands around the App in its page: the title, its icon and the background. */
import { brandProductName } from '../../../lib/product-name'
import { endAll } from '../../../lib/end-all'
import { navTitleOr } from '../../../lib/look/brand-look'
import { look, pageBackground, setMemberBrand } from '../../../lib/look/look'
import { host } from '../../../platform/host'
import { settingsPreview } from '../settings-dialog'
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
  // The desktop's window has an icon of its own.
  if (host.isWeb) drawIcon()
}

/** People's own icons come with their settings, as data. */
const ICON_DATA =
  /^data:(image\/(?:png|x-icon|vnd\.microsoft\.icon|svg\+xml|webp));base64,[\w+/]+=*$/

let stockIcon: Node | null | undefined

function drawIcon(): void {
  const shown = document.querySelector<HTMLLinkElement>('link[rel=icon]')
  stockIcon ??= shown?.cloneNode() ?? null
  const { favicon } = look.get()
  const type = ICON_DATA.exec(favicon?.href ?? '')?.[1]
  shown?.remove()
  if (!favicon || !(type || favicon.source === 'org')) {
    if (stockIcon) document.head.append(stockIcon.cloneNode())
    return
  }
  const icon = document.createElement('link')
  document.head.append(Object.assign(icon, { rel: 'icon', href: favicon.href, type: type ?? '' }))
}

const shownSettings = () => ({ ...settings.get(), ...settingsPreview.get() })

function drawBackground(): void {
  document.documentElement.dataset['workspace'] = workspace.get()
  const isShown = shownSettings()['showDots'] === true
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
    setMemberBrand(shownSettings())
    drawBackground()
  }
  takeSettings()
  drawTitle()
  return endAll([
    settings.subscribe(takeSettings),
    settingsPreview.subscribe(takeSettings),
    look.subscribe(drawTitle),
    selection.subscribe(drawBackground),
    workspace.subscribe(drawBackground),
  ])
}
